import { gifFrames } from './gifFrames';

/** A browser takes 64 MB of memory for these, however few bytes they come in. The largest posters have half as many. */
const MOST_DOTS = 16_000_000;

/**
 * How many times a dot counts in a picture that moves: browsers unpack it anew for each frame, and a screen full of large
 * ones answers no key any more. One of 250 × 250 dots is the largest that may move.
 */
const IN_MOTION = 256;

/** How many times it counts in any GIF: the page waits until that is unpacked, where other pictures come in later. */
const IN_GIF = 8;

const FORMATS: readonly [type: string, start: RegExp, countDots: (bytes: Uint8Array) => number][] = [
  ['image/png', /^\x89PNG\r\n\x1A\n.{4}IHDR/s, countPng],
  ['image/jpeg', /^\xFF\xD8\xFF/, countJpeg],
  ['image/gif', /^GIF8[79]a/, countGif],
  [
    'image/webp',
    /^RIFF.{4}WEBPVP8 /s,
    (bytes) => (little(bytes, 26, 2) % 0x4000) * (little(bytes, 28, 2) % 0x4000),
  ],
  ['image/webp', /^RIFF.{4}WEBPVP8L/s, countLosslessWebp],
  ['image/webp', /^RIFF.{4}WEBPVP8X/s, countExtendedWebp],
  // One that begins with "avis" moves, and has its sizes elsewhere.
  ['image/avif', /^.{4}ftypavif/s, countAvif],
  ['image/x-icon', /^\0\0\x01\0/, countIcons],
  ['image/bmp', /^BM.{12}[\x0C\x28\x34\x38\x40\x6C\x7C]\0\0\0/s, (bytes) => countBmp(bytes, 14)],
];

/**
 * The type of a bitmap by its first bytes, whatever its server calls it; null for anything else, and for one with more
 * dots than a page can bear.
 */
export function bitmapType(bytes: Uint8Array): string | null {
  const start = String.fromCharCode(...bytes.subarray(0, 32));
  const [type, , countDots] = FORMATS.find(([, pattern]) => pattern.test(start)) ?? [];
  const dots = countDots?.(bytes) ?? 0;
  return type && dots > 0 && dots <= MOST_DOTS ? type : null;
}

/** Bytes that are missing count as 0, so that a picture without its sizes has no dots. */
function big(bytes: Uint8Array, at: number, length: number): number {
  let number = 0;
  for (let index = at; index < at + length; index++) number = number * 256 + (bytes[index] ?? 0);
  return number;
}

function little(bytes: Uint8Array, at: number, length: number): number {
  let number = 0;
  for (let index = at + length - 1; index >= at; index--) number = number * 256 + (bytes[index] ?? 0);
  return number;
}

const ANIMATION_CONTROL = 0x6163544c;

function countPng(bytes: Uint8Array): number {
  const dots = big(bytes, 16, 4) * big(bytes, 20, 4);
  for (let at = 8; at < bytes.length; at += 12 + big(bytes, at, 4))
    if (big(bytes, at + 4, 4) === ANIMATION_CONTROL) return dots * IN_MOTION;
  return dots;
}

const START_OF_FRAME = new Set([
  0xc0, 0xc1, 0xc2, 0xc3, 0xc5, 0xc6, 0xc7, 0xc9, 0xca, 0xcb, 0xcd, 0xce, 0xcf,
]);

/** These have no length and no content. */
const isBareMark = (kind: number) => kind <= 0x01 || (kind >= 0xd0 && kind <= 0xd7);

function countJpeg(bytes: Uint8Array): number {
  let at = 2;
  while (at < bytes.length) {
    // Decoders pass over whatever stands between two parts.
    while (at < bytes.length && bytes[at] !== 0xff) at++;
    while (bytes[at] === 0xff) at++;
    const kind = bytes[at] ?? 0;
    at++;
    if (START_OF_FRAME.has(kind)) return big(bytes, at + 3, 2) * big(bytes, at + 5, 2);
    if (!isBareMark(kind)) at += Math.max(2, big(bytes, at, 2));
  }
  return 0;
}

/** Browsers make room for the largest frame, also where that leaves the picture. */
function countGif(bytes: Uint8Array): number {
  let [width, height, frames] = [little(bytes, 6, 2), little(bytes, 8, 2), 0];
  for (const { right, bottom } of gifFrames(bytes)) {
    width = Math.max(width, right);
    height = Math.max(height, bottom);
    frames++;
  }
  return width * height * (frames > 1 ? IN_MOTION : IN_GIF);
}

function countLosslessWebp(bytes: Uint8Array): number {
  const sizes = little(bytes, 21, 4);
  return ((sizes % 0x4000) + 1) * ((Math.floor(sizes / 0x4000) % 0x4000) + 1);
}

function countExtendedWebp(bytes: Uint8Array): number {
  const moves = (bytes[20] ?? 0) & 2;
  return (little(bytes, 24, 3) + 1) * (little(bytes, 27, 3) + 1) * (moves ? IN_MOTION : 1);
}

/** Parts that hold the sizes, and how far in their own parts begin. */
const AROUND_SIZES: Record<string, number> = { meta: 12, iprp: 8, ipco: 8 };

function countAvif(bytes: Uint8Array): number {
  let dots = 0;
  for (let at = 0; at < bytes.length; ) {
    const length = big(bytes, at, 4);
    if (length < 8) break;
    const kind = String.fromCharCode(...bytes.subarray(at + 4, at + 8));
    if (kind === 'ispe') dots = Math.max(dots, big(bytes, at + 12, 4) * big(bytes, at + 16, 4));
    at += AROUND_SIZES[kind] ?? length;
  }
  return dots;
}

/** Each is a PNG, or a BMP without the beginning of its file. */
function countIcons(bytes: Uint8Array): number {
  let dots = 0;
  for (let icon = 0; icon < little(bytes, 4, 2); icon++) {
    const at = little(bytes, 18 + 16 * icon, 4);
    const isPng = bytes[at] === 0x89;
    dots = Math.max(dots, isPng ? big(bytes, at + 16, 4) * big(bytes, at + 20, 4) : countBmp(bytes, at));
  }
  return dots;
}

function countBmp(bytes: Uint8Array, at: number): number {
  if (little(bytes, at, 4) === 12) return little(bytes, at + 4, 2) * little(bytes, at + 6, 2);
  // A negative height says that the first row is the upper one.
  return Math.abs((little(bytes, at + 4, 4) | 0) * (little(bytes, at + 8, 4) | 0));
}
