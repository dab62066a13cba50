/*
 * Feeds JSON texts to the batch parser and checks what comes out: whole records in order, the
 * right error for broken input, batch sizes with their counts, and a stop halfway. A small helper
 * cuts the encoded text into pieces of a given size and gathers the records with the index that
 * the mapping got.
 */
import { expect, test } from 'vitest';
import { createXtreamJsonArrayBatchParser } from './xtreamJsonArrayParser';

/**
 * Braces, quotes and a final backslash inside texts must not count as structure, and the letters
 * of the third name take several bytes in UTF-8.
 */
const RECORDS = [
  { id: 1, name: 'Braces } { in "quotes"' },
  { id: 2, name: 'ends in a backslash \\', nested: { list: [{ a: 1 }, []] } },
  { id: 3, name: 'Ορίζοντας 🎬' },
];

async function parse(text: string, pieceBytes = 1_000_000): Promise<unknown[]> {
  const records: unknown[] = [];
  const parser = createXtreamJsonArrayBatchParser({
    mapItem: (value, index) => ({ index, value }),
    onBatch: async (batch) => records.push(...batch),
  });
  const bytes = new TextEncoder().encode(text);
  for (let start = 0; start < bytes.length; start += pieceBytes) {
    await parser.pushBytes(bytes.subarray(start, start + pieceBytes));
  }
  await parser.finish();
  return records;
}

test('objects come out whole wherever the pieces are cut, also inside a character or an escape', async () => {
  const expected = RECORDS.map((value, index) => ({ index, value }));
  // Pieces of one byte split the two-byte Greek letters and the four-byte emoji, so the decoder
  // has to carry half a character over to the next piece.
  for (const pieceBytes of [1, 2, 3, 7, 50]) {
    expect(await parse(JSON.stringify(RECORDS, null, 1), pieceBytes)).toEqual(expected);
  }
});

// A list as outcome holds the expected values, a text the expected error message. The bad object
// is 13 characters long with its line break and two spaces, which the excerpt shows as one space.
test.each([
  ['an empty list', '[]', []],
  ['a value that is no object between two objects', '[{"a":1}, 5, null, {"a":2}]', [{ a: 1 }, { a: 2 }]],
  ['a list cut off inside an object', '[{"a":1},{"a"', 'Incomplete JSON object in array payload'],
  ['a list cut off inside a text', '[{"a":"}', 'Incomplete JSON object in array payload'],
  ['a list cut off between two objects', '[{"a":1},', 'Incomplete JSON object in array payload'],
  ['an object without a list', '{"a":1}', [{ a: 1 }]],
  ['an error page', '<html>Bad gateway</html>', 'Invalid JSON array boundary content'],
  ['a list of numbers', '[1,2]', 'Invalid JSON array boundary content'],
  [
    'one bad object among good ones',
    '[{"a":1},{"a":2},{"a":\n  oops}]',
    'Invalid JSON object in Xtream array payload at index 2 (13 chars): {"a": oops}',
  ],
])('%s', async (_, text, outcome) => {
  const result = parse(text).then(
    (records) => records.map((record) => (record as { value: unknown }).value),
    (error: Error) => error.message,
  );
  expect(await result).toEqual(outcome);
});

test('records are handed on in full batches, in order, and skipped ones count only as parsed', async () => {
  const batches: number[][] = [];
  const parser = createXtreamJsonArrayBatchParser<number>({
    batchSize: 5000,
    // Skips ids 2, 5, 8 and so on: 8000 of the 12,000 remain, one batch of 5000 and a rest of 3000
    // that finish hands on.
    mapItem: (value, index) => (index % 3 === 2 ? null : (value as { id: number }).id),
    onBatch: async (batch) => batches.push(batch),
  });
  await parser.pushText(JSON.stringify(Array.from({ length: 12_000 }, (_, id) => ({ id }))));
  const summary = await parser.finish();
  expect(batches.map((batch) => batch.length)).toEqual([5000, 3000]);
  // Two of three ids are kept, so the first 5000 records use up ids 0 to 7499.
  expect(batches[1]?.[0]).toBe(7500);
  expect(summary).toMatchObject({ itemsParsed: 12_000, itemsEmitted: 8000 });
});

test('an import that is no longer wanted stops between two records and keeps what was handed on', async () => {
  const written: unknown[] = [];
  const parser = createXtreamJsonArrayBatchParser({
    batchSize: 2,
    // Turns false once the first batch of two is written, so the check before the third value
    // throws.
    shouldContinue: () => written.length < 2,
    mapItem: (value) => value,
    onBatch: async (batch) => written.push(...batch),
  });
  await expect(parser.pushText('[{"a":1},{"a":2},{"a":3}]')).rejects.toThrow('Xtream JSON import cancelled');
  expect(written).toEqual([{ a: 1 }, { a: 2 }]);
});
