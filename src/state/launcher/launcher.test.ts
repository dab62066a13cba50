/*
 * Checks the way from watched and liked items to the launcher's row, and back from a link in that
 * row to what the app opens. The payload, the link parser and the resolver are called directly
 * with small fixtures. The publisher runs with a recording preview, and its stored text is read
 * back through AsyncStorage. The clock stands still at one moment, so times in the payload and the
 * choice of programmes can be foretold.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import type { ProviderProfile } from '../../core/providerProfile';
import { AsyncStorage } from '../../core/storage/asyncStorage';
import { TV_TOP_SHELF_KEY } from '../../core/storage/storageKeys';
import type { FavoriteItem, RecentlyWatchedItem } from '../../library/collectionTypes';
import type { EpgProgram } from '../../library/epgTypes';
import { buildLibraryKey } from '../../library/keys/libraryKey';
import type { LibraryChannel, LibraryKind, LibraryMovie } from '../../library/libraryTypes';
import type { Scoped } from '../../library/scoping/scopeProviderLibraryItem';
import { clock } from '../../native/clock';
import { parseTvTopShelfUrl } from './parseTvTopShelfUrl';
import { resolveTvTopShelfAction } from './resolveTvTopShelfAction';
import { TopShelfPublisher } from './TopShelfPublisher';
import { buildTvTopShelfPayload } from './tvTopShelfPayload';

const NOW = 1_000_000;
const HOUR = 3_600_000;

/**
 * A movie has the kind "movie" in its key but the type "vod" in its entry, as in "home:movie:1".
 * The other kinds use one word for both.
 */
function entry(kind: LibraryKind, itemId: string, providerId = 'home') {
  const libraryKey = buildLibraryKey(providerId, kind, itemId);
  const type = kind === 'movie' ? ('vod' as const) : kind;
  const identity = { id: libraryKey, libraryKey, providerId, providerName: 'Home', providerItemId: itemId };
  return { ...identity, type, name: `${kind} ${itemId}` };
}
const recent = (...[kind, id, provider]: Parameters<typeof entry>): RecentlyWatchedItem => ({
  ...entry(kind, id, provider),
  lastWatchedAt: 5,
});
const favorite = (...[kind, id, provider]: Parameters<typeof entry>): FavoriteItem => ({
  ...entry(kind, id, provider),
  addedAt: 6,
});

const home: ProviderProfile = { id: 'home', name: 'Home', type: 'm3u' };
const channel: Scoped<LibraryChannel> = {
  ...entry('live', '1'),
  url: 'http://tv.example/1',
  logo: 'http://tv.example/1.png',
  epgChannelId: 'home:live:one.uk',
};
const movie: Scoped<LibraryMovie> = {
  ...entry('movie', '1'),
  streamUrl: 'http://tv.example/m1',
  cover: 'cover.png',
};

// Seven entries were watched. The adult one drops out first, and of the remaining six the limit of
// five cuts off series 6.
test('the payload has the form that launchers know', () => {
  const watched: RecentlyWatchedItem[] = [
    { ...recent('movie', '1'), icon: 'a.png', position: 90, duration: 60 },
    { ...recent('movie', '2'), isAdult: true, position: 30, duration: 60 },
    { ...recent('movie', '3'), position: 30, duration: 0 },
    recent('live', '1'),
    ...['4', '5', '6'].map((id) => recent('series', id)),
  ];
  // Movie 2 is adult and missing from the recent items, yet as a favourite it takes its progress
  // from the watched entry: 30 / 60 = 0.5.
  const payload = buildTvTopShelfPayload('home', watched, [favorite('movie', '2')], NOW);
  expect(payload.recentItems.map(({ id }) => id)).toEqual([
    'home:movie:1',
    'home:movie:3',
    'home:live:1',
    'home:series:4',
    'home:series:5',
  ]);
  const short = { ...payload, recentItems: payload.recentItems.slice(0, 2) };
  // Text is compared instead of objects because the order of the fields counts. Missing values
  // such as the icon of movie 3 vanish in JSON. Progress of 90 / 60 is capped at 1, and a duration
  // of 0 yields no progress at all.
  expect(JSON.stringify(short)).toBe(
    '{"profileId":"home","updatedAt":1000000,"recentItems":[' +
      '{"id":"home:movie:1","type":"vod","name":"movie 1","icon":"a.png","artworkShape":"poster","lastWatchedAt":5,"playbackProgress":1},' +
      '{"id":"home:movie:3","type":"vod","name":"movie 3","artworkShape":"poster","lastWatchedAt":5}],' +
      '"favoriteItems":[{"id":"home:movie:2","type":"vod","name":"movie 2","artworkShape":"poster","addedAt":6,"playbackProgress":0.5}],' +
      '"liveChannels":[]}',
  );
});

