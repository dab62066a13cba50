import { crc32, deflateSync } from 'node:zlib';

const FRAMES = 20;

const join = (...parts: (string | Buffer)[]) =>
  Buffer.concat(parts.map((part) => (typeof part === 'string' ? Buffer.from(part, 'latin1') : part)));
const little = (number: number, length: number) => {
  const bytes = Buffer.alloc(length);
  bytes.writeUIntLE(number, 0, length);
  return bytes;
};
const big = (number: number) => little(number, 4).reverse();
const frames = (draw: (index: number) => Buffer) =>
  join(...Array.from({ length: FRAMES }, (_, index) => draw(index)));

/** Each frame changes one dot, and is as large as the picture for whoever unpacks it. */
function movingGif(side: number): Buffer {
  const sizes = join(little(side, 2), little(side, 2));
  const forEver = '!\xFF\x0BNETSCAPE2.0\x03\x01\0\0\0';
  const frame = join('!\xF9\x04\0\x03\0\0\0', ',\0\0\0\0\x01\0\x01\0\0', '\x02\x02D\x01\0');
  return join(
    'GIF89a',
    sizes,
    '\x80\0\0black!',
    forEver,
    frames(() => frame),
    ';',
  );
}

function movingPng(side: number): Buffer {
  const part = (type: string, ...content: (string | Buffer)[]) => {
    const named = join(type, ...content);
    return join(big(named.length - 4), named, big(crc32(named)));
  };
  const dots = deflateSync(Buffer.alloc((Math.ceil(side / 8) + 1) * side));
  const sizes = join(big(side), big(side));
  const frame = (index: number) =>
    join(
      part('fcTL', big(Math.max(0, 2 * index - 1)), sizes, '\0'.repeat(8), '\0\x1E\x03\xE8\0\0'),
      index === 0 ? part('IDAT', dots) : part('fdAT', big(2 * index), dots),
    );
  return join(
    '\x89PNG\r\n\x1A\n',
    part('IHDR', sizes, '\x01\0\0\0\0'),
    part('acTL', big(FRAMES), big(0)),
    frames(frame),
    part('IEND'),
  );
}

function movingWebp(side: number): Buffer {
  const part = (type: string, ...content: (string | Buffer)[]) => {
    const inside = join(...content);
    return join(type, little(inside.length, 4), inside, '\0'.repeat(inside.length % 2));
  };
  const sizes = join(little(side - 1, 3), little(side - 1, 3));
  const dots = part('VP8L', '/', little((side - 1) * 0x4001, 4), '\x88\x88\x08');
  const frame = part('ANMF', '\0'.repeat(6), sizes, '\x1E\0\0\0', dots);
  const extended = part('VP8X', '\x02\0\0\0', sizes);
  return part(
    'RIFF',
    'WEBP',
    extended,
    part('ANIM', '\0'.repeat(6)),
    frames(() => frame),
  );
}

/** Some 20 frames of so many dots each way, in a few KB. */
export const MOVING_PICTURES = {
  'image/gif': movingGif,
  'image/png': movingPng,
  'image/webp': movingWebp,
};
