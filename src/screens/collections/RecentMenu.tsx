import { useTranslation } from 'react-i18next';
import { type LibraryActionItem, LibraryActionMenu } from '../../browse/LibraryActionMenu';
import { favoriteAction } from '../../browse/menu/favoriteAction';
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
  const collections = useIPTVCollections();
  const favorite = buildRecentlyWatchedFavoriteItem(entry);
  const actions: LibraryActionItem[] = [
    {
      key: 'remove',
      label: t('remove'),
      icon: 'delete',
      destructive: true,
      onPress: () => collections.removeRecentlyWatched(entry.libraryKey),
    },
  ];
  if (favorite) actions.unshift(favoriteAction(favorite, { ...collections, t }));
  return <LibraryActionMenu actions={actions} onClose={onClose} title={titleOfEntry(entry)} />;
}
