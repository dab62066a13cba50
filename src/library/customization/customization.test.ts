/*
 * Checks the customization modules together: merging and moving stored orders, the precedence of
 * adult marks, single edits, category keys, the reading of stored JSON and the final arrangement
 * of a list. The cases are small enough to trace by hand, with one-letter keys joined into a
 * string where only the order matters.
 */
import { expect, test } from 'vitest';
import { resolveAdultFlag, resolveAdultItemFlag } from './adultFlags';
import { applyLibraryCustomization } from './applyLibraryCustomization';
import { buildLibraryCategoryKey, getCategoryIdFromCategoryKey, getLibraryCategoryKey } from './categoryKeys';
import {
  createEmptyLibraryProfileCustomization,
  createEmptyLibrarySectionCustomization,
} from './emptyCustomization';
import { normalizeLibraryCustomizationState } from './normalizeLibraryCustomizationState';
import {
  mergeHugeStoredOrder,
  mergeStoredOrder,
  moveKeyBefore,
  moveKeyInOrder,
  type OrderDirection,
} from './storedOrder';
import {
  updateLibraryAdultTarget,
  updateLibraryEpgChannelTarget,
  updateLibraryHiddenTarget,
} from './targetEdits';

/**
 * Several tests start from this one object, so an edit that changed it in place would carry over
 * into the tests after it.
 */
const empty = createEmptyLibrarySectionCustomization();

test('what is new comes after what the user ordered', async () => {
  for (const merge of [mergeStoredOrder, mergeHugeStoredOrder]) {
    // The stored list repeats b and names x, which no longer exists: b is placed once, x is
    // dropped and c, being new, goes last. `await` also accepts the plain array of the synchronous
    // merge.
    expect(await merge(['b', 'x', 'b', 'a'], ['a', 'b', 'c'])).toEqual(['b', 'a', 'c']);
  }
});

// A `null` target means the end. The last three rows leave the order as it was: a key before
// itself, an unknown target and an unknown key.
test.each([
  ['c', 'a', 'cab'],
  ['a', null, 'bca'],
  ['a', 'a', 'abc'],
  ['a', 'x', 'abc'],
  ['x', 'a', 'abc'],
])('moves %s before %s', (key, before, order) => {
  expect(moveKeyBefore(['a', 'b', 'c'], key, before).join('')).toBe(order);
});

// Moves past either end and moves of an unknown key leave the order unchanged.
test.each<[string, OrderDirection, string]>([
  ['b', 'down', 'acb'],
  ['b', 'up', 'bac'],
  ['b', 'start', 'bac'],
  ['a', 'end', 'bca'],
  ['a', 'up', 'abc'],
  ['c', 'down', 'abc'],
  ['x', 'start', 'abc'],
])('moves %s %s', (key, direction, order) => {
  expect(moveKeyInOrder(['a', 'b', 'c'], key, direction).join('')).toBe(order);
});

test('an item’s own mark beats that of its category, and both beat the provider', () => {
  const section = {
    ...empty,
    adultProtectedCategoryKeys: ['live:category:x'],
    adultAllowedCategoryKeys: ['live:category:ok'],
    adultProtectedItemIds: ['bad'],
    adultAllowedItemIds: ['good'],
  };
  const flag = (isAdult: boolean, category: string, itemId?: string) =>
    resolveAdultFlag(isAdult, section, `live:category:${category}`, itemId);
  // The provider says adult in all three. An unmarked item follows its allowed category, `bad`
  // stays protected inside an allowed category, and `good` stays open inside a protected one.
  expect([flag(true, 'ok', 'any'), flag(true, 'ok', 'bad'), flag(true, 'x', 'good')]).toEqual([
    false,
    true,
    false,
  ]);
  // Without an item id the category's mark decides, and `other`, which has none, falls back to the
  // provider's flag.
  expect([flag(false, 'x'), flag(true, 'other'), flag(false, 'other')]).toEqual([true, true, false]);

  const entry = { categoryId: 'x', isAdult: false };
  expect(resolveAdultItemFlag('live', section, 'any', entry)).toBe(true);
  // The record's category `ok` replaces the entry's protected `x`, and the user's permission for
  // it outweighs the record's own adult flag.
  expect(resolveAdultItemFlag('live', section, 'any', entry, { categoryId: 'ok', isAdult: true })).toBe(
    false,
  );
  // With no customization only the provider's flags count, and the record's `true` comes before
  // the entry's `false`.
  expect(resolveAdultItemFlag('live', undefined, 'any', entry, { isAdult: true })).toBe(true);
});

test('taking a mark away is remembered as a decision', () => {
  const target = { type: 'category', section: 'live', categoryKey: 'k' } as const;
  // Clearing the mark has to move the key to the allowed list; merely removing it would let the
  // provider's flag decide again.
  const section = updateLibraryAdultTarget(updateLibraryAdultTarget(empty, target, true), target, false);
  expect(section).toEqual({ ...empty, adultAllowedCategoryKeys: ['k'] });

  // Hiding twice must list the key once. Showing it again leaves no trace, unlike an adult mark,
  // as there is no opposite list.
  const hidden = updateLibraryHiddenTarget(updateLibraryHiddenTarget(empty, target, true), target, true);
  expect(hidden.hiddenCategoryKeys).toEqual(['k']);
  expect(updateLibraryHiddenTarget(hidden, target, false)).toEqual(empty);
});

