import { expect, test } from 'vitest';
import type { RecentlyWatchedItem, ShownWatchedItem } from '../collectionTypes';
import type { LibraryChannel, LibraryKind, LibraryMovie } from '../libraryTypes';
import { buildCatchupPlaybackStream } from './buildCatchupPlaybackStream';
import { channelToPlaybackStream } from './channelToPlaybackStream';
import { entryDetails } from './entryDetails';
import { entryToPlaybackStream } from './entryToPlaybackStream';
import { episodeToPlaybackStream } from './episodeToPlaybackStream';

const identity = (kind: LibraryKind | 'episode', providerItemId: string) => {
  const libraryKey = `tv:${kind}:${providerItemId}`;
  return { id: libraryKey, libraryKey, providerId: 'tv', providerName: 'TV', providerItemId };
};
const portal = (section: 'live' | 'vod' | 'series', command?: string) =>
  ({ source: 'stalker-api', section, remoteId: '1', command }) as const;

const channel: LibraryChannel = {
  ...identity('live', '1'),
  name: 'One HD',
  url: 'http://tv.example/1',
  logo: 'one.png',
  categoryId: 'news',
  isAdult: false,
};
const movie: LibraryMovie = {
  ...identity('movie', '1'),
  name: 'Salt (2010)',
  streamUrl: 'http://tv.example/new/1.mkv',
  cover: 'salt.png',
  containerExtension: 'mkv',
};
const watchedMovie: RecentlyWatchedItem = {
  ...identity('movie', '1'),
  name: 'Salt',
  type: 'vod',
  lastWatchedAt: 1,
  icon: '',
  position: 30,
  duration: 60,
};

test('a channel of a portal is played by its locator', () => {
  const playbackLocator = portal('live', 'ffrt 1');
  expect(channelToPlaybackStream({ ...channel, url: '', playbackLocator })).toMatchObject({
    url: '',
    playbackLocator,
  });
});

test('something watched goes on from the address that the library has now, and shows what its screen shows', () => {
  const kept = { ...watchedMovie, directSource: 'http://tv.example/old/1.mkv' };
  const stream = {
    ...identity('movie', '1'),
    name: 'Salt',
    type: 'vod',
    url: movie.streamUrl,
    direct_source: movie.streamUrl,
    icon: 'salt.png',
    extension: 'mkv',
    resumePosition: 30,
    resumeDuration: 60,
  };
  expect(entryToPlaybackStream(kept, movie)).toEqual(stream);
  expect(entryToPlaybackStream(kept, movie, 'record')).toEqual({ ...stream, name: 'Salt (2010)' });
  expect(entryToPlaybackStream(kept), 'it is gone from the library').toMatchObject({
    url: kept.directSource,
  });
  expect(entryToPlaybackStream(watchedMovie)).toBeNull();
});

test('the fresh command of a portal goes before the stored locator, and is no address to keep', () => {
  const entry = { ...watchedMovie, playbackLocator: portal('vod') };
  const found = { ...movie, streamUrl: '', playbackLocator: portal('vod', 'ffrt 7') };
  const stream = entryToPlaybackStream(entry, found);
  expect(stream).toMatchObject({ url: '', playbackLocator: found.playbackLocator });
  expect(stream?.direct_source).toBeUndefined();
  expect(entryToPlaybackStream(entry)).toMatchObject({ playbackLocator: entry.playbackLocator });
});

test('an episode is played as itself and leads to its series', () => {
  const episode = { id: '77', name: 'Pilot', episodeNumber: 1, streamUrl: 'http://tv.example/77' };
  const series = { id: 'tv:series:9', name: 'Nights', providerId: 'tv', cover: 'nights.png', isAdult: false };
  const stream = episodeToPlaybackStream(episode, series, 2);
  expect(stream).toEqual({
    id: '77',
    name: 'Pilot',
    type: 'series',
    url: 'http://tv.example/77',
    providerId: 'tv',
    icon: 'nights.png',
    isAdult: false,
    seriesId: 'tv:series:9',
    seriesName: 'Nights',
    episodeId: '77',
    episodeName: 'Pilot',
    seasonNumber: 2,
    episodeNumber: 1,
  });

  const { seriesId, episodeId, episodeName, seasonNumber, episodeNumber, url: directSource } = stream;
  const entry: RecentlyWatchedItem = {
    ...identity('episode', '77'),
    ...{ type: 'series', name: 'Nights', lastWatchedAt: 1, directSource, position: 30 },
    ...{ seriesId, episodeId, episodeName, seasonNumber, episodeNumber },
  };
  expect(entryToPlaybackStream(entry)).toMatchObject({
    id: '77',
    name: 'Pilot',
    libraryKey: 'tv:episode:77',
    seriesId,
    seriesName: 'Nights',
    resumePosition: 30,
  });
  const present = {
    ...episode,
    id: 'tv:episode:77',
    name: 'Pilot HD',
    streamUrl: 'http://tv.example/new/77',
  };
  expect(entryToPlaybackStream(entry, present, 'record')).toMatchObject({
    id: '77',
    name: 'Pilot',
    url: present.streamUrl,
  });
  expect(entryDetails(entry)).toMatchObject({ id: seriesId, type: 'series', title: 'Nights' });
});

