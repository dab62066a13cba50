import { expect, test } from 'vitest';
import type { FavoriteItem, RecentlyWatchedItem } from '../../library/collectionTypes';
import { type FavoriteSortMode, sortFavorites } from './favoriteOrders';

const favorite = (type: string, itemId: string, name: string, addedAt: number, more = {}) => {
  const kind = type === 'vod' ? 'movie' : type;
  const libraryKey = `tv:${kind}:${itemId}`;
  return { id: libraryKey, libraryKey, providerId: 'tv', type, name, addedAt, ...more } as FavoriteItem;
};
/** Newest first, as the library hands them over. */
const favorites = [
  favorite('vod', 'f', 'Film', 50),
  favorite('series', 's', 'Éclair', 40),
  favorite('live', 'n', 'News', 30),
  favorite('live', 'd', 'Docs', 20, { lastWatchedAt: 700 }),
  favorite('vod', 'o', 'Old film', 10),
];
const watched = (libraryKey: string, type: string, lastWatchedAt: number, seriesId?: string) =>
  ({ id: libraryKey, libraryKey, providerId: 'tv', type, lastWatchedAt, seriesId }) as RecentlyWatchedItem;
const recentlyWatched = [
  watched('tv:episode:e2', 'series', 900, 's'),
  watched('tv:live:d', 'live', 800),
  watched('tv:movie:o', 'vod', 750),
  watched('tv:episode:e1', 'series', 100, 'tv:series:s'),
];

test.for<[FavoriteSortMode, string[] | undefined, string]>([
  ['manual', ['tv:live:d', 'tv:live:gone', 'tv:movie:f'], 'd f s n o'],
  ['manual', undefined, 'f s n d o'],
  ['added', ['tv:live:d'], 'f s n d o'],
  ['name', undefined, 'd s f n o'],
  ['type', undefined, 'n d s f o'],
  // An episode counts for its series; what the favourite says of itself counts first.
  ['recent', undefined, 's o d f n'],
])('in the order "%s", with %o put in order by hand', ([mode, favoriteOrder, expected]) => {
  const sorted = sortFavorites(favorites, mode, { favoriteOrder, recentlyWatched });
  expect(sorted.map(({ libraryKey }) => libraryKey.split(':')[2]).join(' ')).toBe(expected);
});