test('only live channels are matched to the guide', () => {
  const channel = { type: 'item', section: 'live', itemId: ' 7 ' } as const;
  const matched = updateLibraryEpgChannelTarget(empty, channel, ' bbc.uk ');
  expect(matched.epgChannelIdByItemId).toEqual({ 7: 'bbc.uk' });
  expect(updateLibraryEpgChannelTarget(matched, channel, ' ')).toEqual(empty);
  // `toBe` asks for the same object back, so an edit that does not apply makes no copy.
  expect(updateLibraryEpgChannelTarget(empty, { ...channel, section: 'vod' }, 'x')).toBe(empty);
});

test('category keys', () => {
  // An id of blanks counts as none and an empty group becomes Unknown, while the scoped key takes
  // the id with its spaces and encodes only the provider id.
  expect([
    getLibraryCategoryKey('live', { categoryId: ' 7 ', group: 'News' }),
    getLibraryCategoryKey('live', { categoryId: ' ', group: '' }),
    getLibraryCategoryKey('vod', { group: 'Action' }),
    buildLibraryCategoryKey('p 1', 'vod', ' 7 '),
  ]).toEqual(['live:category:7', 'live:group:Unknown', 'vod:group:Action', 'p%201:vod:category: 7 ']);
  // A key of another section, or one with nothing after its prefix, yields no id.
  expect([
    getCategoryIdFromCategoryKey('vod', 'vod:group:Action'),
    getCategoryIdFromCategoryKey('vod', 'live:category:7'),
    getCategoryIdFromCategoryKey('vod', 'vod:category:'),
  ]).toEqual(['Action', undefined, undefined]);
});

test('reads what is usable of any stored or remote record', () => {
  const nothing = { version: 1, profiles: {} };
  expect([null, [], 7, { profiles: [] }].map(normalizeLibraryCustomizationState)).toEqual(
    Array(4).fill(nothing),
  );

  // This has to be JSON text: `JSON.parse` makes `__proto__` an ordinary own property, whereas an
  // object literal would set the prototype with it.
  const text = `{
    "version": 9, "extra": 1,
    "favoriteOrder": ["p:live:1", "none", 7, "p:live:1"],
    "profiles": {
      "__proto__": { "live": { "hiddenItemIds": ["a", 1, "a"], "itemOrderByCategory": { "__proto__": ["x"], "k": 1 },
                               "epgChannelIdByItemId": { " 7 ": " bbc ", "8": " ", "9": 1 } }, "vod": [] },
      "p": null
    }
  }`;
  const state = normalizeLibraryCustomizationState(JSON.parse(text));
  expect(Object.keys(state.profiles)).toEqual(['__proto__', 'p']);
  expect(state.profiles.p).toEqual(createEmptyLibraryProfileCustomization());
  // An inherited `constructor` would show up here if the record had a prototype.
  expect(state.profiles.constructor).toBeUndefined();
  expect(state.favoriteOrder).toEqual(['p:live:1']);
  const hostile = Object.entries(state.profiles)[0]![1];
  // Only the number is dropped; repeated ids are kept, unlike those in `favoriteOrder`.
  expect(hostile.live.hiddenItemIds).toEqual(['a', 'a']);
  expect(Object.entries(hostile.live.itemOrderByCategory)).toEqual([
    ['__proto__', ['x']],
    ['k', []],
  ]);
  expect(hostile.live.epgChannelIdByItemId).toEqual({ 7: 'bbc' });
  // Reading a state that was already normalized and saved must not alter it.
  expect(normalizeLibraryCustomizationState(JSON.parse(JSON.stringify(state)))).toEqual(state);
  expect(normalizeLibraryCustomizationState({ favoriteOrder: 'x' })).not.toHaveProperty('favoriteOrder');
});

test('shows a list as the user arranged it', () => {
  const customization = createEmptyLibraryProfileCustomization();
  Object.assign(customization.live, {
    categoryOrder: ['live:category:2'],
    hiddenCategoryKeys: ['live:category:3'],
    hiddenItemIds: ['b'],
    itemOrderByCategory: { 'live:category:1': ['c'] },
    epgChannelIdByItemId: { c: 'bbc' },
    adultProtectedItemIds: ['c'],
  });
  // The first character is the id and the second the category, so `a1` is item a in category 1.
  const items = ['a1', 'b1', 'c1', 'd2', 'e3'].map((text) => ({ id: text[0]!, categoryId: text[1]! }));
  // Category 2 is moved to the front and 3 is hidden; within 1, c comes first by the stored order,
  // b is hidden and a follows.
  expect(applyLibraryCustomization('live', items, customization)).toEqual([
    { id: 'd', categoryId: '2', isAdult: false },
    { id: 'c', categoryId: '1', isAdult: true, epgChannelId: 'bbc' },
    { id: 'a', categoryId: '1', isAdult: false },
  ]);
});
