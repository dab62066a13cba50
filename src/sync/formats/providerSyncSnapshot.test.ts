/*
 * Checks the rules of a snapshot in both directions: create is strict, read is lenient. The cases
 * start from one valid snapshot, change a member or more, and compare either the error message or
 * what became of the changed members. A first table holds faults that stop both directions, a
 * second those that stop writing but are left out on reading. The remaining cases cover unknown
 * provider types, what is stripped before it travels, the stable text, and a source without a
 * lineage.
 */
import { expect, test } from 'vitest';
import {
  createProviderSyncSnapshot,
  normalizeProviderSyncSource,
  readProviderSyncSnapshot,
  serializeProviderSyncSnapshot,
} from './providerSyncSnapshot';

type Json = Record<string, unknown>;

const home = {
  id: 'home',
  name: 'Home',
  type: 'xtream',
  url: 'http://tv.example',
  username: 'anna',
  password: 'secret',
};
const news = { id: 'home:live:1', libraryKey: 'home:live:1', type: 'live', name: 'News', addedAt: 1 };
const film = { id: 'home:movie:2', libraryKey: 'home:movie:2', type: 'vod', name: 'Film', lastWatchedAt: 2 };
/**
 * Its revision 2 lies before the snapshot's 3, and no favourite has its id, so it is valid as it
 * stands.
 */
const removed = {
  collection: 'favorite',
  id: 'home:live:9',
  revision: 2,
  mutationId: 'change-2',
  sourceDeviceId: 'tv',
  createdAt: '2024-05-01T12:00:00.000Z',
};
const snapshot = {
  schemaVersion: 5,
  vaultId: 'vault',
  revision: 3,
  parentRevision: 2,
  parentMutationId: 'change-2',
  mutationId: 'change-3',
  sourceDeviceId: 'phone',
  createdAt: '2024-05-02T12:00:00.000Z',
  profiles: [home],
  currentProviderId: 'home',
  providerUserAgent: '',
  libraryCustomization: { version: 1, profiles: {} },
  favorites: [news],
  recentlyWatched: [film],
  tombstones: [removed],
};

/**
 * The cast lets values in that the types would forbid.
 */
const create = (value: Json) => createProviderSyncSnapshot(value as never);
/**
 * Passes through text as a file would, so members set to undefined are gone before the check.
 */
const read = (value: Json) => readProviderSyncSnapshot(JSON.parse(JSON.stringify(value)));

/**
 * Gives the error message, or only the members that the change touched, so a case need not repeat
 * the whole snapshot.
 */
function outcome(normalize: (value: Json) => object, change: Json): unknown {
  try {
    const normalized = normalize({ ...snapshot, ...change }) as Json;
    return Object.fromEntries(Object.keys(change).map((name) => [name, normalized[name]]));
  } catch (error) {
    return (error as Error).message;
  }
}

// Where a change breaks more than one rule, the message shows which check comes first: 2 ** 53
// does not fit parent 2 either, yet the shape is judged before the lineage. Profile ids are
// trimmed, so ' home ' collides with 'home', while the current provider is compared as given, so '
// home' is not found.
test.each<[string, Json, string]>([
  ['a lineage with a gap', { parentRevision: 1 }, 'Invalid provider sync revision lineage'],
  ['a first revision with a parent', { revision: 1 }, 'Invalid provider sync revision lineage'],
  ['a revision that is no whole number', { revision: 2 ** 53 }, 'Invalid provider sync snapshot'],
  ['no list of guides', { globalAdditionalEpgUrls: null }, 'Invalid provider sync snapshot'],
  ['no list of profiles', { profiles: {} }, 'Invalid provider snapshot'],
  ['a profile without a name', { profiles: [{ ...home, name: ' ' }] }, 'Incomplete provider record'],
  ['no address', { profiles: [{ ...home, url: ' ' }] }, 'Incomplete provider record: URL'],
  ['an address of a file', { profiles: [{ ...home, url: 'file:///a' }] }, 'Invalid provider record: URL'],
  [
    'a guide address of blanks',
    { profiles: [{ ...home, epgUrl: ' ' }] },
    'Incomplete provider record: primary EPG URL',
  ],
  [
    'a text for a list of guides',
    { profiles: [{ ...home, additionalEpgUrls: 'http://a' }] },
    'Invalid provider record: additional EPG URLs',
  ],
  [
    'a login without a password',
    { profiles: [{ ...home, password: '  ' }] },
    'Incomplete Xtream provider record',
  ],
  ['two profiles of one id', { profiles: [home, { ...home, id: ' home ' }] }, 'Duplicate provider ID'],
  ['a current provider that is not there', { currentProviderId: ' home' }, 'Invalid current provider'],
  ['no word on the current provider', { currentProviderId: undefined }, 'Invalid current provider'],
  [
    'the order of a provider that is not there',
    { libraryCustomization: { version: 1, profiles: { club: {} } } },
    'Invalid library customization provider reference',
  ],
  ['no list of favourites', { favorites: {} }, 'Invalid favorite collection'],
])('%s is neither written nor read', (_, change, message) => {
  // Both directions must name the same reason; leniency does not extend to these.
  expect([outcome(create, change), outcome(read, change)]).toEqual([message, message]);
});

