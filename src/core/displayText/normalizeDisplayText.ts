import { decodeUtf8Bytes } from './decodeUtf8Bytes';

/** The characters that Windows-1252 has at 0x80 to 0x9F; its five unassigned bytes are left out. */
const WINDOWS_1252_EXTRAS: ReadonlyMap<string, number> = new Map(
  Array.from('€ ‚ƒ„…†‡ˆ‰Š‹Œ Ž  ‘’“”•–—˜™š›œ žŸ', (character, index): [string, number] => [
    character,
    0x80 + index,
  ]).filter(([character]) => character !== ' '),
);

const PLAIN_TEXT = /^[\0-\x7f]*$/;
const ADDRESS_START = /^[a-z][a-z0-9+.-]*:\/\//i;
/** A UTF-8 lead byte and a continuation byte, as they look when they were read as Windows-1252. */
const MARKER_PAIR = new RegExp(
  `[\\u00c2-\\u00f4][\\u0080-\\u00bf${[...WINDOWS_1252_EXTRAS.keys()].join('')}]`,
  'g',
);
const DIRECTION_MARKS = /[\u200e\u200f\u202a-\u202e\u2066-\u2069]/g;
const VISIBLE = /[^\s\p{Cf}]/u;
const SUPERSCRIPT_LIVE = /\u1d38\u1da6\u1d5b\u1d49/g;

function countMarkerPairs(text: string): number {
  return text.match(MARKER_PAIR)?.length ?? 0;
}

function withoutDecoration(text: string): string {
  return text.replace(DIRECTION_MARKS, '').replace(SUPERSCRIPT_LIVE, 'Live');
}

function windows1252Bytes(text: string): number[] | null {
  const bytes: number[] = [];
  for (const character of text) {
    const code = character.codePointAt(0)!;
    const byte = code <= 0xff ? code : WINDOWS_1252_EXTRAS.get(character);
    if (byte === undefined) return null;
    bytes.push(byte);
  }
  return bytes;
}

/** Repairs one layer of "UTF-8 read as Windows-1252" and removes direction marks and letter badges. */
export function normalizeMojibakeText(text: string): string {
  if (PLAIN_TEXT.test(text)) return text;
  if (ADDRESS_START.test(text)) return text;
  const damage = countMarkerPairs(text);
  if (damage === 0) return withoutDecoration(text);

  const bytes = windows1252Bytes(text);
  const decoded = bytes && decodeUtf8Bytes(bytes);
  if (decoded === null || decoded.includes('\ufffd')) return text;
  return withoutDecoration(countMarkerPairs(decoded) < damage ? decoded : text);
}

/** Whether anything is left to see of a text that was repaired. */
export const isVisibleText = (text: unknown): boolean => typeof text === 'string' && VISIBLE.test(text);

/** For texts as they come from providers: anything but a text passes unchanged. */
export function normalizeDisplayText<T>(value: T): T {
  return typeof value === 'string' ? (normalizeMojibakeText(value) as T & string) : value;
}
