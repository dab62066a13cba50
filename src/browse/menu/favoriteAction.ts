import type { TranslationKey } from '../../core/i18n/resources';
import type { NewFavorite } from '../../library/collections/favoriteOf';
import type { IPTVCollectionsValue } from '../../state/contexts/contextValues';
import type { LibraryActionItem } from '../LibraryActionMenu';

export interface FavoriteActionServices
  extends Pick<IPTVCollectionsValue, 'isFavorite' | 'addFavorite' | 'removeFavorite'> {
  t(key: TranslationKey): string;
}

interface FavoriteAction extends LibraryActionItem {
  onPress(): Promise<void>;
}

/** Keeps the item as a favourite, or no longer. */
export function favoriteAction(
  favorite: NewFavorite,
  { isFavorite, addFavorite, removeFavorite, t }: FavoriteActionServices,
): FavoriteAction {
  const { libraryKey } = favorite;
  const isOne = isFavorite(libraryKey);
  return {
    key: 'favorite',
    label: t(isOne ? 'libraryActions.removeFavorite' : 'libraryActions.addFavorite'),
    icon: isOne ? 'favorite' : 'favorite-border',
    onPress: () => (isOne ? removeFavorite(libraryKey) : addFavorite(favorite)),
  };
}