test('a recording is an item of its own, and knows its channel', () => {
  const program = { id: 'p', channelId: 'one.uk', title: 'News', start: 1000, end: 6000 };
  const request = { channel, program, catchupUrl: 'http://tv.example/timeshift/1', nowMs: 9000 };
  const id = 'tv:live:1_catchup_1000';
  expect(buildCatchupPlaybackStream(request)).toEqual({
    ...channelToPlaybackStream(channel),
    id,
    libraryKey: id,
    url: 'http://tv.example/timeshift/1',
    resumePosition: 0,
    catchup: {
      channelId: 'tv:live:1',
      programId: 'p',
      programTitle: 'News',
      startMs: 1000,
      endMs: 6000,
      durationMs: 5000,
      liveUrl: channel.url,
      liveEdgeMs: 9000,
    },
  });
  const broken = buildCatchupPlaybackStream({ ...request, program: { ...program, end: 500 } });
  expect(broken.catchup?.durationMs).toBe(0);
});

test('a recording that is played again is the same one, and tells what the guide knows of it', () => {
  const start = new Date(2026, 11, 17, 20, 15).getTime();
  const id = `tv:live:1_catchup_${start}`;
  const entry: ShownWatchedItem = {
    ...identity('live', `1_catchup_${start}`),
    ...{ type: 'live', name: 'One HD', lastWatchedAt: 1, duration: 60_000 },
    directSource: 'http://tv.example/timeshift/1',
  };
  const program = { id: 'p', channelId: 'one.uk', title: 'News', start, end: start + 90_000 };
  expect(entryToPlaybackStream({ ...entry, program }, channel, 'record')).toEqual({
    ...buildCatchupPlaybackStream({ channel, program, catchupUrl: 'http://tv.example/timeshift/1' }),
    catchup: {
      channelId: 'tv:live:1',
      programId: 'p',
      programTitle: 'News',
      startMs: start,
      endMs: start + 90_000,
      durationMs: 90_000,
      liveUrl: channel.url,
      liveEdgeMs: expect.any(Number),
    },
  });
  const now = entryToPlaybackStream(
    { ...entry, program, directSource: undefined },
    channel,
    'entry',
    (_, from, to) => `http://tv.example/new/${to - from}`,
  );
  expect(now?.url, 'its address is made anew').toBe('http://tv.example/new/90000');
  const forgotten = entryToPlaybackStream(entry);
  expect(forgotten).toMatchObject({ id, libraryKey: id, name: 'One HD', url: entry.directSource });
  expect(forgotten?.catchup?.programTitle).toMatch(/^One HD · .*17/);
  expect(forgotten?.catchup?.durationMs).toBe(60_000);

  const favorite = { ...entry, directSource: undefined, addedAt: 1 };
  expect(entryToPlaybackStream(favorite, channel, 'record'), 'as favourites were stored once').toEqual(
    channelToPlaybackStream(channel),
  );
});

test.each([
  ['half seen', 30_000, 30_000, undefined],
  ['seen to its end', 59_000, 0, undefined],
  ['half seen, and is longer than what is noted', 59_000, 59_000, 120_000],
])('a recording that was %s begins at the right place', (_, position, resumePosition, inGuide) => {
  const entry: ShownWatchedItem = {
    ...identity('live', '1_catchup_1000'),
    ...{ type: 'live', name: 'One HD', lastWatchedAt: 1, position, duration: 60_000 },
    directSource: 'http://tv.example/timeshift/1',
    program: inGuide ? { id: 'p', channelId: 'one.uk', title: 'News', start: 1000, end: inGuide } : undefined,
  };
  expect(entryToPlaybackStream(entry, channel, 'record')).toMatchObject({ resumePosition });
});
