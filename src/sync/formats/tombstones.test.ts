import { expect, test } from 'vitest';
import type { ProviderSyncSource } from './ProviderSyncSource';
import { buildProviderSyncTombstones, type ProviderSyncTombstone, retainTombstones } from './tombstones';

const DAY = 24 * 60 * 60 * 1000;
const now = Date.parse('2024-05-01T12:00:00.000Z');
const at = (time: number) => new Date(time).toISOString();

const tombstone = (id: string, change: Partial<ProviderSyncTombstone> = {}): ProviderSyncTombstone => ({
  collection: 'provider',
  id,
  revision: 100,
  mutationId: 'm',
  sourceDeviceId: 'tv',
  createdAt: at(now),
  ...change,
});
const change = { revision: 100, mutationId: 'change', sourceDeviceId: 'phone', createdAt: at(now) };
const having = (providers: string[], favorites: string[] = []) =>
  ({
    profiles: providers.map((id) => ({ id })),
    favorites: favorites.map((libraryKey) => ({ libraryKey })),
  }) as unknown as Pick<ProviderSyncSource, 'profiles' | 'favorites'>;
const ids = (tombstones: ProviderSyncTombstone[]) => tombstones.map(({ id }) => id);

test('they last for 64 revisions and for 90 days, the newest first', () => {
  const listed = [
    tombstone('63 before', { revision: 37 }),
    tombstone('64 before', { revision: 36 }),
    tombstone('65 before', { revision: 35 }),
    tombstone('90 days', { createdAt: at(now - 90 * DAY) }),
    tombstone('a millisecond more', { createdAt: at(now - 90 * DAY - 1) }),
    tombstone('from a clock that is ahead', { createdAt: at(now + DAY) }),
  ];
  const previous = { ...having([]), tombstones: listed };
  const kept = ['from a clock that is ahead', '90 days', '63 before', '64 before'];
  expect(ids(retainTombstones(listed, { ...change, ...having([]) }, 'strict'))).toEqual(kept);
  expect(new Set(ids(buildProviderSyncTombstones({ previous, current: having([]), ...change })))).toEqual(
    new Set(kept),
  );
});

test('what is gone gets one, and what is back loses it', () => {
  const previous = {
    ...having(['home', 'club'], ['home:live:1', 'club:live:1']),
    tombstones: [tombstone('cabin', { revision: 99 }), tombstone('boat', { revision: 98 })],
  };
  const current = having(['home', 'cabin'], ['home:live:1']);
  expect(buildProviderSyncTombstones({ previous, current, ...change })).toEqual([
    { collection: 'favorite', id: 'club:live:1', ...change },
    { collection: 'provider', id: 'club', ...change },
    tombstone('boat', { revision: 98 }),
  ]);
});

test('no more than 256 travel', () => {
  const keys = Array.from({ length: 300 }, (_, index) => `home:live:${1000 + index}`);
  const previous = { ...having([], [...keys].reverse()), tombstones: [] };
  const built = buildProviderSyncTombstones({ previous, current: having([]), ...change });
  expect(ids(built)).toEqual(keys.slice(0, 256));
});

test('one of a later revision keeps a snapshot from being written, and is left out when it is read', () => {
  const later = [tombstone('home', { revision: 101 })];
  const snapshot = { ...change, ...having([]) };
  expect(() => retainTombstones(later, snapshot, 'strict')).toThrow('Invalid provider sync tombstone state');
  expect(retainTombstones(later, snapshot, 'lenient')).toEqual([]);
});
