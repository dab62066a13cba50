import { spawnSync } from 'node:child_process';
import { expect, test } from 'vitest';
import { findConverter } from '../../host/media/convert/findConverter.mjs';
import { MOVING_AVIF, WIDEST_WEBP } from '../../tests/provider/hostilePictures';
import { MOVING_PICTURES } from '../../tests/provider/movingPictures';
import { bitmapType } from './bitmapType';

/** A grey picture as a real encoder writes it. */
function encode(size: string, ...format: string[]): Buffer {
  const input = ['-v', 'error', '-f', 'lavfi', '-i', `color=gray:s=${size}`, '-frames:v', '1'];
  const { stdout, stderr } = spawnSync(findConverter()?.ffmpeg ?? '', [...input, ...format, '-'], {
    maxBuffer: 64_000_000,
  });
  if (stdout.length === 0) throw new Error(String(stderr));
  return stdout;
}

test.for<[type: string, width: number, ...format: string[]]>([
  ['image/png', 4000, '-f', 'apng'],
  ['image/jpeg', 4000, '-f', 'mjpeg'],
  ['image/gif', 500, '-f', 'gif'],
  ['image/bmp', 4000, '-f', 'image2pipe', '-c:v', 'bmp', '-pix_fmt', 'monob'],
  ['image/webp', 4000, '-f', 'webp'],
  ['image/webp', 4000, '-f', 'webp', '-lossless', '1'],
  ['image/webp', 4000, '-f', 'webp', '-pix_fmt', 'yuva420p', '-vf', 'colorchannelmixer=aa=.5'],
])('%s with as many dots as a page can bear, and with more: %j', ([type, width, ...format]) => {
  expect(bitmapType(encode(`${width}x4000`, ...format))).toBe(type);
  expect(bitmapType(encode(`${width}x4002`, ...format))).toBeNull();
});

test.each(Object.entries(MOVING_PICTURES))('%s that moves, as long as it is small', (type, draw) => {
  expect(bitmapType(draw(250))).toBe(type);
  expect(bitmapType(draw(251))).toBeNull();
});

const bytes = (text: string) => Buffer.from(text, 'latin1');
const AVIF = bytes(
  atob(
    'AAAAIGZ0eXBhdmlmAAAAAGF2aWZtaWYxbWlhZk1BMUIAAAD5bWV0YQAAAAAAAAAvaGRscgAAAAAAAAAAcGljdAAAAAAAAAAAAAAAAFBpY3R1cmVIYW5kbGVyAAAAAA5waXRtAAAAAAABAAAAHmlsb2MAAAAARAAAAQABAAAAAQAAASEAAAAcAAAAKGlpbmYAAAAAAAEAAAAaaW5mZQIAAAAAAQAAYXYwMUNvbG9yAAAAAGppcHJwAAAAS2lwY28AAAAUaXNwZQAAAAAAAABAAAAAQAAAABBwaXhpAAAAAAMICAgAAAAMYXYxQ4EADAAAAAATY29scm5jbHgAAgACAAIAAAAAF2lwbWEAAAAAAAAAAQABBAECgwQ=',
  ),
);
/** The sizes of a picture in four bytes each, as PNG and AVIF write them. */
const [SIZES, TOO_LARGE] = ['\0\0\0\x40\0\0\0\x40', '\0\0\x0F\xA0\0\0\x0F\xA2'];
const enlarge = (picture: Buffer) => bytes(picture.toString('latin1').replace(SIZES, TOO_LARGE));
const PNG = encode('64x64', '-f', 'apng');
const BMP = encode('64x64', '-f', 'image2pipe', '-c:v', 'bmp');
const icon = (picture: Buffer) =>
  Buffer.concat([bytes(`\0\0\x01\0\x01\0\x40\x40${'\0'.repeat(10)}\x16\0\0\0`), picture]);
const gif = (...heights: string[]) =>
  bytes(
    `GIF89a\x01\0\x01\0\x80\0\0black!${heights.map((height) => `!\xF9\x04\0\0\0\0\0,\0\0\0\0\xFA\0${height}\0\x02\x02D\x01\0`).join('')};`,
  );
const JPEG = encode('4000x4002', '-f', 'mjpeg');

test.each<[what: string, picture: Buffer, type: string | null]>([
  ['an AVIF', AVIF, 'image/avif'],
  ['an AVIF that is too large', enlarge(AVIF), null],
  ['an AVIF that moves', MOVING_AVIF, null],
  ['an icon', icon(PNG), 'image/x-icon'],
  ['an icon that is too large', icon(enlarge(PNG)), null],
  ['an icon in the older form', icon(BMP.subarray(14)), 'image/x-icon'],
  ['a GIF with small frames', gif('\x40\0', '\x01\0'), 'image/gif'],
  ['a GIF with a later frame that is too large', gif('\x40\0', '\xA2\x0F'), null],
  [
    'a JPEG that hides its sizes',
    Buffer.concat([JPEG.subarray(0, 2), bytes('..\xFF\0.\xFF'), JPEG.subarray(2)]),
    null,
  ],
  [
    'a JPEG whose sizes seem to stand in a comment, behind a mark without a length',
    Buffer.concat([
      JPEG.subarray(0, 2),
      bytes('\xFF\xD0\0\x0B\xFF\xFE\0\x10.....\xFF\xC0\0\x0B\x08\0\x01\0\x01'),
      JPEG.subarray(2),
    ]),
    null,
  ],
  ['a WebP of 28 bytes', WIDEST_WEBP, null],
  ['a PNG that ends before its sizes', PNG.subarray(0, 18), null],
  ['a drawing', bytes('<svg xmlns="http://www.w3.org/2000/svg"/>'), null],
  ['nothing', bytes(''), null],
])('%s', (_what, picture, type) => {
  expect(bitmapType(picture)).toBe(type);
});
