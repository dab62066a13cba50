import { expect, test } from 'vitest';
import { displayCodecName, formatVideoTechnicalMetadata } from './formatVideoTechnicalMetadata';
import { normalizePlaybackRate } from './normalizePlaybackRate';
import { normalizeVideoMetadata } from './normalizeVideoMetadata';
import { toMilliseconds } from './PlaybackProgress';
import type { VideoMetadata } from './VideoMetadata';

test.each<[name: string, report: object | null, VideoMetadata]>([
  ['nothing', null, {}],
  [
    'a size of the picture, where the size itself is 0',
    { width: 0, naturalSize: { width: 1280 } },
    { width: 1280 },
  ],
  ['a size that is a text', { width: '1920', videoSize: { width: 640 } }, { width: 640 }],
  [
    'the selected of several pictures',
    { videoTracks: [{ width: 640 }, { width: 1920, frameRate: 50, bitrate: 4e6, selected: true }] },
    { width: 1920, fps: 50, bitrate: 4e6 },
  ],
  [
    'the first picture, when none is selected',
    { videoTracks: [{ width: 640 }, { width: 1920 }] },
    { width: 640 },
  ],
  ['a dynamic range in words', { dynamicRange: 'Dolby Vision' }, { hdrFormat: 'dolby-vision' }],
  ['a dynamic range with a sign', { dynamicRange: 'HDR10+' }, { hdrFormat: 'hdr10-plus' }],
  ['an unknown dynamic range', { dynamicRange: 'bright', hdrFormat: ' SL-HDR2 ' }, { hdrFormat: 'SL-HDR2' }],
  [
    'codecs that are none',
    { audioCodecs: [' ', 7], textCodecs: ['srt ', null], container: ' ' },
    { textCodecs: ['srt'] },
  ],
  ['values that no media have', { fps: Number.NaN, bitrate: -1, videoLevel: Number.POSITIVE_INFINITY }, {}],
])('%s', (_name, report, metadata) => {
  expect(normalizeVideoMetadata(report)).toStrictEqual(metadata);
});

test('the technical information names what people know', () => {
  const metadata = normalizeVideoMetadata({
    width: 1920,
    height: 1080,
    fps: 29.97,
    hdrFormat: 'sdr',
    videoCodec: 'h264',
    audioCodecs: ['aac', 'mp4a'],
    audioCodec: 'aac',
    audioChannelCount: 6,
    container: 'mpeg-ts',
    bitrate: 4_500_000,
  });
  const shown = ['1920x1080', '30 FPS', 'SDR', 'H.264', 'AAC/mp4a', '5.1', 'MPEG-TS', '4500 kbps'];
  expect(formatVideoTechnicalMetadata(metadata)).toEqual(shown);
  expect(formatVideoTechnicalMetadata({ audioChannelCount: 1, container: 'unknown', fps: 0.4 })).toEqual([
    '0 FPS',
    '1 ch',
  ]);
  expect(formatVideoTechnicalMetadata(undefined)).toEqual([]);
});

test.each([
  ['E-AC-3', 'E-AC-3'],
  ['Enhanced AC-3', 'E-AC-3'],
  ['Dolby Digital (AC-3)', 'AC-3'],
  ['h.265 main 10', 'HEVC'],
  ['avc1', 'avc1'],
  ['aac_latm', 'aac_latm'],
  ['constructor', 'constructor'],
  ['unknown', undefined],
  [undefined, undefined],
])('the codec %s is shown as %s', (codec, name) => {
  expect(displayCodecName(codec)).toBe(name);
});

test('rates and times that no player can use become ordinary ones', () => {
  expect([8, 0.1, 1.5, Number.NaN, '2'].map(normalizePlaybackRate)).toEqual([4, 0.25, 1.5, 1, 1]);
  expect(toMilliseconds(1.5, 'seconds')).toBe(1500);
  expect(toMilliseconds(Number.POSITIVE_INFINITY, 'seconds')).toBe(0);
});
