/*
 * Compares the joined pieces with JSON.stringify for values at the edges where the splitting
 * changes its path, and checks the piece sizes.
 */
import { expect, test } from 'vitest';
import { jsonPieces } from './jsonPieces';

/**
 * The quote and the umlaut make escaping part of each item.
 */
const ids = (count: number) => Array.from({ length: count }, (_, index) => `"${index}" ü`);

test.each([
  ['nothing', {}],
  [
    'members left out, and odd names',
    { a: undefined, ü: [], '"': { b: null }, c: [1, 'x', true, undefined] },
  ],
  ['lists up to a piece and beyond', { none: [], some: ids(500), more: ids(501), many: ids(30_000), end: 1 }],
  ['a record without a prototype', Object.assign(Object.create(null), { ['__proto__']: ids(2) })],
  ['a text', 'x'],
  [
    'a long text, cut between two letters',
    { some: ids(2), text: `x${'😀'.repeat(100_000)}"\n\ud83d`, end: 1 },
  ],
  ['a text of one piece and a letter more', `${'x'.repeat(65_535)}😀`],
])('%s: together the pieces are the usual JSON', (_name, value) => {
  const pieces = [...jsonPieces(value)];
  expect(pieces.join('')).toBe(JSON.stringify(value));
  // The last piece may be short; the others must have 65,536 to 100,000 characters.
  expect(pieces.slice(0, -1).filter(({ length }) => length < 65_536 || length > 100_000)).toEqual([]);
});
