/**
 * A row of black and white blocks along the top of every picture. It tells a test which stream it sees and the
 * second of it, so that a seek or a change of channel is known exactly.
 *
 * Its bits: 1, 0, the second (10), the mark of the title (14), and the rest of both by 61 (6).
 */
export const STRIP_BLOCKS = 32;
/** Of the picture's height. */
export const STRIP_SHARE = 1 / 36;

const SECOND_BITS = 10;
const MARK_BITS = 14;
const CHECK_BITS = 6;
const CHECK = 61;
const WHITE = 210;
const BLACK = 30;

export interface StripReading {
  second: number;
  mark: number;
}

/** The number by which the strip names a title. */
export function markOf(title: string): number {
  let hash = 0;
  for (const character of title) hash = (Math.imul(hash, 31) + character.codePointAt(0)!) >>> 0;
  return hash % 2 ** MARK_BITS;
}

/** The brightness of each block. */
export function drawStrip({ second, mark }: StripReading): number[] {
  const value = second * 2 ** MARK_BITS + mark;
  const bits = [
    '10',
    value.toString(2).padStart(SECOND_BITS + MARK_BITS, '0'),
    (value % CHECK).toString(2).padStart(CHECK_BITS, '0'),
  ];
  return Array.from(bits.join(''), (bit) => (bit === '1' ? WHITE : BLACK));
}

/** Null for anything but a strip. */
export function readStrip(brightness: readonly number[]): StripReading | null {
  const bits = brightness.map((value) => (value > (WHITE + BLACK) / 2 ? '1' : '0')).join('');
  if (bits.length !== STRIP_BLOCKS || !bits.startsWith('10')) return null;
  const value = Number.parseInt(bits.slice(2, -CHECK_BITS), 2);
  if (value % CHECK !== Number.parseInt(bits.slice(-CHECK_BITS), 2)) return null;
  return { second: Math.floor(value / 2 ** MARK_BITS), mark: value % 2 ** MARK_BITS };
}
