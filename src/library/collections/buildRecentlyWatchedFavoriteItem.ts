import type { RecentlyWatchedItem } from '../collectionTypes';
import { parseLibraryKey } from '../keys/libraryKey';
import { kindOfSection } from '../keys/librarySection';
import { favoriteOf, type NewFavorite } from './favoriteOf';

/** The favourite that something watched would become. Null for an episode whose series is not known. */
export function buildRecentlyWatchedFavoriteItem(
  entry: RecentlyWatchedItem,
  addedAt?: number,
): NewFavorite | null {
  const favorite = favoriteOf(entry, entry.type, addedAt);
  return parseLibraryKey(favorite.libraryKey)?.kind === kindOfSection(entry.type) ? favorite : null;
}
