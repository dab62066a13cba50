import type { TranslationKey } from '../../core/i18n/resources';
import { buildRecentlyWatchedFavoriteItem } from '../../library/collections/buildRecentlyWatchedFavoriteItem';
import { applyFavoriteOrder } from '../../library/collections/favorites';
import type { FavoriteItem, RecentlyWatchedItem } from '../../library/collectionTypes';
import type { LibraryKey } from '../../library/libraryTypes';
import { deviceFacts } from '../../native/deviceFacts';

export type FavoriteSortMode = 'manual' | 'added' | 'name' | 'type' | 'recent';

export const FAVORITE_SORT_LABELS: Record<FavoriteSortMode, TranslationKey> = {
  manual: 'favorites.sortManual',
  added: 'favorites.sortAdded',
  name: 'favorites.sortName',
  type: 'favorites.sortType',
  recent: 'favorites.sortRecent',
};

export interface FavoriteSortSources {
  /** As people have put them; undefined until they do. */
  favoriteOrder?: readonly LibraryKey[];
  recentlyWatched: readonly RecentlyWatchedItem[];
}

const { compare } = new Intl.Collator(deviceFacts.locales()[0]?.languageTag);

/** Where two are equal, the one that was added last comes first. */
export function sortFavorites(
  favorites: readonly FavoriteItem[],
  mode: FavoriteSortMode,
  { favoriteOrder, recentlyWatched }: FavoriteSortSources,
): FavoriteItem[] {
  if (mode === 'manual') return applyFavoriteOrder(favorites, favoriteOrder);
  if (mode === 'added') return applyFavoriteOrder(favorites);
  if (mode !== 'recent') return favorites.toSorted((a, b) => compare(a[mode], b[mode]));
  const watchedAt = getTimesWatched(recentlyWatched);
  const timeOf = ({ lastWatchedAt, libraryKey }: FavoriteItem) =>
    lastWatchedAt || watchedAt.get(libraryKey) || 0;
  return favorites.toSorted((a, b) => timeOf(b) - timeOf(a));
}

/** When each favourite was watched last: a series when any of its episodes was. */
function getTimesWatched(entries: readonly RecentlyWatchedItem[]): ReadonlyMap<LibraryKey, number> {
  const times = new Map<LibraryKey, number>();
  for (const entry of entries) {
    const key = buildRecentlyWatchedFavoriteItem(entry)?.libraryKey ?? entry.libraryKey;
    times.set(key, Math.max(times.get(key) ?? 0, entry.lastWatchedAt));
  }
  return times;
}