// The third value is the message when writing, the fourth what is left when reading. Of two
// records with one key the first stays, as the favourite named B shows by its absence.
test.each<[string, Json, string, unknown]>([
  ['an unknown member', { profiles: [{ ...home, colour: 'red' }] }, 'Incomplete provider record', [home]],
  [
    'two favourites of one key',
    { favorites: [news, { ...news, name: 'B' }] },
    'Duplicate favorite record',
    [news],
  ],
  ['a favourite without a time', { favorites: [{ ...news, addedAt: null }] }, 'Invalid favorite record', []],
  [
    'a favourite of a provider that is not there',
    { favorites: [{ ...news, providerId: '' }] },
    'Invalid collection provider reference',
    [],
  ],
  ['two watched items of one key', { recentlyWatched: [film, film] }, 'Duplicate recent record', [film]],
  [
    'two tombstones of one thing',
    { tombstones: [removed, removed] },
    'Duplicate tombstone record',
    [removed],
  ],
  [
    'a tombstone for what is there',
    { tombstones: [{ ...removed, id: news.libraryKey }] },
    'Invalid provider sync tombstone state',
    [],
  ],
])('%s is not written, and left out when it is read', (_, change, message, kept) => {
  expect(outcome(create, change)).toBe(message);
  // Each change has one member, so the values are a list of one. A message in place of an object
  // would split into characters and fail.
  expect(Object.values(outcome(read, change) as object)).toEqual([kept]);
});

// Leaving such a provider out would lose it for good once this device writes the next revision, so
// even the lenient way refuses. The message differs on reading because it does not begin with one
// of the words that pass through unchanged.
test('a kind of provider that only later versions know keeps the backup from being read', () => {
  const change = { profiles: [{ ...home, type: 'satellite' }] };
  expect(outcome(create, change)).toBe('Unsupported provider type');
  expect(outcome(read, change)).toBe('Invalid provider sync snapshot');
});

test('what belongs to this device alone does not travel, and a snapshot that is read again has the same text', async () => {
  // Members stand out of order on purpose, with blanks around name and address and with device
  // values that must not appear in the result.
  const portal = {
    credentialsRequired: false,
    type: 'stalker',
    url: ' http://portal.example/c/ ',
    name: ' Club ',
    id: 'club',
    macAddress: '00:1A:79:00:00:01',
    deviceId: 'd1',
    deviceId2: 'd2',
    serialNumber: 's',
    credentialSourceSignature: 'x',
    epgUrl: '',
    additionalEpgUrls: [],
  };
  // The command holds a token, so only source, section and remoteId may remain of it.
  const playbackLocator = {
    source: 'stalker-api',
    section: 'vod',
    remoteId: '7',
    command: 'ffrt http://token',
  };
  // Mixes values that are dropped with some that look droppable but stay: the priority 'loud', the
  // login of the m3u list and isAdult: false go, the empty categoryId stays. The second watched
  // item belongs to the portal and loses its whole locator, since the source is unknown.
  const written = create({
    ...snapshot,
    profiles: [
      { ...home, syncPriority: 'loud' },
      { id: 'list', name: 'List', type: 'm3u', url: 'http://m3u.example', username: 'a', password: 'b' },
      portal,
    ],
    globalAdditionalEpgUrls: [' https://guide.example/a.xml '],
    favorites: [{ lastWatchedAt: 5, isAdult: false, categoryId: '', ...news }],
    recentlyWatched: [
      { ...film, playbackLocator, episodeId: 12, isAdult: true },
      { ...film, libraryKey: 'club:movie:3', playbackLocator: { source: 'nowhere' } },
    ],
  });
  // Compared as text, because toEqual would overlook the order of members. The portal was given
  // credentialsRequired: false and comes out with true, as its device values stayed behind.
  expect(JSON.stringify(written.profiles)).toBe(
    JSON.stringify([
      { id: 'home', name: 'Home', url: home.url, type: 'xtream', username: 'anna', password: 'secret' },
      { id: 'list', name: 'List', url: 'http://m3u.example', type: 'm3u' },
      {
        id: 'club',
        name: 'Club',
        url: 'http://portal.example/c/',
        additionalEpgUrls: [],
        type: 'stalker',
        credentialsRequired: true,
      },
    ]),
  );
  expect(written.globalAdditionalEpgUrls).toEqual(['https://guide.example/a.xml']);
  expect(JSON.stringify(written.favorites)).toBe(
    JSON.stringify([{ ...news, categoryId: '', lastWatchedAt: 5 }]),
  );
  expect(written.recentlyWatched).toEqual([
    {
      ...film,
      playbackLocator: { source: 'stalker-api', section: 'vod', remoteId: '7' },
      isAdult: true,
      episodeId: 12,
    },
    { ...film, libraryKey: 'club:movie:3' },
  ]);

  const text = await serializeProviderSyncSnapshot(written);
  // Serializing works in turns, yet has to give the very text that one JSON.stringify gives.
  expect(text).toBe(JSON.stringify(written));
  // Reading and writing again must not move a character.
  expect(JSON.stringify(readProviderSyncSnapshot(JSON.parse(text)))).toBe(text);
});

test('a source passes alone, without a member that no snapshot has', () => {
  const { profiles, currentProviderId, providerUserAgent, libraryCustomization, favorites, recentlyWatched } =
    snapshot;
  // The members are in reverse order, and toEqual ignores that; the point is that no lineage,
  // version or tombstones come back with them.
  const source = {
    recentlyWatched,
    favorites,
    libraryCustomization,
    providerUserAgent,
    currentProviderId,
    profiles,
  };
  expect(normalizeProviderSyncSource(source as never)).toEqual(source);
  expect(() => normalizeProviderSyncSource({ ...source, colour: 'red' } as never)).toThrow(
    'Invalid provider sync snapshot',
  );
});
