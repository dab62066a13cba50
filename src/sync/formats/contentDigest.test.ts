/*
 * Digests sources with the real web crypto and compares the results, to pin down which differences
 * count as a change of content. One test reads the canonical text itself; the others change one
 * base source by spreading members over it and compare the digests and the lists of things.
 */
import { expect, test } from 'vitest';
import { webCrypto } from '../../native/syncCrypto/webCrypto';
import { canonicalProviderSyncSource, digestContent } from './contentDigest';
import type { ProviderSyncSource } from './ProviderSyncSource';

const home = { id: 'home', name: 'Home', type: 'm3u', url: 'http://tv.example' } as const;
const source: ProviderSyncSource = {
  profiles: [home],
  currentProviderId: null,
  providerUserAgent: 'a "b"',
  libraryCustomization: { version: 1, profiles: {} },
  favorites: [],
  recentlyWatched: [],
};

test('members stand by name, numbers first, and none is lost', () => {
  // JSON.parse makes "__proto__" an own member, which an object literal would not. Names sort as
  // text, "10" before "9", but an object lists whole-number names first and by value, hence 9, 10,
  // "__proto__", a, b.
  const names = JSON.parse('{"b":1,"10":2,"__proto__":{"y":1,"x":[2,1]},"9":3,"a":null}');
  const pieces = canonicalProviderSyncSource({ ...source, profiles: [], libraryCustomization: names });
  expect([...pieces].join('')).toBe(
    '{"currentProviderId":null,"favorites":[],' +
      '"libraryCustomization":{"9":3,"10":2,"__proto__":{"x":[2,1],"y":1},"a":null,"b":1},' +
      '"profiles":[],"providerUserAgent":"a \\"b\\"","recentlyWatched":[]}',
  );
});

test.each<[what: string, isSame: boolean, change: object]>([
  [
    'another order of members',
    true,
    { profiles: [{ url: home.url, type: 'm3u', name: 'Home', id: 'home' }] },
  ],
  ['no guides in place of none given', true, { globalAdditionalEpgUrls: [] }],
  ['what a revision adds', true, { revision: 7, mutationId: 'm', tombstones: [{}] }],
  ['account facts', true, { profiles: [{ ...home, providerInfo: { activeConnections: 1 } }] }],
  ['a guide', false, { globalAdditionalEpgUrls: ['http://guide.example'] }],
  ['another order of profiles', false, { profiles: [{ ...home, id: 'b' }, home] }],
  ['another name', false, { profiles: [{ ...home, name: 'Club' }] }],
])('%s leaves the content the same: %s', async (_, isSame, change) => {
  // Results are remembered by source object, so the spread, a new object, is digested afresh.
  const [one, other] = await Promise.all([
    digestContent(source, webCrypto),
    digestContent({ ...source, ...change }, webCrypto),
  ]);
  expect(one.contentDigest === other.contentDigest).toBe(isSame);
  // Both digests can share one expectation because the rows that count change profiles or guides,
  // which enter both.
  expect(one.providersDigest === other.providersDigest).toBe(isSame);
  expect(one.contentDigest).toMatch(/^[\da-f]{64}$/);
});

test('what was watched counts on its own, and the provider on the screen not at all', async () => {
  const watched = { libraryKey: 'home:movie:1', type: 'vod', name: 'Film', lastWatchedAt: 1 };
  const change = { recentlyWatched: [watched] as never, currentProviderId: 'home' };
  const [none, shown, both] = await Promise.all(
    [{}, { currentProviderId: 'home' }, change].map((each) =>
      digestContent({ ...source, ...each }, webCrypto),
    ),
  );
  expect(shown?.things).toEqual(none?.things);
  // One watched item adds one number, ahead of those already there.
  expect(both?.things).toEqual([expect.any(Number), ...(none?.things ?? [])]);
  expect(both?.providersDigest).toBe(none?.providersDigest);
  // The provider on the screen still enters contentDigest, though it adds no thing.
  expect(new Set([none, shown, both].map((each) => each?.contentDigest)).size).toBe(3);
});