const LINK = 'de.orvani.redizevodeziz://top-shelf';
// The id is decoded once, so "%2520" becomes "%20" and not a space. When a name is repeated the
// last value wins, a plus is a space, and further equals signs belong to the value. A broken
// escape such as "50%" stays as it is. An empty id, an unknown kind, a missing query and a foreign
// scheme all give null.
test.each([
  [`${LINK}?kind=recent&id=home%3Alive%3Aa%2520b`, { kind: 'recent', id: 'home:live:a%20b' }],
  [`${LINK}?kind=live&id=x&id=a+b=c`, { kind: 'live', id: 'a b=c' }],
  [`${LINK}?&kind=favorite&id=50%`, { kind: 'favorite', id: '50%' }],
  [`${LINK}?kind=favorite&id=`, null],
  [`${LINK}?kind=movie&id=1`, null],
  [LINK, null],
  ['https://top-shelf?kind=recent&id=1', null],
])('reads the link %s', (text, link) => {
  expect(parseTvTopShelfUrl(text)).toEqual(link);
});

const locator = { source: 'stalker-api', section: 'live', remoteId: '1' } as const;
const episode = {
  ...recent('series', '7'),
  seriesId: 'home:series:9',
  episodeId: 'e7',
  episodeName: 'Pilot',
};

// A live item whose channel is gone gives null, unless the watched entry carries a locator of its
// own: then it plays with an empty address. A watched episode with a direct source plays even
// though the series details are null, and without one it leads to the page of its series.
test.each([
  ['live', 'home:live:1', {}, { type: 'play', focusChannelId: 'home:live:1', stream: { url: channel.url } }],
  ['live', 'home:live:2', {}, null],
  [
    'favorite',
    'home:live:1',
    { favorites: [favorite('live', '1')] },
    { type: 'play', returnTab: 'favorites', stream: { url: channel.url, icon: channel.logo, type: 'live' } },
  ],
  ['favorite', 'home:live:2', { favorites: [favorite('live', '2')] }, null],
  [
    'favorite',
    'home:movie:1',
    { favorites: [favorite('movie', '1')] },
    { type: 'media-info', params: { type: 'vod', title: 'movie 1', cover: 'cover.png', providerId: 'home' } },
  ],
  [
    'recent',
    'home:live:2',
    { recentlyWatched: [{ ...recent('live', '2'), playbackLocator: locator }] },
    { type: 'play', returnTab: 'recent', stream: { url: '', playbackLocator: locator } },
  ],
  [
    'recent',
    'home:movie:1',
    { recentlyWatched: [{ ...recent('movie', '1'), position: 30, duration: 60 }] },
    {
      type: 'play',
      title: 'movie 1',
      stream: {
        url: movie.streamUrl,
        direct_source: movie.streamUrl,
        resumePosition: 30,
        resumeDuration: 60,
      },
    },
  ],
  [
    'recent',
    'home:series:7',
    { recentlyWatched: [{ ...episode, directSource: 'http://tv.example/e7' }] },
    {
      type: 'play',
      title: 'Pilot',
      stream: {
        id: 'e7',
        name: 'Pilot',
        type: 'series',
        seriesId: 'home:series:9',
        libraryKey: 'home:series:7',
      },
    },
  ],
  [
    'recent',
    'home:series:7',
    { recentlyWatched: [episode] },
    { type: 'media-info', params: { id: 'home:series:9', type: 'series', title: 'series 7' } },
  ],
  ['recent', 'home:series:8', { recentlyWatched: [episode] }, null],
] as const)('a %s link to %s (%#)', async (kind, id, lists, action) => {
  // The lists of the case are spread last, so they replace the empty defaults.
  const resolved = await resolveTvTopShelfAction(
    { kind, id },
    {
      recentlyWatched: [],
      favorites: [],
      getChannelById: async (target) => (target === channel.id ? channel : null),
      getMovieById: async (target) => (target === movie.id ? movie : null),
      getSeriesDetails: async () => null,
      getCatchupUrl: () => null,
      ...lists,
    },
  );
  // An action is matched by the fields the case names, so further fields in the result do not fail
  // it.
  if (action) expect(resolved).toMatchObject(action);
  else expect(resolved).toBeNull();
});

