import { beforeEach, expect, test, vi } from 'vitest';
import { AsyncStorage } from '../../../core/storage/asyncStorage';
import { PLAYBACK_OBSERVATIONS_STORAGE_KEY } from '../../../core/storage/storageKeys';
import { keyValueStore } from '../../../native/keyValueStore';
import { buildPlaybackCapabilityReport } from './buildPlaybackCapabilityReport';
import {
  clearPlaybackObservations,
  getPlaybackObservations,
  recordPlaybackObservation,
} from './playbackObservationStore';
import {
  buildMessageHash,
  buildPlaybackSourceHash,
  type PlaybackObservation,
  sanitizePlaybackErrorMessage,
} from './playbackObservations';

const SEEN: PlaybackObservation = {
  version: 1,
  sourceHash: 'a',
  runtimePlatform: 'android-tv',
  isTV: true,
  backend: 'android-vlplayerkit',
  effectivePlayer: 'vlplayer',
  outcome: 'first-frame',
  count: 1,
  firstSeenAt: 10,
  lastSeenAt: 10,
};
const EXO = { backend: 'android-exoplayer', effectivePlayer: 'native' } as const;

beforeEach(clearPlaybackObservations);

test('what is seen again is counted on, and of a hundred and one the oldest goes', async () => {
  await recordPlaybackObservation({ ...SEEN, reason: 'old' });
  await recordPlaybackObservation({ ...SEEN, errorKind: 'http-authorization', lastSeenAt: 30 });
  await recordPlaybackObservation({
    ...SEEN,
    errorKind: '',
    reason: 'new',
    count: 2,
    firstSeenAt: 5,
    lastSeenAt: 7,
  });
  expect(await getPlaybackObservations()).toEqual([
    { ...SEEN, errorKind: 'http-authorization', lastSeenAt: 30 },
    { ...SEEN, errorKind: '', reason: 'new', count: 3, firstSeenAt: 5 },
  ]);
  for (let time = 100; time < 199; time += 1)
    await recordPlaybackObservation({ ...SEEN, sourceHash: `${time}`, lastSeenAt: time });
  const hashes = (await getPlaybackObservations()).map(({ sourceHash }) => sourceHash);
  expect([hashes.length, hashes[0], hashes.at(-1)]).toEqual([100, '198', 'a']);
});

test('what is stored and no observation is passed over, and a list that cannot be read stays', async () => {
  const store = (value: unknown) =>
    AsyncStorage.setItem(PLAYBACK_OBSERVATIONS_STORAGE_KEY, JSON.stringify(value));
  await store([{ ...SEEN, version: 2 }, SEEN, { ...SEEN, count: '1' }, null]);
  expect(await getPlaybackObservations()).toEqual([SEEN]);
  const warn = vi.spyOn(console, 'warn').mockReturnValue();
  const read = vi.spyOn(keyValueStore, 'getMany').mockRejectedValue(new Error('locked'));
  await recordPlaybackObservation({ ...SEEN, sourceHash: 'b' });
  expect(await getPlaybackObservations()).toEqual([]);
  read.mockRestore();
  warn.mockRestore();
  expect(await getPlaybackObservations()).toEqual([SEEN]);
  await store({ 0: SEEN });
  expect(await getPlaybackObservations()).toEqual([]);
});

test('of a source its hash is kept, of an error its kind', () => {
  // The known value of FNV-1a for "a", and a message without its blanks.
  expect(buildMessageHash(' a ')).toBe('e40c292c');
  expect([buildMessageHash(' '), buildPlaybackSourceHash()]).toEqual([undefined, buildMessageHash('|')]);
  const kinds = {
    '': undefined,
    'VLPlayer: no audio or video for 10 s': 'vlplayer-no-data',
    'Response: HTTP 403': 'http-authorization',
    'MediaCodecAudioRenderer error, format_supported=NO_UNSUPPORTED_TYPE': 'android-native-audio-unsupported',
    'MediaCodecAudioRenderer error': 'playback-error',
    'HLSUnsupported: http://tv.example/anna/blue/1': 'hls-unsupported',
    'not HLSUnsupported:': 'playback-error',
  };
  for (const [message, kind] of Object.entries(kinds))
    expect(sanitizePlaybackErrorMessage(message)).toBe(kind);
});

test.each<[string, Partial<PlaybackObservation>[], string, string]>([
  ['the kit plays', [{ count: 3 }, { outcome: 'reconnect' }], 'known-good', 'prefer-vlplayer'],
  [
    'the kit fails where another plays',
    [{ outcome: 'failed' }, EXO],
    'problematic',
    'prefer-native-fallback',
  ],
  ['all fail', [{ outcome: 'failed' }, { ...EXO, outcome: 'failed' }], 'problematic', 'investigate-vlplayer'],
  ['the kit plays now and then', [{}, { outcome: 'fallback' }, EXO], 'mixed', 'investigate-vlplayer'],
  ['the kit only connected again', [{ outcome: 'reconnect' }], 'unknown', 'insufficient-data'],
])('recommendation: %s', (_case, seen, status, recommendation) => {
  const { entries } = buildPlaybackCapabilityReport(seen.map((each) => ({ ...SEEN, ...each })));
  const kit = entries[0]?.backends.find(({ backend }) => backend === SEEN.backend);
  expect([entries.length, kit?.status, entries[0]?.recommendation]).toEqual([1, status, recommendation]);
});

test('the report has an entry for each source and kind of device, with what was seen last', () => {
  const failed = { ...SEEN, outcome: 'failed' } as const;
  const report = buildPlaybackCapabilityReport(
    [
      { ...failed, streamIdHash: 's', streamProfile: 'old', count: Number.NaN, reason: ' stalled ' },
      { ...failed, streamProfile: 'new', count: 4, reason: 'http://tv.example/live/anna/blue/1.ts' },
      { ...failed, streamProfile: 'older', lastSeenAt: 1, errorKind: 'hls-unsupported', reason: 'stalled' },
      { ...SEEN, runtimePlatform: 'android', isTV: false },
    ],
    99,
  );
  const NONE = {
    firstFrameCount: 0,
    playbackErrorCount: 0,
    fallbackCount: 0,
    failedCount: 0,
    reconnectCount: 0,
    backend: SEEN.backend,
  };
  expect(report).toEqual({
    version: 1,
    generatedAt: 99,
    observationCount: 4,
    entries: [
      {
        sourceHash: 'a',
        streamIdHash: 's',
        runtimePlatform: 'android-tv',
        isTV: true,
        streamProfile: 'new',
        backends: [
          {
            ...NONE,
            failedCount: 6,
            status: 'problematic',
            reasons: ['hls-unsupported', 'redacted', 'stalled'],
          },
        ],
        recommendation: 'investigate-vlplayer',
      },
      {
        sourceHash: 'a',
        runtimePlatform: 'android',
        isTV: false,
        backends: [{ ...NONE, firstFrameCount: 1, status: 'known-good', reasons: [] }],
        recommendation: 'prefer-vlplayer',
      },
    ],
  });
});
