/*
 * Checks how an old plain backup is merged into the state of this device, once for complete
 * profiles and once for descriptors without a login. The backups go through the real parser first,
 * so both steps are tested together. The local state is shared by both tests and is only read by
 * them.
 */
import { expect, test } from 'vitest';
import type { FavoriteItem } from '../../../library/collectionTypes';
import type { ProviderSyncSource } from '../ProviderSyncSource';
import type { LegacyProviderSyncPayload } from './LegacyProviderSyncPayload';
import { mergeLegacyProviderSyncSource } from './mergeLegacyProviderSyncSource';
import { parseLegacyProviderSyncPayload } from './parseLegacyProviderSyncPayload';

const login = { type: 'xtream', username: 'anna', password: 'secret' } as const;
const home = { id: 'home', name: 'Home', url: 'http://tv.example/a', ...login };
const cabin = { id: 'cabin', name: 'Cabin', url: 'http://cabin.example', ...login };
/**
 * The name tells which side an entry came from: "here" is local, and the tests pass "there" for
 * some entries of the backup.
 */
const favorite = (libraryKey: string, addedAt: number, name = 'here') =>
  ({ id: libraryKey, libraryKey, type: 'live', name, addedAt }) as FavoriteItem;

const local: ProviderSyncSource = {
  profiles: [home, cabin],
  currentProviderId: 'home',
  providerUserAgent: 'mine',
  globalAdditionalEpgUrls: ['http://guide.example'],
  libraryCustomization: { version: 1, profiles: {}, favoriteOrder: ['home:live:1' as never] },
  favorites: [favorite('home:live:1', 3), favorite('home:live:2', 2), favorite('cabin:live:1', 1)],
  recentlyWatched: [],
};

/**
 * Members in more replace the empty defaults, so a test only names what it is about.
 */
function file(schemaVersion: 1 | 2, profiles: object[], more: object = {}): LegacyProviderSyncPayload {
  const exportedAt = '2023-01-01T00:00:00.000Z';
  const content = { favorites: [], recentlyWatched: [], libraryCustomization: {}, ...more };
  return parseLegacyProviderSyncPayload(
    JSON.stringify({ schemaVersion, exportedAt, profiles, ...content }),
    schemaVersion,
  );
}

test('complete profiles replace those of here, which only lend a password that is missing', () => {
  const { password, ...withoutPassword } = home;
  const merged = mergeLegacyProviderSyncSource(
    local,
    file(1, [withoutPassword, { ...withoutPassword, id: 'cabin' }, { ...home, id: 'club' }], {
      favorites: [
        favorite('home:live:1', 3, 'there'),
        favorite('home:live:2', 1, 'there'),
        favorite('club:live:7', 9),
      ],
    }),
  );
  // The backup's home has the same address as the local one and borrows its password. Its cabin
  // carries the address of home, which differs from that of the local cabin, so no password is
  // lent. The club brings its own.
  expect(merged.profiles).toEqual([
    { ...home, credentialsRequired: false },
    { ...withoutPassword, id: 'cabin', credentialsRequired: true },
    { ...home, id: 'club', credentialsRequired: false },
  ]);
  // At equal times, 3 and 3, the entry of the backup wins; at 2 against 1 the local one stays. The
  // result runs from the newest to the oldest: 9, 3, 2, 1.
  expect(merged.favorites).toEqual([
    favorite('club:live:7', 9),
    favorite('home:live:1', 3, 'there'),
    favorite('home:live:2', 2),
    favorite('cabin:live:1', 1),
  ]);
  expect(merged).toMatchObject({ currentProviderId: 'home', providerUserAgent: 'mine' });
  // The local favoriteOrder is gone, as a complete backup starts without one.
  expect(merged.libraryCustomization).toEqual({ version: 1, profiles: {} });
});

test('a descriptor keeps the login of the same server, and of another it asks for one', () => {
  const order = ['club:live:1', 'gone:live:1'];
  const merged = mergeLegacyProviderSyncSource(
    local,
    file(
      2,
      [
        {
          id: 'home',
          name: 'Our TV',
          type: 'xtream',
          serverOrigin: 'http://tv.example',
          syncPriority: 'live',
        },
        { id: 'club', name: 'Club', type: 'stalker', serverOrigin: 'http://club.example/c' },
        { id: 'cabin', name: 'Cabin', type: 'xtream', serverOrigin: 'http://cabin.example:8080' },
      ],
      { libraryCustomization: { favoriteOrder: order, profiles: { gone: {}, club: {} } } },
    ),
  );
  expect(merged.profiles).toEqual([
    { ...home, name: 'Our TV', credentialsRequired: false, syncPriority: 'live' },
    { id: 'club', name: 'Club', url: 'http://club.example/c', credentialsRequired: true, type: 'stalker' },
    {
      id: 'cabin',
      name: 'Cabin',
      url: 'http://cabin.example:8080',
      credentialsRequired: true,
      type: 'xtream',
      username: '',
    },
  ]);
  // The provider "gone" is neither local nor in the backup, so both its place in the order and its
  // customization are dropped.
  expect(merged.libraryCustomization.favoriteOrder).toEqual(['club:live:1']);
  expect(Object.keys(merged.libraryCustomization.profiles)).toEqual(['club']);
  expect(merged.globalAdditionalEpgUrls).toEqual(local.globalAdditionalEpgUrls);
});
