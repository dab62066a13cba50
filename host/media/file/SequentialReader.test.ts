/*
 * Lets SequentialReader read from answers made up in memory. The first test reads a whole file in
 * order and then jumps about in it, checking both the bytes and the memory they take; the second
 * gives an answer without any bytes.
 */
import { randomFillSync } from 'node:crypto';
import { Readable } from 'node:stream';
import { expect, test } from 'vitest';
import { ProviderAnswer } from '../ProviderAnswer';
import { SequentialReader } from './SequentialReader';

const factsOf = (offset: number, size: number) => ({
  status: 206,
  url: new URL('http://tv.test'),
  offset,
  length: null,
  size,
  takesRanges: true,
});

test('a file that is read in small parts takes no more memory than its own', async () => {
  const file = randomFillSync(Buffer.alloc(4 * 1024 * 1024));
  const reader = new SequentialReader(async (range) => {
    const from = Number(/\d+/.exec(range));
    // One large piece, as of a file that was kept, and then what the network brings.
    const pieces = [
      file.subarray(from, 3_000_000),
      file.subarray(3_000_000, 3_500_000),
      file.subarray(3_500_000),
    ];
    return new ProviderAnswer(Readable.from(pieces), factsOf(from, file.length), new AbortController());
  });
  const before = process.memoryUsage().arrayBuffers;
  const parts: Buffer[] = [];
  // These are 256 reads, nearly all of them views into a piece. Only one that spans two pieces, as
  // at byte 3,000,000, is copied, which keeps the growth below the size of the file.
  for (let from = 0; from < file.length; from += 16_384) parts.push(await reader.read(from, from + 16_384));
  expect(process.memoryUsage().arrayBuffers - before).toBeLessThan(file.length);
  expect(Buffer.concat(parts).equals(file)).toBe(true);
  expect((await reader.read(70, 90)).equals(file.subarray(70, 90))).toBe(true);
  // The reader stands at 90 with 2,999,910 bytes left of its piece. With the 512 KB it may skip,
  // 3,400,000 is still near enough to read on without a new connection.
  expect((await reader.read(3_400_000, 3_600_000)).equals(file.subarray(3_400_000, 3_600_000))).toBe(true);
});

test('a server that answers with nothing is not asked again and again', async () => {
  const asked: string[] = [];
  const reader = new SequentialReader(async (range) => {
    asked.push(range);
    // Without this a reader that kept asking would hang the test; so it fails with an error that
    // lacks the expected code.
    if (asked.length > 3) throw new Error('It never ends');
    return new ProviderAnswer(Readable.from([]), factsOf(5, 10), new AbortController());
  });
  await expect(reader.read(5, 10)).rejects.toMatchObject({ code: 'noMedia' });
  expect(asked).toEqual(['bytes=5-']);
});
