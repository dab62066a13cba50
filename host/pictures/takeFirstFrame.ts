import { gifFrames } from '../../src/native/gifFrames';

/** Rewrites the container alone: nothing is unpacked, whatever a picture claims to hold. */
const FORMATS: readonly [start: RegExp, takeFirst: (bytes: Buffer) => Buffer | null][] = [
  [/^GIF/, takeGif],
  [/^\x89PNG/, takePng],
  [/^RIFF.{4}WEBPVP8X/s, takeWebp],
  [/^.{4}ftypavis/s, takeAvif],
];

/** The first frame of a picture that may move, as a still one; null for any other. */
export function takeFirstFrame(bytes: Buffer): Buffer | null {
  const start = bytes.toString('latin1', 0, 16);
  return FORMATS.find(([pattern]) => pattern.test(start))?.[1](bytes) ?? null;
}

function takeGif(bytes: Buffer): Buffer | null {
  for (const { end } of gifFrames(bytes)) return Buffer.concat([bytes.subarray(0, end), Buffer.from(';')]);
  return null;
}

const OF_ANIMATION = new Set(['acTL', 'fcTL', 'fdAT']);

/** What is left is the picture for whoever knows no frames. */
function takePng(bytes: Buffer): Buffer {
  const still = Buffer.alloc(bytes.length);
  let length = bytes.copy(still, 0, 0, 8);
  for (let at = 8, end = 0; at + 8 <= bytes.length; at = end) {
    end = at + 12 + bytes.readUInt32BE(at);
    if (!OF_ANIMATION.has(bytes.toString('latin1', at + 4, at + 8)))
      length += bytes.copy(still, length, at, end);
  }
  return still.subarray(0, length);
}

/** A frame has sizes of its own, and holds what a still picture does. */
function takeWebp(bytes: Buffer): Buffer | null {
  for (let at = 12; at + 24 <= bytes.length; ) {
    const length = bytes.readUInt32LE(at + 4);
    if (bytes.toString('latin1', at, at + 4) === 'ANMF') {
      const frame = bytes.subarray(at + 8, at + 8 + length);
      const still = Buffer.concat([
        Buffer.from('RIFF\0\0\0\0WEBPVP8X\x0A\0\0\0\x10\0\0\0', 'latin1'),
        frame.subarray(6, 12),
        frame.subarray(16),
      ]);
      still.writeUInt32LE(still.length - 8, 4);
      return still;
    }
    at += 8 + length + (length % 2);
  }
  return null;
}

/** Its other brand has the browser take the still picture that lies beside the film. */
function takeAvif(bytes: Buffer): Buffer {
  const still = Buffer.from(bytes);
  still.write('avif', 8);
  return still;
}
