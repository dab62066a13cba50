/*
 * Covers three pure functions: reading a stream profile from an address, merging it with what the
 * player reports, and judging subtitles for the small picture. Tables of cases serve the first and
 * the last; the merge is compared as a whole object.
 */
import { expect, test } from 'vitest';
import {
  getPictureInPictureSubtitleCapability,
  type PictureInPictureSubtitleQuery,
} from './pictureInPictureSubtitles';
import { detectStreamProfile, mergeStreamProfiles, type StreamProfile } from './streamProfile';

// Each row holds an address, its kind and its container. In the first row the query is ignored,
// and the folder named ts decides the container although the file ends in .mp4, because the
// MPEG-TS pattern is tried earlier.
test.each([
  ['http://tv.example/ts/film.mp4?a=.m3u8', 'mp4', 'mpeg-ts'],
  ['http://tv.example/film.MKV#t=1', 'unknown', 'matroska'],
  ['http://tv.example/film.webm', 'unknown', 'webm'],
  ['http://tv.example/film.mpd', 'unknown', 'dash'],
  ['http://tv.example/film.ISM/Manifest', 'unknown', 'smooth-streaming'],
  ['http://tv.example/a.ts/index.m3u8', 'hls', 'hls'],
  ['', 'unknown', 'unknown'],
])('%s is %s in %s', (url, streamKind, container) => {
  expect(detectStreamProfile(url)).toEqual({ streamKind, container, sourceHint: 'url', drm: 'unknown' });
});

test('what the player knows wins over what the address says', () => {
  const address = {
    ...detectStreamProfile('http://tv.example/1.m3u8'),
    width: 1280,
    audioCodecs: ['aac', 'ac3'],
  };
  // Mixes usable and unusable values: the width of 0 gives way to 1280, and the infinite height
  // has no replacement.
  const player: StreamProfile = {
    streamKind: 'hls',
    container: 'unknown',
    sourceHint: 'native-metadata',
    drm: 'unknown',
    audioCodecs: ['aac', 'unknown'],
    textCodecs: ['unknown'],
    width: 0,
    height: Number.POSITIVE_INFINITY,
    hdrFormat: '',
  };
  // toEqual ignores keys that are undefined, so height need not be listed. "unknown" disappears
  // beside known codecs but stays where it is the only entry.
  expect(mergeStreamProfiles(player, address)).toEqual({
    streamKind: 'hls',
    container: 'hls',
    sourceHint: 'native-metadata',
    drm: 'unknown',
    audioCodecs: ['aac', 'ac3'],
    textCodecs: ['unknown'],
    width: 1280,
    hdrFormat: '',
  });
  // With nothing to merge, the very same object comes back, not a copy.
  expect(mergeStreamProfiles(player)).toBe(player);
});

/**
 * The base that each row below overrides; as it stands, it describes a track still waiting for the
 * device.
 */
const SMALL_PICTURE: PictureInPictureSubtitleQuery = {
  selected: true,
  platform: 'android',
  backend: 'android-exoplayer',
  output: 'android-pip',
};
const PREPARED: Partial<PictureInPictureSubtitleQuery> = {
  platform: 'ios',
  backend: 'apple-vlplayer',
  output: 'prepared-hls',
};

// The expected text joins status, renderer and reason. The row that changes nothing but the output
// fails because the Android backend offers only 'android-pip'.
test.each<[Partial<PictureInPictureSubtitleQuery>, string]>([
  [{ selected: false }, 'off none off'],
  [{}, 'pending native native-confirmation-required'],
  [{ nativeTrackApplied: true }, 'supported native native-selection-applied'],
  [{ output: 'prepared-hls' }, 'unsupported none unsupported-output'],
  [{ ...PREPARED, codec: 'hdmv_pgs_subtitle' }, 'unsupported webvtt unsupported-codec'],
  [
    { ...PREPARED, codec: ' SRT ', nativeCapability: 'webvtt' },
    'pending webvtt native-confirmation-required',
  ],
  [{ ...PREPARED, nativeCapability: 'none' }, 'unsupported webvtt native-selection-failed'],
  [{ ...PREPARED, nativeTrackApplied: false }, 'unsupported webvtt native-selection-failed'],
])('subtitles in the small picture: %o', (query, answer) => {
  const { status, renderer, reason } = getPictureInPictureSubtitleCapability({ ...SMALL_PICTURE, ...query });
  expect(`${status} ${renderer} ${reason}`).toBe(answer);
});
