import { useTranslation } from 'react-i18next';
import { type LibraryActionItem, LibraryActionMenu } from '../../browse/LibraryActionMenu';
import { titleOfEntry } from '../../browse/watchedEntryTexts';
import { buildRecentlyWatchedFavoriteItem } from '../../library/collections/buildRecentlyWatchedFavoriteItem';
import type { ShownWatchedItem } from '../../library/collectionTypes';
import { useIPTVCollections } from '../../state';

interface RecentMenuProps {
  entry: ShownWatchedItem;
  onClose(): void;
}

/** What can be done with something watched. */
export function RecentMenu({ entry, onClose }: RecentMenuProps) {
  const { t } = useTranslation();
  const { isFavorite, addFavorite, removeFavorite, removeRecentlyWatched } = useIPTVCollections();
  const favorite = buildRecentlyWatchedFavoriteItem(entry);
  const actions: LibraryActionItem[] = [
    {
      key: 'remove',
      label: t('remove'),
      icon: 'delete',
      destructive: true,
      onPress: () => removeRecentlyWatched(entry.libraryKey),
    },
  ];
  if (favorite) {
    const isKept = isFavorite(favorite.libraryKey);
    actions.unshift({
      key: 'favorite',
      label: t(isKept ? 'libraryActions.removeFavorite' : 'libraryActions.addFavorite'),
      icon: isKept ? 'favorite' : 'favorite-border',
      onPress: () => (isKept ? removeFavorite(favorite.libraryKey) : addFavorite(favorite)),
    });
  }
  return <LibraryActionMenu actions={actions} onClose={onClose} title={titleOfEntry(entry)} />;
}