// The publisher takes its time from this clock, and a moving one would change the timestamp in the
// payload from run to run.
beforeEach(() => {
  vi.spyOn(clock, 'now').mockReturnValue(NOW);
});

/**
 * Payloads and clears go into one list, which keeps their order visible. The fakes push before
 * they first wait, so a call can be read as soon as start has returned.
 */
function createPublisher() {
  const calls: string[] = [];
  const publisher = new TopShelfPublisher({
    publishPayload: async (json) => void calls.push(json),
    clear: async () => void calls.push('clear'),
  });
  return { publisher, calls, latest: () => JSON.parse(calls.at(-1)!) };
}

// Both watched entries have the item id 1 but different providers, so the filter has to go by the
// provider.
test('the row shows what belongs to the current profile, and nothing without one', async () => {
  const { publisher, calls, latest } = createPublisher();
  const content = {
    currentProfile: home,
    visibleRecentlyWatched: [recent('live', '1'), recent('live', '1', 'cabin')],
    visibleFavorites: [favorite('movie', '2', 'cabin')],
  };
  publisher.start(content);
  expect(latest()).toMatchObject({ recentItems: [{ id: 'home:live:1' }], favoriteItems: [] });
  expect(await AsyncStorage.getItem(TV_TOP_SHELF_KEY)).toBe(calls.at(-1));
  publisher.start({ ...content, currentProfile: null });
  expect(calls.at(-1)).toBe('clear');
  // Without a profile the preview is cleared and nothing is written to the store, which still
  // holds the first payload.
  expect(await AsyncStorage.getItem(TV_TOP_SHELF_KEY)).toBe(calls[0]);
});

// Three payloads are expected: the row without programmes, then with the one from the given guide,
// then with those of the whole day. "Past" ended an hour before the fixed time and is filtered
// out, while "Late" begins an hour after it and stays.
test('programmes join the row as they are found, once for each state of the guide', async () => {
  const program = (title: string, start: number): EpgProgram => ({
    id: title,
    channelId: 'one.uk',
    title,
    start,
    end: start + HOUR,
  });
  // The keys of both records equal the scoped guide id of the channel above, which is how its
  // programmes are found.
  const guideSources = {
    epg: { 'home:live:one.uk': [program('Now', NOW - 10)] },
    getChannelById: vi.fn(async () => channel),
    loadEpgWindowForChannels: vi.fn(async () => ({
      'home:live:one.uk': [
        program('Past', NOW - 2 * HOUR),
        program('Now', NOW - 10),
        program('Late', NOW + HOUR),
      ],
    })),
  };
  const { publisher, calls, latest } = createPublisher();
  const content = {
    currentProfile: home,
    visibleRecentlyWatched: [recent('live', '1')],
    visibleFavorites: [],
    guideSources,
  };
  const end = publisher.start(content);
  // The loads run on after start has returned, so the later payloads have to be waited for.
  await vi.waitFor(() => expect(calls).toHaveLength(3));
  const programmesOf = (json: string) =>
    JSON.parse(json).recentItems[0].programmes?.map(({ title }: EpgProgram) => title);
  expect(calls.map(programmesOf)).toEqual([undefined, ['Now'], ['Now', 'Late']]);

  end();
  // A new favourite movie changes neither the profile nor the live channels, and the sources are
  // the same object. The finished loader is therefore used again: the first payload already has
  // both programmes, and the channel is not looked up a second time.
  publisher.start({ ...content, visibleFavorites: [favorite('movie', '2')] });
  expect(latest().recentItems[0].programmes).toHaveLength(2);
  expect(guideSources.getChannelById).toHaveBeenCalledTimes(1);
  expect(await AsyncStorage.getItem(TV_TOP_SHELF_KEY)).toBe(calls.at(-1));
});
