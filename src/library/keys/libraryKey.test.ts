/*
 * Covers building and parsing library keys, and the order in which item fields are consulted for
 * the provider and the raw id.
 */
import { expect, test } from 'vitest';
import { getRawProviderItemId, getScopedProviderId } from './itemIdentity';
import { buildLibraryKey, isLibraryKey, parseLibraryKey } from './libraryKey';

test('a key carries any id through unchanged', () => {
  const key = buildLibraryKey(' p:1 ', 'live', 'a:b/ü %');
  expect(key).toBe('p%3A1:live:a%3Ab%2F%C3%BC%20%25');
  expect(parseLibraryKey(key)).toEqual({ providerId: 'p:1', kind: 'live', itemId: 'a:b/ü %' });
  expect(() => buildLibraryKey(' ', 'live', 1)).toThrow('sourceId must not be empty');
});

// In turn: a colon too many, a kind in the wrong case, no item, a source that is blank once
// decoded, two broken percent sequences, no kind between two colons, and no string.
test.each([
  'p1:live:a:b',
  'p1:Live:a',
  'p1:live:',
  '%20:live:a',
  'p1:live:%E0%A4',
  '%:live:a',
  'm3u:12~34',
  7,
])('%s is no key', (value) => {
  expect(isLibraryKey(value)).toBe(false);
});

// Building a key again from these parts gives `p1:live:a`, another text than the one parsed.
test('a foreign key may parse without being canonical', () => {
  expect(parseLibraryKey('%20p1:live:a')).toEqual({ providerId: 'p1', kind: 'live', itemId: 'a' });
});

// An explicit raw id wins, then the library key, then the id; an empty or unparsable value falls
// through to the next.
test('finds provider and raw id in whatever an item carries', () => {
  const key = buildLibraryKey('p1', 'movie', 'x:y');
  expect([
    getRawProviderItemId({ providerItemId: 'raw', libraryKey: key, id: 'id' }),
    getRawProviderItemId({ providerItemId: '', libraryKey: key, id: 'id' }),
    getRawProviderItemId({ libraryKey: 'none', id: key }),
    getRawProviderItemId({ id: 12 }),
  ]).toEqual(['raw', 'x:y', 'x:y', '12']);
  expect(getScopedProviderId({ id: key }, 'p2')).toBe('p1');
  expect(getScopedProviderId({ id: 12 }, 'p2')).toBe('p2');
  expect(getScopedProviderId({ id: 12 })).toBeUndefined();
});
