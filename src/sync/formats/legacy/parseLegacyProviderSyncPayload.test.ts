/*
 * Checks what the parser makes of old plain backup files in both forms: complete profiles, and
 * descriptors with sanitised addresses. A table of damaged files then shows that one bad part
 * rejects the whole file. The fixtures are valid on their own, and each test spreads its changes
 * over them.
 */
import { expect, test } from 'vitest';
import { parseLegacyProviderSyncPayload } from './parseLegacyProviderSyncPayload';

type Json = Record<string, unknown>;

const url = 'http://tv.example:8080/a';
const home = { id: 'home', name: 'Home', type: 'xtream', url, username: 'anna', password: 'secret' };
/**
 * There is no providerId here, so what the tests expect for it has to come from the library key.
 */
const news = { id: 'home:live:1', libraryKey: 'home:live:1', type: 'live', name: 'News', addedAt: 1 };
const complete = {
  schemaVersion: 1,
  exportedAt: '2023-01-01T00:00:00.000Z',
  profiles: [home],
  libraryCustomization: { version: 1, profiles: {} },
};
const descriptors = {
  schemaVersion: 2,
  exportedAt: '2023-01-01T00:00:00.000Z',
  profiles: [{ id: 'home', name: 'Home', type: 'xtream', serverOrigin: url }],
  libraryCustomization: {},
  favorites: [],
  recentlyWatched: [],
};
/**
 * The round trip through JSON matters for the damaged files: a member set to undefined disappears
 * from the text and is therefore really absent.
 */
const parse = (file: Json) =>
  parseLegacyProviderSyncPayload(JSON.stringify(file), file.schemaVersion as number);

test('complete profiles: one without its password asks for the login, and none gets another', () => {
  // The unknown colour, the macAddress, and the user name and empty epgUrl of the m3u list must
  // all disappear. The second profile shows that its id is trimmed and that a password of one
  // blank counts as none.
  const parsed = parse({
    ...complete,
    profiles: [
      { ...home, colour: 'red' },
      { ...home, id: ' cabin ', password: ' ' },
      { id: 'club', name: 'Club', type: 'stalker', url, macAddress: '00:1A:79:00:00:01' },
      { id: 'list', name: 'List', type: 'm3u', url, epgUrl: '', username: 'a' },
    ],
    providerUserAgent: 'agent',
    favorites: [news],
  });
  // The file has no recentlyWatched, which this form allows: the result is an empty list. It names
  // a user agent, so the flag for it is true.
  expect(parsed).toMatchObject({
    profileFormat: 'complete',
    importMode: 'merge',
    hasProviderUserAgent: true,
    source: { currentProviderId: null, providerUserAgent: 'agent', favorites: [news], recentlyWatched: [] },
  });
  expect(parsed.profileFormat === 'complete' && parsed.source.profiles).toEqual([
    { ...home, credentialsRequired: false },
    { id: 'cabin', name: 'Home', type: 'xtream', url, username: 'anna', credentialsRequired: true },
    { id: 'club', name: 'Club', type: 'stalker', url, credentialsRequired: true },
    { id: 'list', name: 'List', type: 'm3u', url },
  ]);
});

test('descriptors: addresses lose what could be secret, and entries belong to the provider of their key', () => {
  // The first favourite claims the provider "club" although its key starts with "home". The
  // watched item has an episode key and no time, and carries a directSource that must not survive.
  const parsed = parse({
    ...descriptors,
    profiles: [
      {
        id: 'home',
        name: 'Home',
        type: 'xtream',
        serverOrigin: 'http://anna:pw@TV.example:8080/a?b',
        icon: 'live-tv',
      },
      {
        id: 'club',
        name: 'Club',
        type: 'stalker',
        serverOrigin: 'http://a:b@Portal.example:80//c//portal/?mac=1#x',
        icon: 'https://Icons.example/club.png',
        syncPriority: 'live',
      },
    ],
    favorites: [
      { ...news, providerId: 'club', icon: 'http://icons.example/a.png?token=1', isAdult: 'yes' },
      { ...news, id: 'b', libraryKey: 'home:movie:2', type: 'vod', addedAt: 5 },
    ],
    recentlyWatched: [
      { id: 'c', name: 'Pilot', type: 'series', libraryKey: 'home:episode:3', directSource: url },
    ],
  });
  // An xtream address shrinks to its origin, whereas a stalker portal keeps its path with doubled
  // and trailing slashes removed. Port 80 goes as the default for http, and 8080 stays. The
  // favourite with time 5 moves ahead of the one with time 1.
  expect(parsed.profileFormat === 'descriptor' && parsed.payload).toMatchObject({
    profiles: [
      { id: 'home', name: 'Home', serverOrigin: 'http://tv.example:8080', icon: 'live-tv', type: 'xtream' },
      {
        id: 'club',
        name: 'Club',
        serverOrigin: 'http://portal.example/c/portal',
        icon: 'https://icons.example/club.png',
        type: 'stalker',
      },
    ],
    favorites: [
      {
        id: 'b',
        libraryKey: 'home:movie:2',
        providerId: 'home',
        providerItemId: '2',
        type: 'vod',
        addedAt: 5,
      },
      { ...news, providerId: 'home', providerItemId: '1' },
    ],
    recentlyWatched: [{ id: 'c', name: 'Pilot', providerItemId: '3', lastWatchedAt: 0 }],
  });
  // toMatchObject ignores surplus members, so the whole result is searched as text for what should
  // be gone. That covers the icon with a token, the priority of a stalker provider and an isAdult
  // that is not true.
  expect(JSON.stringify(parsed)).not.toMatch(/pw|token|mac=|directSource|syncPriority|isAdult/);
});

/**
 * Each item has its own key, so none of the 51 can vanish as a duplicate, and the list is one
 * longer than the limit of fifty.
 */
const watched = Array.from({ length: 51 }, (_, index) => ({
  ...news,
  libraryKey: `home:live:${index}`,
  lastWatchedAt: index,
}));

// Each row damages one thing in a fixture that is otherwise accepted, so the rejection can be
// traced to that change. The favourite of another kind pairs the type "vod" with a live key.
test.each<[string, Json]>([
  ['no list', { ...complete, profiles: {} }],
  ['a provider without a user name', { ...complete, profiles: [home, { ...home, id: 'b', username: '' }] }],
  ['a provider twice', { ...complete, profiles: [home, home] }],
  ['the order of an unknown provider', { ...complete, libraryCustomization: { profiles: { club: {} } } }],
  [
    'a favourite of an unknown provider',
    { ...complete, favorites: [{ ...news, libraryKey: 'club:live:1' }] },
  ],
  ['no favourites', { ...descriptors, favorites: undefined }],
  [
    'an address that is none',
    { ...descriptors, profiles: [{ ...descriptors.profiles[0], serverOrigin: 'ftp://tv.example' }] },
  ],
  ['a favourite of another kind', { ...descriptors, favorites: [{ ...news, type: 'vod' }] }],
  ['more than fifty watched items', { ...descriptors, recentlyWatched: watched }],
])('a file with %s is rejected as a whole', (_, file) => {
  // The message is the same for each row, so it does not tell which check refused the file; a new
  // row needs exactly one defect to prove anything.
  expect(() => parse(file)).toThrow('Invalid legacy provider sync payload');
});
