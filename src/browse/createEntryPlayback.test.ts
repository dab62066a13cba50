import { afterAll, afterEach, beforeAll, expect, test, vi } from 'vitest';
import { closeIptvState, openIptvState } from '../../tests/openIptvState';
import { type ProviderServer, startProviderServer } from '../../tests/provider/startProviderServer';
import type { ProviderProfile } from '../core/providerProfile';
import { emptyProviderLibrary } from '../library/catalogue/providerLibrary';
import { favoriteOf } from '../library/collections/favoriteOf';
import type { LibraryChannel } from '../library/libraryTypes';
import { buildCatchupPlaybackStream } from '../library/playback/buildCatchupPlaybackStream';
import { channelToPlaybackStream } from '../library/playback/channelToPlaybackStream';
import { episodeToPlaybackStream } from '../library/playback/episodeToPlaybackStream';
import { movieToPlaybackStream } from '../library/playback/movieToPlaybackStream';
import type { PlaybackStream } from '../library/playback/PlaybackStream';
import { ALL_PROVIDERS_SCOPE } from '../library/scoping/libraryScope';
import { clock } from '../native/clock';
import { derivePlayerPlaybackEntry } from '../player/watch/derivePlayerPlaybackEntry';
import type { IptvState } from '../state/createIptvState';
import { createEntryPlayback } from './createEntryPlayback';

const DAY_MS = 86_400_000;
const HOUR_MS = 3_600_000;
const size = { channels: 12, movies: 4, series: 2 };
let nights = 0;
const now = () => Date.now() + nights * DAY_MS;
let servers: [ProviderServer, ProviderServer];

beforeAll(async () => {
  servers = await Promise.all([startProviderServer({ size, now }), startProviderServer({ size, now })]);
});
afterEach(() => {
  closeIptvState();
  vi.restoreAllMocks();
});
afterAll(() => Promise.all(servers.map((server) => server.close())));

/** One of each kind, as people find them. */
async function findSomethingToWatch({ access, providerData, epg }: IptvState): Promise<PlaybackStream[]> {
  const channels = await access.queryLiveChannels();
  const channel = channels.find(epg.hasCatchup) as LibraryChannel;
  const [film] = await access.queryMovies();
  const [series] = await access.querySeries();
  const details = await providerData.getSeriesDetails(series!.id);
  const season = details!.seasons[0]!;
  const start = Math.floor(Date.now() / HOUR_MS - 3) * HOUR_MS;
  const program = { id: 'p', channelId: 'c', title: 'News', start, end: start + HOUR_MS };
  const catchupUrl = epg.getCatchupUrl(channel, program.start, program.end)!;
  return [
    channelToPlaybackStream(channel),
    movieToPlaybackStream(film!),
    episodeToPlaybackStream(season.episodes[0]!, series!, season.seasonNumber),
    buildCatchupPlaybackStream({ channel, program, catchupUrl }),
  ];
}

async function watch({ collections }: IptvState, streams: readonly PlaybackStream[]): Promise<void> {
  await collections.clearRecentlyWatched();
  for (const currentStream of streams) {
    const place = { currentChannel: null, nowMs: Date.now(), returnTab: 'home', routeTitle: undefined };
    const { baseRecentlyWatchedItem } = derivePlayerPlaybackEntry({ ...place, currentStream });
    await collections.addRecentlyWatched({ ...baseRecentlyWatchedItem, position: 60_000, duration: HOUR_MS });
  }
}

/** How the provider answers to whatever is watched on. */
async function watchOn({ access, providerData, epg, collections }: IptvState): Promise<unknown[]> {
  const played: PlaybackStream[] = [];
  const playback = createEntryPlayback(
    { returnTab: 'home', leading: 'entry' },
    {
      ...{ ...access, ...providerData, ...epg },
      playStream: (stream) => played.push(stream) > 0,
      openPlayer() {},
      openDetails: ({ title }) => expect.fail(`only the details of ${title}`),
      tellChannelMissing: () => expect.fail('a channel is missing'),
    },
  );
  for (const entry of collections.recentlyWatchedRef.current) await playback.pressRecent(entry, entry.id);
  return Promise.all(
    played.map(async ({ url, catchup, type, resumePosition }) => {
      const reply = await fetch(url);
      await reply.body?.cancel();
      return [catchup ? 'recording' : type, resumePosition, reply.status, new URL(url).origin];
    }),
  );
}

const goesOnAt = (origin: string) =>
  expect.arrayContaining([
    ['live', undefined, 200, origin],
    ['vod', 60_000, 200, origin],
    ['series', 60_000, 200, origin],
    ['recording', 60_000, 200, origin],
  ]);

