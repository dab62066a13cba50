import { expect, test } from 'vitest';
import { normalizeCollectionItem } from '../collections/normalizeCollectionItem';
import type { FavoriteItem, RecentlyWatchedItem } from '../collectionTypes';
import { normalizeLibraryCustomizationState } from '../customization/normalizeLibraryCustomizationState';
import type { LibrarySection, M3UIdentityAlias } from '../libraryTypes';
import { resolveM3UItemIdentity } from '../playlistIdentity/m3uItemIdentities';
import { KnownItems } from './KnownItems';
import { matchKnownItems } from './matchKnownItems';
import { migrateM3UCollections } from './migrateM3UCollections';
import { migrateM3UCustomization } from './migrateM3UCustomization';
import type { CategoryMove } from './PlaylistChange';
import { resolveM3UIdentityAliasChains } from './resolveM3UIdentityAliasChains';

/** "ab bc" in one section: a became b, b became c. */
function aliases(pairs: string, section: LibrarySection = 'live', providerId = 'p'): M3UIdentityAlias[] {
  return pairs.split(' ').map((pair) => ({ providerId, section, oldItemId: pair[0]!, newItemId: pair[1]! }));
}

test.each([
  ['ab bc', 'ac bc'],
  ['bc ab', 'bc ac'],
  ['ab ab', 'ab'],
  ['ab ac ab', ''],
  ['ab bc bd xy', 'xy'],
  ['ab ba cb', ''],
  ['aa ab', 'ab'],
  ['ab bc ca da', ''],
])('the aliases %s lead to "%s"', (pairs, resolved) => {
  const pairsOf = resolveM3UIdentityAliasChains(aliases(pairs)).map(
    (alias) => alias.oldItemId + alias.newItemId,
  );
  expect(pairsOf.join(' ')).toBe(resolved);
});

/** "1 News TV": guide id, name and group. No address lasts from one host to the next. */
function channels(host: string, list: string): KnownItems {
  const items = list.split(', ').map((channel, index) => {
    const [tvgId = '', name = '', group = ''] = channel.split(' ');
    const url = `http://${host}/${host}${index}`;
    const { locator, metadataSignature } = resolveM3UItemIdentity({
      url,
      name,
      group,
      tvgId,
      mediaType: 'live',
    });
    return { itemId: channel, locator, metadataSignature, name, categoryId: group };
  });
  return KnownItems.of(items);
}

test.each([
  ['has another name', '1 News TV, 2 Kids TV', '1 News24 TV, 2 Kids TV', '1 News24 TV, 2 Kids TV'],
  [
    'has left its guide id and its group to a new one',
    '1 Horror TV, 2 Kids TV',
    '1 Cooking TV, 2 Horror Films, 3 Kids Films',
    '2 Horror Films, 3 Kids Films',
  ],
  [
    'has another name, and one of the same name stands elsewhere',
    '1 News TV, 2 News World',
    '1 News24 TV, 2 News Abroad',
    '1 News24 TV, 2 News Abroad',
  ],
])('a channel is found when it %s', (_how, before, after, expected) => {
  const [former, latter] = [channels('a.example', before), channels('b.example', after)];
  const found = matchKnownItems(former, latter).map(([, item]) => latter.ids[item]);
  expect(found.join(', ')).toBe(expected);
});

const moveOf = (categoryId: string, became: Partial<CategoryMove>): CategoryMove => ({
  providerId: 'p',
  section: 'live',
  categoryId,
  heirs: [],
  partedCategoryIds: [],
  leftItemIds: [],
  strangeItemIds: [],
  isOutdated: false,
  wasOfChannels: false,
  ...became,
});

const favorite = (itemId: string, addedAt: number): FavoriteItem =>
  normalizeCollectionItem({ id: itemId, providerId: 'p', type: 'live', name: itemId, addedAt } as const);

test('old and new favourites meet on one key, the newer one stays', () => {
  const untouched = favorite('x', 1);
  const { favorites } = migrateM3UCollections(
    [favorite('b', 3), favorite('a', 2), untouched],
    [],
    aliases('ab bc'),
  );
  expect(favorites).toEqual([{ ...favorite('c', 3), name: 'b' }, untouched]);
  expect(favorites[1]).toBe(untouched);
});

test('a watched episode moves with its series', () => {
  const episode: RecentlyWatchedItem = {
    ...normalizeCollectionItem({ id: 'p:episode:e', type: 'series', name: 'Show' } as const),
    seriesId: 'p:series:s',
    episodeId: 'e',
    lastWatchedAt: 1,
  };
  const { recentlyWatched } = migrateM3UCollections([], [episode], aliases('ef st', 'series'));
  expect(recentlyWatched).toEqual([
    {
      ...episode,
      id: 'p:episode:f',
      libraryKey: 'p:episode:f',
      providerItemId: 'f',
      seriesId: 'p:series:t',
      episodeId: 'f',
    },
  ]);
});

test('a watched recording moves with its channel', () => {
  const recording = normalizeCollectionItem({
    id: 'p:live:a_catchup_9',
    type: 'live',
    name: 'News',
  } as const);
  const { recentlyWatched } = migrateM3UCollections([], [{ ...recording, lastWatchedAt: 1 }], aliases('ab'));
  const id = 'p:live:b_catchup_9';
  expect(recentlyWatched).toMatchObject([{ id, libraryKey: id, providerItemId: 'b_catchup_9' }]);
});

