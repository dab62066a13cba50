import { expect, test } from 'vitest';
import { type Description, readDescription } from './readDescription';

const stream = (codec_type: string, codec_name: string, more: object = {}) => ({
  codec_type,
  codec_name,
  ...more,
});
const describe = (...streams: ReturnType<typeof stream>[]): Description => ({
  streams: streams.map((each, index) => ({ ...each, index })),
});

test('of several qualities the best is converted, with its own sounds', () => {
  const playlist = {
    ...describe(
      stream('video', 'hevc', { width: 640, height: 360 }),
      stream('audio', 'ac3'),
      stream('video', 'hevc', { width: 1280, height: 720, field_order: 'tt', avg_frame_rate: '30000/1001' }),
      stream('audio', 'ac3', { tags: { language: 'und', title: 'Main' }, disposition: { default: 1 } }),
    ),
    programs: [{ streams: [{ index: 0 }, { index: 1 }] }, { streams: [{ index: 2 }, { index: 3 }] }],
    format: { format_name: 'hls', duration: '60.5' },
  };
  expect(readDescription(playlist, false)).toMatchObject({
    duration: 60.5,
    picture: { number: 1, height: 720, isInterlaced: true, frameRate: expect.closeTo(29.97) },
    sounds: [{ number: 1, language: undefined, title: 'Main', isDefault: true }],
  });
});

test('a cover is no picture, and teletext no text', () => {
  const song = describe(
    stream('video', 'mjpeg', { width: 600, height: 600, disposition: { attached_pic: 1 } }),
    stream('audio', 'flac'),
    stream('subtitle', 'dvb_teletext'),
    stream('subtitle', 'subrip'),
  );
  expect(readDescription(song, false)).toMatchObject({ picture: null, subtitles: [{ number: 1 }] });
  expect(
    readDescription(describe(stream('video', 'mjpeg', { disposition: { attached_pic: 1 } })), false),
  ).toBeNull();
});
