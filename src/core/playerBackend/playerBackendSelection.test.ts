import { expect, test, vi } from 'vitest';
import { deviceFacts } from '../../native/deviceFacts';
import { detectStreamKind } from './detectStreamKind';
import {
  deriveEffectivePlayerCapabilities,
  getAvailablePlayerTypesForPlatform,
  getPlayerCapabilities,
  getSwitchablePlayerTypesForStream,
  normalizePlayerTypeForPlatform,
  type PlayerPreference,
} from './playerBackendSelection';

const EMPTY = {};
const OLD_ANDROID = { androidSdkVersion: 25, androidMpvAvailable: true };

test.each<[PlayerPreference, player: string, backend: string]>([
  [{ isTV: true, preferredPlayer: 'vlplayer', runtimeEnvironment: EMPTY }, 'vlplayer', 'android-vlplayerkit'],
  [{ isTV: false, preferredPlayer: undefined, runtimeEnvironment: EMPTY }, 'native', 'android-exoplayer'],
  [{ preferredPlayer: 'vlplayer', runtimeEnvironment: OLD_ANDROID }, 'native', 'android-exoplayer'],
  [
    { preferredPlayer: 'vlplayer', runtimeEnvironment: { androidSdkVersion: 26 } },
    'vlplayer',
    'android-vlplayerkit',
  ],
  [
    { preferredPlayer: 'vlplayer', runtimeEnvironment: { androidMpvAvailable: false } },
    'native',
    'android-exoplayer',
  ],
  [{ platformOS: 'ios', isTV: false, preferredPlayer: 'native' }, 'vlplayer', 'apple-vlplayer'],
  [
    { platformOS: 'ios', isTV: false, preferredPlayer: 'native', allowInternalPlayer: true },
    'native',
    'apple-avplayer',
  ],
  [
    { platformOS: 'ios', isTV: true, preferredPlayer: 'native', allowInternalPlayer: true },
    'vlplayer',
    'apple-vlplayer',
  ],
  [{ platformOS: 'web', isTV: false, preferredPlayer: 'vlplayer' }, 'native', 'android-exoplayer'],
])('%o plays with %s', (preference, player, backend) => {
  expect(deriveEffectivePlayerCapabilities(preference)).toMatchObject({ effectivePlayer: player, backend });
});

test('the facts of this device count for its own form only', () => {
  vi.spyOn(deviceFacts, 'viewConstants').mockReturnValue({ mpvAvailable: false });
  expect(getAvailablePlayerTypesForPlatform('android', true)).toEqual(['native']);
  expect(normalizePlayerTypeForPlatform('vlplayer')).toBe('native');
  expect(getAvailablePlayerTypesForPlatform('android', false)).toEqual(['native', 'vlplayer']);
  vi.mocked(deviceFacts.viewConstants).mockImplementation(() => {
    throw new Error('no such view');
  });
  expect(getSwitchablePlayerTypesForStream('android', true, 'hls')).toEqual(['native', 'vlplayer']);
});

test('a back-end describes itself in the order in which reports print it', () => {
  const capability = getPlayerCapabilities({ isTV: false, playerType: 'vlplayer' });
  expect(JSON.stringify(capability)).toBe(
    '{"backend":"android-vlplayerkit","playerType":"vlplayer","platform":"android","streamKinds":["hls","mp4","ts","unknown"],' +
      '"supportsAudioTrackSelection":true,"supportsTextTrackSelection":true,"supportsPictureInPicture":true,' +
      '"supportsAirPlayRoutePicker":false,"supportsExternalPlayback":false,"supportsSeeking":true,"supportsPlaybackRate":true,' +
      '"supportsTimingOffsets":true,"supportsChapterSelection":true,"supportsVideoUpscaling":true,"supportsNativeLiveReconnect":true,' +
      '"systemOutput":{"directPictureInPicture":true,"directAirPlayVideo":false,"directExternalAudioRoute":false,"sampleBufferOutput":false,"avPlayerHandoff":false,"hlsPreparation":false},' +
      '"tuning":{"hardwareDecode":true,"asynchronousDecompression":false,"displayFrameRate":false}}',
  );
});

test.each([
  ['http://tv.example/1.M3U8?token=1', 'hls'],
  ['http://tv.example/a.mp4/index.m3u8', 'hls'],
  ['http://tv.example/movie/a/b/1.m4v#start', 'mp4'],
  ['http://tv.example/live/a/b/1.ts?next=.m3u8', 'ts'],
  ['http://ts.example/live/1', 'ts'],
  ['http://tv.example/movie/a/b/1.mkv', 'unknown'],
])('%s is %s', (url, kind) => {
  expect(detectStreamKind(url)).toBe(kind);
});
