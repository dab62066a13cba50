import { expect, test } from 'vitest';
import type { LibraryChannel } from '../../library/libraryTypes';
import type { PlaybackStream } from '../../library/playback/PlaybackStream';
import type { Scoped } from '../../library/scoping/scopeProviderLibraryItem';
import { derivePlayerPlaybackEntry, getPlaybackPlaceKey } from './derivePlayerPlaybackEntry';
import { derivePlayerProgramPresentation } from './derivePlayerProgramPresentation';
import { normalizePlaybackErrorMessage } from './playbackErrors';
import { formatPlayerDuration, resolvePlayerPlaybackTitle } from './playbackTexts';
import { resolvePlayerCanSeek } from './resolvePlayerCanSeek';

const HOUR = 3_600_000;
const film: PlaybackStream = { id: 'f', name: 'Film', type: 'vod', url: 'http://tv/f.mkv', providerId: 'tv' };
const channel = { id: 'tv:live:1', name: 'News', logo: 'http://tv/1.png', isAdult: true, providerId: 'tv' };

test.each<[string, Partial<PlaybackStream>, duration: number, boolean]>([
  ['a film', {}, 0, true],
  ['live television that names a duration', { type: 'live' }, HOUR, false],
  ['a recording', { type: 'live', id: '1_catchup_9' }, 0, true],
  ['a file of unknown kind', { type: undefined, url: 'http://tv/A.MKV' }, 0, true],
  ['a channel of unknown kind', { type: undefined, id: '1', url: 'http://tv/1' }, HOUR, false],
  ['something with an end', { type: undefined, url: 'http://tv/x' }, HOUR, true],
  ['something endless', { type: undefined, url: 'http://tv/x' }, 604_800_000, false],
])('%s: can be sought or not', (_name, change, duration, canSeek) => {
  const stream = { ...film, ...change } as PlaybackStream;
  const input = { stream, channelIds: new Set(['1']), duration, returnTab: undefined };
  expect(resolvePlayerCanSeek(input)).toBe(canSeek);
});

const entryOf = (stream: Partial<PlaybackStream>, currentChannel: object | null = null) =>
  derivePlayerPlaybackEntry({
    currentStream: { ...film, ...stream } as PlaybackStream,
    currentChannel: currentChannel as Scoped<LibraryChannel> | null,
    nowMs: 7,
    returnTab: 'channels',
    routeTitle: undefined,
  });

test('a stream goes on where it was left, unless that was in the credits', () => {
  const left = { resumePosition: HOUR, resumeDuration: 2 * HOUR };
  expect(entryOf(left)).toMatchObject({ resumePosition: HOUR, baseRecentlyWatchedItem: { position: HOUR } });
  const seen = entryOf({ ...left, resumeDuration: HOUR + 100_000 });
  expect([seen.resumePosition, seen.baseRecentlyWatchedItem.position]).toEqual([undefined, 0]);
  expect(entryOf({ resumePosition: -1 }).baseRecentlyWatchedItem.position).toBeUndefined();
});

test('a film after an adult channel has nothing of that channel', () => {
  expect(entryOf({}, channel).baseRecentlyWatchedItem).toMatchObject({ type: 'vod', isAdult: false });
  expect(entryOf({}, channel).baseRecentlyWatchedItem.icon).toBeUndefined();
  const recording = entryOf({ id: `${channel.id}_catchup_9`, type: 'live', name: ' ' }, channel);
  expect(recording.baseRecentlyWatchedItem).toMatchObject({ type: 'live', isAdult: true, name: 'News' });
});

test('an episode is noted under the name of its series', () => {
  const names = { name: 'Pilot', episodeName: 'Pilot', seriesName: 'Nights' };
  const { baseRecentlyWatchedItem: entry } = entryOf({ ...names, type: 'series', seriesId: 's' });
  expect([entry.name, entry.episodeName]).toEqual(['Nights', 'Pilot']);
});

test('the one-time address of a portal is not kept', () => {
  const playbackLocator = { source: 'stalker-api', section: 'vod', remoteId: '5', command: 'x' } as const;
  const { baseRecentlyWatchedItem: entry } = entryOf({ playbackLocator });
  expect([entry.directSource, entry.playbackLocator]).toEqual([
    undefined,
    expect.not.objectContaining({ command: 'x' }),
  ]);
});

test('the place in an episode of a playlist is kept under the key of its entry', () => {
  const episode = entryOf({
    id: 'e1',
    type: 'series',
    seriesId: 's',
    episodeId: 'e1',
  }).baseRecentlyWatchedItem;
  expect(getPlaybackPlaceKey(episode, undefined)).toBe('tv:episode:e1');
  expect(getPlaybackPlaceKey({ ...episode, providerId: undefined }, undefined)).toBeUndefined();
});

test('failures are said in short sentences, without addresses', () => {
  const t = (key: string, values?: Record<string, string>) => `${key}${values?.detail ?? ''}`;
  const say = (message: string | null) => normalizePlaybackErrorMessage(message, t);
  expect([say(null), say('provider-playback-resolution-failed'), say('HTTP 403')]).toEqual([
    'player.playbackUnavailable',
    'player.playbackUnavailableprovider-playback-resolution-failed',
    'player.failure.refusedHTTP 403',
  ]);
  expect(say('Cannot open http://tv/live/anna/secret/1.ts')).not.toContain('secret');
});

test('times and titles', () => {
  const times = [undefined, -5, 59_999, 3_599_000, HOUR, 100 * HOUR].map((time) =>
    formatPlayerDuration(time),
  );
  expect(times).toEqual(['00:00', '00:00', '00:59', '59:59', '1:00:00', '100:00:00']);
  const title = { routeTitle: '', streamName: 'Player', currentProgramTitle: '', currentChannelName: 'News' };
  expect(resolvePlayerPlaybackTitle({ ...title, fallbackTitle: 'Now' })).toBe('News');
});

test('a guide that has run out still shows its last programme, and none that has yet to begin', () => {
  const program = (id: string, start: number) => ({
    id,
    channelId: '1',
    title: id,
    description: '',
    start,
    end: start + 10,
  });
  const programs = [program('a', 0), program('b', 10)];
  const at = (now: number) => {
    const { currentProgram, nextProgram, progressPercent } = derivePlayerProgramPresentation(
      programs,
      null,
      now,
    );
    return [currentProgram?.id, nextProgram?.id, progressPercent];
  };
  expect([at(5), at(99), at(-9), at(-HOUR)]).toEqual([
    ['a', 'b', 50],
    ['b', undefined, 90],
    ['a', 'b', 0],
    [undefined, 'a', 0],
  ]);
  const catchup = { channelId: '1', startMs: 0, endMs: 10, durationMs: 10 };
  expect(derivePlayerProgramPresentation(programs, catchup, 5)).toMatchObject({
    currentProgram: { id: 'catchup:1:0' },
    nextProgram: { id: 'b' },
    progressPercent: 100,
  });
});
