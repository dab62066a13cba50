import { expect, test } from 'vitest';
import { scopeProviderLibraryItem } from '../scoping/scopeProviderLibraryItem';
import { compareProviderLibraryItems } from './compareProviderLibraryItems';
import { toLibrarySearchResult } from './librarySearchResult';
import {
  mergeProviderLibrarySearchResults,
  mergeUniqueLibrarySearchResults,
} from './mergeLibrarySearchResults';
import { resolveProviderLibraryLookup } from './providerLibraryLookup';

const results = (...keys: string[]) => keys.map((resultKey) => ({ resultKey }));
const keysOf = (list: { resultKey: string }[]) => list.map(({ resultKey }) => resultKey).join(' ');

test.each([
  [0, 10, 'L1 M1 L2 S3'],
  [1, 1, 'M1'],
  [9, 5, ''],
  [0, 0, ''],
  [Number.NaN, 2.9, 'L1 M1'],
])('a search page from %d of %d results is "%s"', (offset, limit, page) => {
  const lists = {
    live: results('L1', 'L2', 'L1', 'L1', 'L9'),
    movie: results('M1', 'M1'),
    series: results('L1', 'M1', 'S3'),
  };
  expect(keysOf(mergeProviderLibrarySearchResults({ ...lists, offset, limit }))).toBe(page);
});

test('joined lists hold each result once, up to the limit', () => {
  expect(keysOf(mergeUniqueLibrarySearchResults(results('a', 'b', 'a'), results('b', 'c', 'd'), 3))).toBe(
    'a b c',
  );
});

test('a hit carries the key of its item and the facts of its owner', () => {
  const movie = { id: 'a:1', name: 'Film', streamUrl: 'http://h/1', cover: 'c', description: 'long' };
  const scoped = scopeProviderLibraryItem(movie, { id: 'p1', name: 'Home' });
  expect(toLibrarySearchResult('movie', scoped, 'p2')).toEqual({
    resultKey: 'p1:movie:a:1',
    mediaType: 'movie',
    id: 'p1:movie:a%3A1',
    name: 'Film',
    __profileId: 'p1',
    __profileName: 'Home',
    __isCurrentProfile: false,
    cover: 'c',
    streamUrl: 'http://h/1',
  });
});

test('finds the record of any id', () => {
  expect([
    resolveProviderLibraryLookup('p1:live:a%3A1', 'p2'),
    resolveProviderLibraryLookup('a', 'p2'),
    resolveProviderLibraryLookup({ id: 'a', providerId: 'p1', providerItemId: 'b', libraryKey: null }, null),
    resolveProviderLibraryLookup('a', null),
    resolveProviderLibraryLookup({ id: null }, 'p2'),
  ]).toEqual([
    { providerId: 'p1', itemId: 'a:1' },
    { providerId: 'p2', itemId: 'a' },
    { providerId: 'p1', itemId: 'b' },
    null,
    null,
  ]);
});

test('orders items as their providers do, then by name', () => {
  const items = [
    { id: '4', name: 'b', providerOrder: 1 },
    { id: '3', name: 'Émile' },
    { id: '2', name: 'Fritz', providerOrder: 0 },
    { id: '1', name: 'Émile' },
  ];
  expect(items.sort(compareProviderLibraryItems).map(({ id }) => id)).toEqual(['1', '3', '2', '4']);
});
