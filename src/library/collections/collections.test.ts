import { expect, test } from 'vitest';
import type { FavoriteItem, RecentlyWatchedItem } from '../collectionTypes';
import { EMPTY_LIBRARY_CUSTOMIZATION_STATE as EMPTY } from '../customization/emptyCustomization';
import {
  addFavoriteToCollection,
  applyFavoriteOrder,
  hasMissingRemoteFavoriteOrder,
  normalizeFavoriteCollection,
  removeFavoriteFromCollection,
} from './favorites';
import {
  normalizeRecentlyWatchedCollection,
  recordWatchedItem,
  updateRecentlyWatchedPlaybackPosition,
  upsertRecentlyWatchedItem,
} from './recentlyWatched';
import { withProviderNames } from './withProviderNames';

function favorite(itemId: string, addedAt: number): FavoriteItem {
  const libraryKey = `p:live:${itemId}`;
  return {
    id: libraryKey,
    libraryKey,
    providerId: 'p',
    providerItemId: itemId,
    type: 'live',
    name: itemId,
    addedAt,
  };
}

function watched(
  itemId: string,
  lastWatchedAt: number,
  more?: Partial<RecentlyWatchedItem>,
): RecentlyWatchedItem {
  const { addedAt: _, ...item } = favorite(itemId, 0);
  return { ...item, lastWatchedAt, ...more };
}

const idsOf = (items: { providerItemId: string }[]) =>
  items.map(({ providerItemId }) => providerItemId).join('');

test('favourites stand in the user’s order, the others behind it', () => {
  const favorites = [favorite('a', 1), favorite('c', 2), favorite('b', 2), favorite('d', 4)];
  expect(idsOf(applyFavoriteOrder(favorites))).toBe('dcba');
  const undated = { ...favorite('x', 0), addedAt: undefined as unknown as number };
  expect(idsOf(applyFavoriteOrder([favorite('a', 1), undated, favorite('d', 4)]))).toBe('dax');
  expect(idsOf(applyFavoriteOrder(favorites, ['p:live:a', 'p:live:x', 'p:live:d', 'p:live:a']))).toBe('adbc');
  expect(idsOf(applyFavoriteOrder(favorites, []))).toBe('dbca');
  expect(hasMissingRemoteFavoriteOrder({ ...EMPTY, favoriteOrder: [] }, EMPTY)).toBe(true);
  expect(
    hasMissingRemoteFavoriteOrder({ ...EMPTY, favoriteOrder: [] }, { ...EMPTY, favoriteOrder: [] }),
  ).toBe(false);
});

test('an entry bears the name that its provider has now', () => {
  const entries = [
    { ...favorite('a', 1), providerName: 'Old' },
    { ...favorite('b', 1), providerId: 'gone', providerName: 'Gone' },
  ];
  const shown = withProviderNames(entries, new Map([['p', 'New']]));
  expect(shown.map(({ providerName }) => providerName)).toEqual(['New', 'Gone']);
  expect(withProviderNames(shown, new Map([['p', 'New']]))[0], 'an equal one stays itself').toBe(shown[0]);
});

test('a change without effect gives the list itself', () => {
  const favorites = [favorite('a', 1)];
  expect(addFavoriteToCollection(favorites, favorite('a', 9))).toBe(favorites);
  expect(removeFavoriteFromCollection(favorites, 'p:live:x')).toBe(favorites);
  expect(idsOf(addFavoriteToCollection(favorites, favorite('b', 0)))).toBe('ba');
  const entries = [watched('a', 1)];
  expect(updateRecentlyWatchedPlaybackPosition(entries, 'p:live:x', 1, 2, 3)).toBe(entries);
  expect(
    updateRecentlyWatchedPlaybackPosition([watched('a', 1, { libraryKey: '' })], '', 1, 2, 3)[0],
  ).not.toHaveProperty('position');
});

test('watching something again keeps what is known of it', () => {
  const known = watched('a', 1, { position: 60, duration: 90, isAdult: true, directSource: 'http://h/1' });
  const again = watched('a', 3, { position: undefined, isAdult: false, name: 'new' });
  expect(upsertRecentlyWatchedItem([watched('b', 2), known], again)).toEqual([
    { ...known, lastWatchedAt: 3, name: 'new' },
    watched('b', 2),
  ]);
});

test('the fifty newest entries stay', () => {
  const fifty = Array.from({ length: 50 }, (_, index) => watched(`${index}`, 100 - index));
  const entries = upsertRecentlyWatchedItem(fifty, watched('new', 60));
  expect(entries).toHaveLength(50);
  expect(entries.some(({ providerItemId }) => providerItemId === '49')).toBe(false);
  expect(entries[40]?.providerItemId).toBe('new');
});

test('channels that people zap through push no film out, only each other', () => {
  const films = Array.from({ length: 49 }, (_, index) => watched(`${index}`, index, { type: 'vod' }));
  const record = (entries: RecentlyWatchedItem[], id: string, index: number) =>
    recordWatchedItem(entries, watched(id, 100 + index));
  const entries = ['a', 'b', 'a', 'c'].reduce(record, films.toReversed());
  expect(entries).toHaveLength(50);
  expect(entries.slice(0, 2)).toMatchObject([{ providerItemId: 'c' }, { providerItemId: '48' }]);
  const [oldest, ...others] = films;
  const full = [watched('new', 90, { type: 'vod' }), ...others.toReversed(), oldest!];
  expect(recordWatchedItem(full, watched('a', 100)).at(-1)).toBe(others[0]);
});

test('a saved position moves the entry to the front', () => {
  const entries = [watched('a', 2), watched('b', 1, { duration: 90 })];
  const moved = updateRecentlyWatchedPlaybackPosition(entries, 'p:live:b', 45, undefined, 3);
  expect(moved).toEqual([watched('b', 3, { position: 45, duration: 90 }), watched('a', 2)]);
});

test('stored lists are read without strays and repeats', () => {
  const strays = [null, { ...favorite('x', 9), libraryKey: 'x' }] as FavoriteItem[];
  expect(
    idsOf(normalizeFavoriteCollection([favorite('a', 1), favorite('b', 2), favorite('a', 3), ...strays])),
  ).toBe('ab');
  expect(() => normalizeFavoriteCollection([{ ...favorite('a', 1), type: 'vod' }])).toThrow(
    'kind does not match',
  );
  const entries = [watched('a', 3), watched('b', 2), watched('a', 1, { position: 7 })];
  expect(normalizeRecentlyWatchedCollection(entries)).toEqual([
    watched('a', 3, { position: 7 }),
    watched('b', 2),
  ]);
});