test('the customisation follows in the aliases’ own provider and section', () => {
  const items = {
    hiddenItemIds: ['a', 'b', 'x'],
    itemOrderByCategory: { a: ['x', 'a'] },
    epgChannelIdByItemId: { a: 'old', b: 'new' },
    hiddenCategoryKeys: ['a'],
  };
  const customization = normalizeLibraryCustomizationState({
    profiles: { p: { live: items, vod: items }, q: { live: items } },
    favoriteOrder: ['p:live:a', 'p:movie:a', 'p:live:b', 'p:season:a'],
  });
  const before = structuredClone(customization);
  const moved = migrateM3UCustomization(customization, aliases('ab'));
  const live = {
    ...before.profiles.p!.live,
    hiddenItemIds: ['b', 'b', 'x'],
    itemOrderByCategory: { a: ['x', 'b'] },
    epgChannelIdByItemId: { b: 'new' },
  };
  expect(moved).toEqual({
    ...before,
    profiles: { ...before.profiles, p: { ...before.profiles.p!, live } },
    favoriteOrder: ['p:live:b', 'p:movie:a', 'p:season:a'],
  });
  expect(customization).toEqual(before);
  expect(migrateM3UCustomization(normalizeLibraryCustomizationState({}), aliases('ab'))).not.toHaveProperty(
    'favoriteOrder',
  );
});

test.each([
  [
    'takes its place',
    [moveOf('XXX', { heirs: ['Adults'] })],
    { categoryOrder: 'a Adults z', hidden: 'Adults', locked: 'Adults', order: 'Adults' },
  ],
  [
    'is split',
    [moveOf('XXX', { heirs: ['Soft', 'Hard'] })],
    { categoryOrder: 'a Soft Hard z', hidden: 'Soft Hard', locked: 'Soft Hard', order: 'Soft Hard' },
  ],
  [
    'is locked with it',
    [moveOf('XXX', { partedCategoryIds: ['a'] })],
    { categoryOrder: 'a XXX z', hidden: 'XXX', locked: 'XXX a', order: 'XXX' },
  ],
  [
    'has a part of it, of which the app is told twice',
    Array(2).fill(moveOf('XXX', { heirs: ['b'], partedCategoryIds: ['a'] })),
    { categoryOrder: 'a b z', hidden: 'b', locked: 'b a', order: 'b' },
  ],
  [
    'has moved twice',
    [moveOf('XXX', { heirs: ['b'] }), moveOf('b', { heirs: ['c'] })],
    { categoryOrder: 'a c z', hidden: 'c', locked: 'c', order: 'c' },
  ],
  [
    'was open',
    [moveOf('z', { heirs: ['b'] })],
    { categoryOrder: 'a XXX b', hidden: 'XXX', locked: 'XXX', order: 'XXX' },
  ],
])('what is said of a group holds for the one that %s', (_how, moves, expected) => {
  const keys = (names: string) => names.split(' ').map((name) => `live:category:${name}`);
  const customization = normalizeLibraryCustomizationState({
    profiles: {
      p: {
        live: {
          categoryOrder: keys('a XXX z'),
          hiddenCategoryKeys: keys('XXX'),
          // Some were marked before the playlist had ids for its groups.
          adultProtectedCategoryKeys: ['live:group:XXX'],
          adultAllowedCategoryKeys: keys('a Adults'),
          itemOrderByCategory: { 'live:category:XXX': ['x'] },
        },
        vod: { adultProtectedCategoryKeys: ['vod:category:XXX'] },
      },
    },
  });
  const moved = migrateM3UCustomization(customization, moves);
  const { live, vod } = moved.profiles.p!;
  const namesIn = (list: string[]) => list.map((key) => key.split(':')[2]).join(' ');
  expect({
    categoryOrder: namesIn(live.categoryOrder),
    hidden: namesIn(live.hiddenCategoryKeys),
    locked: namesIn(live.adultProtectedCategoryKeys),
    order: namesIn(Object.keys(live.itemOrderByCategory)),
  }).toEqual(expected);
  expect(
    live.adultAllowedCategoryKeys.filter((key) => live.adultProtectedCategoryKeys.includes(key)),
  ).toEqual([]);
  expect(vod).toEqual(customization.profiles.p!.vod);
});

test('an item that has left a locked group alone keeps the lock, unless people have opened it', () => {
  const section = { adultProtectedCategoryKeys: ['live:category:XXX'], adultAllowedItemIds: ['a'] };
  const customization = normalizeLibraryCustomizationState({ profiles: { p: { live: section } } });
  const left = moveOf('XXX', { leftItemIds: ['b', 'd'] });
  const { live } = migrateM3UCustomization(customization, [left, ...aliases('ab de')]).profiles.p!;
  // Among both, it is opened with the group that it is in.
  expect([live.adultProtectedItemIds, live.adultAllowedItemIds]).toEqual([['e'], ['b', 'e']]);
  expect(live.adultProtectedCategoryKeys).toEqual(['live:category:XXX']);
});