test.each(['m3u', 'xtream'] as const)('what was watched yesterday with %s goes on today', async (type) => {
  const [{ accounts, origin }] = servers;
  const profile: ProviderProfile = { id: type, name: 'TV', type, ...accounts[type] };
  const state = await openIptvState();
  await state.profiles.addProfile(profile);
  await state.loadProfile(profile);
  await watch(state, await findSomethingToWatch(state));
  nights += 1;
  await state.loadProfile(profile, true);
  expect(await watchOn(state)).toEqual(goesOnAt(origin));
  await state.profiles.removeProfile(type);
});

test('after the provider has moved, all goes on at its new server', async () => {
  const [former, present] = servers;
  const profile: ProviderProfile = { id: 'tv', name: 'TV', type: 'xtream', ...former.accounts.xtream };
  const state = await openIptvState();
  await state.profiles.addProfile(profile);
  await state.loadProfile(profile);
  await watch(state, await findSomethingToWatch(state));
  await state.profiles.editProfile({ ...profile, ...present.accounts.xtream });
  expect(await watchOn(state)).toEqual(goesOnAt(present.origin));
  await state.profiles.removeProfile('tv');
});

test('a favourite channel that its provider has removed is missing, also where another one has it', async () => {
  const state = await openIptvState();
  const { access, providerData, epg, collections } = state;
  const profiles = servers.map(
    ({ accounts }, index): ProviderProfile => ({
      ...{ id: `tv ${index}`, name: 'TV', type: 'xtream' },
      ...accounts.xtream,
    }),
  );
  const [home] = profiles as [ProviderProfile];
  for (const profile of profiles) await state.profiles.addProfile(profile);
  await state.profiles.setLibraryScope(ALL_PROVIDERS_SCOPE);
  const told: unknown[] = [];
  const playback = createEntryPlayback(
    { returnTab: 'favorites', leading: 'record' },
    {
      ...{ ...access, ...providerData, ...epg },
      playStream: ({ name }) => told.push(name) > 0,
      openPlayer() {},
      openDetails() {},
      tellChannelMissing: (hasOthers) => told.push({ hasOthers }),
    },
  );
  const press = async () => {
    const [favorite] = collections.published.get().favorites;
    await playback.pressFavorite(favorite!, '');
    await playback.pressRecent({ ...favorite!, lastWatchedAt: 1 }, '');
    return told.splice(0);
  };

  for (const profile of profiles) await state.loadProfile(profile);
  const [channel] = await access.queryLiveChannels({ providerId: home.id });
  await collections.addFavorite(favoriteOf(channel!, 'live'));
  expect(await press()).toEqual([channel!.name, channel!.name]);

  servers[0].misbehave({ match: 'get_live_streams', change: (list) => list.shift() });
  await state.loadProfile(home, true);
  expect(await press()).toEqual([{ hasOthers: true }, { hasOthers: true }]);

  await emptyProviderLibrary(home.id);
  expect(await press(), 'the library is still to come').toEqual([{ hasOthers: false }, { hasOthers: false }]);
  servers[0].behave();
  for (const { id } of profiles) await state.profiles.removeProfile(id);
});

test('a provider that is slow to tell of an episode is not waited for, nor plays over what was pressed since', async () => {
  const timers: (() => void)[] = [];
  vi.spyOn(clock, 'setTimer').mockImplementation((run) => {
    timers.push(run);
    return () => {};
  });
  const played: string[] = [];
  const { pressRecent } = createEntryPlayback(
    { returnTab: 'home', leading: 'entry' },
    {
      getChannelById: async () => null,
      getMovieById: async () => null,
      getSeriesDetails: () => new Promise(() => {}),
      getCatchupUrl: () => null,
      playStream: ({ url }) => played.push(url) > 0,
      openPlayer() {},
      openDetails() {},
      getProviderLibraryCounts: async () => expect.fail('nobody asks for a channel'),
      tellChannelMissing() {},
    },
  );
  const entry = (kind: string, type: 'series' | 'vod') => {
    const id = `tv:${kind}:1`;
    const identity = { id, libraryKey: id, providerId: 'tv', providerItemId: '1', name: kind };
    return {
      ...identity,
      type,
      seriesId: 'tv:series:1',
      directSource: `http://tv/${kind}`,
      lastWatchedAt: 1,
    };
  };
  const pressing = pressRecent(entry('episode', 'series'), 'a');
  timers.shift()!();
  await pressing;
  expect(played).toEqual(['http://tv/episode']);

  const overtaken = pressRecent(entry('episode', 'series'), 'a');
  await pressRecent(entry('movie', 'vod'), 'b');
  timers.shift()!();
  await overtaken;
  expect(played).toEqual(['http://tv/episode', 'http://tv/movie']);
});
