import type { FavoriteItem } from '../collectionTypes';
import type { LibraryCustomizationState } from '../customization/customizationTypes';
import { isLibraryKey } from '../keys/libraryKey';
import type { LibraryKey } from '../libraryTypes';
import { normalizeFavorite } from './collectionFields';

const NOT_LISTED = Number.POSITIVE_INFINITY;

/** Records of older versions may lack the date, and would leave all others unsorted. */
const byAge = (a: FavoriteItem, b: FavoriteItem) => (b.addedAt || 0) - (a.addedAt || 0);

/** Newest first, or in the user's order followed by what it does not name. */
export function applyFavoriteOrder(
  favorites: readonly FavoriteItem[],
  favoriteOrder?: readonly LibraryKey[],
): FavoriteItem[] {
  if (!favoriteOrder) return favorites.toSorted(byAge);
  const positions = new Map<LibraryKey, number>();
  for (const key of favoriteOrder) if (!positions.has(key)) positions.set(key, positions.size);
  return favorites.toSorted((a, b) => {
    const first = positions.get(a.libraryKey) ?? NOT_LISTED;
    const second = positions.get(b.libraryKey) ?? NOT_LISTED;
    if (first !== second) return first < second ? -1 : 1;
    return byAge(a, b) || (a.libraryKey < b.libraryKey ? -1 : 1);
  });
}

/** Whether taking over the remote record would lose an order that the user made here. */
export function hasMissingRemoteFavoriteOrder(
  local: LibraryCustomizationState,
  remote: LibraryCustomizationState,
): boolean {
  return local.favoriteOrder !== undefined && remote.favoriteOrder === undefined;
}

/** The list itself when the favourite is already there. */
export function addFavoriteToCollection(favorites: FavoriteItem[], favorite: FavoriteItem): FavoriteItem[] {
  const isPresent = favorites.some(({ libraryKey }) => libraryKey === favorite.libraryKey);
  return isPresent ? favorites : [favorite, ...favorites];
}

/** The list itself when there is nothing to remove. */
export function removeFavoriteFromCollection(
  favorites: FavoriteItem[],
  libraryKey: LibraryKey,
): FavoriteItem[] {
  const kept = favorites.filter((favorite) => favorite.libraryKey !== libraryKey);
  return kept.length === favorites.length ? favorites : kept;
}

/** Entries without a library key are dropped; one whose key does not fit its type throws. */
export function normalizeFavoriteCollection(entries: readonly FavoriteItem[]): FavoriteItem[] {
  const favorites = new Map<LibraryKey, FavoriteItem>();
  const normalized = entries
    .filter((entry) => isLibraryKey(entry?.libraryKey))
    .map((entry) => normalizeFavorite(entry));
  for (const favorite of applyFavoriteOrder(normalized)) {
    if (!favorites.has(favorite.libraryKey)) favorites.set(favorite.libraryKey, favorite);
  }
  return [...favorites.values()];
}
