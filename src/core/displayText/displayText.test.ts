import { expect, test } from 'vitest';
import { decodeUtf8Bytes } from './decodeUtf8Bytes';
import { normalizeDisplayText } from './normalizeDisplayText';
import { resolveLocalizedSeasonName } from './resolveLocalizedSeasonName';
import { stripCatalogDisplayPrefix } from './stripCatalogDisplayPrefix';

/** What a server sends when it reads its own UTF-8 as Windows-1252. */
function damaged(text: string): string {
  return new TextDecoder('windows-1252').decode(new TextEncoder().encode(text));
}

test.each([
  ['accents', damaged('Café Zürich – “Été”'), 'Café Zürich – “Été”'],
  ['characters without a Windows-1252 sign', damaged('Ríp Ás Ýr'), 'Ríp Ás Ýr'],
  ['one layer of two', damaged(damaged('é')), damaged('é')],
  ['clean accents', 'Café', 'Café'],
  ['damage beside a letter outside the code page', `\u200e${damaged('é')} Ж`, `\u200e${damaged('é')} Ж`],
  ['damage that is not UTF-8 as a whole', `${damaged('é')} Ãa`, `${damaged('é')} Ãa`],
  ['an address', `http://host/${damaged('é')}\u200f`, `http://host/${damaged('é')}\u200f`],
  ['direction marks and badge', '\u200fSport \u1d38\u1da6\u1d5b\u1d49', 'Sport Live'],
  ['a missing text', undefined, undefined],
])('repairs display texts: %s', (_name, input, output) => {
  expect(normalizeDisplayText(input)).toBe(output);
});

test('decodes strict UTF-8 only', () => {
  const invalid = [
    [0xc0, 0x80],
    [0xed, 0xa0, 0x80],
    [0xf5, 0x80, 0x80, 0x80],
    [0x41, 0xe2],
    [0xf4, 0x90, 0x80, 0x80],
  ];
  expect(invalid.map(decodeUtf8Bytes)).toEqual(invalid.map(() => null));
  expect(decodeUtf8Bytes([0xef, 0xbb, 0xbf, 0x41])).toBe('\ufeffA');
  expect(decodeUtf8Bytes([])).toBe('');
});

test.each([
  ['DE | HD | Das Erste', 'Das Erste'],
  ['|EN| News', 'News'],
  ['h.265┃ Film', 'Film'],
  ['DE|', 'DE|'],
  ['UK: News', 'UK: News'],
  ['DE || News', '| News'],
  ['ABC | News', 'ABC | News'],
])('shows %s as %s', (name, shown) => {
  expect(stripCatalogDisplayPrefix(name)).toBe(shown);
});

test.each([
  ['Staffel 3', 3, 'Saison 3'],
  ['ΣΕΖΌΝ 3', 3, 'Saison 3'],
  ['Season 3', undefined, 'Season 3'],
  ['The Final Season', 3, 'The Final Season'],
  [' ', 3, 'Saison 3'],
])('names the season %s', (name, number, shown) => {
  expect(resolveLocalizedSeasonName(name, number, 'Saison 3')).toBe(shown);
});
