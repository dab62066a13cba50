/*
 * Keeps random pieces of a random file and asks for random stretches in between, while `known`
 * marks byte by byte what was handed over and serves as the truth to compare with.
 */
import { randomFillSync } from 'node:crypto';
import { expect, test } from 'vitest';
import { chance } from '../../../tests/provider/random';
import { FileEnds } from './FileEnds';

const MEGABYTE = 1024 * 1024;

test.each([
  ['small', 200_000],
  ['as large as both ends', 32 * MEGABYTE],
  ['large', 56 * MEGABYTE],
])('what is kept of a %s file is what was read there', (_, size) => {
  const file = randomFillSync(Buffer.alloc(size));
  const ends = new FileEnds(size);
  const known = new Uint8Array(size);
  for (let step = 0; step < 400; step++) {
    const [from, length] = [chance(size, step, 0), chance(size, step, 1)];
    const start = Math.floor(from * size);
    const end = Math.min(size, start + Math.ceil(length * 300_000));
    if (step % 2 === 0) {
      ends.keep(start, file.subarray(start, end));
      known.fill(1, start, end);
      continue;
    }
    const kept = ends.read(start, end);
    if (kept) expect(kept.equals(file.subarray(start, start + kept.length)), `${start}`).toBe(true);
    // Only the first 8 MB and the last 24 MB are certain to be kept. In the file of 56 MB, what
    // lies between 8 and 32 MB may rightly come back as null.
    const isAtAnEnd = end <= 8 * MEGABYTE || start >= size - 24 * MEGABYTE;
    if (isAtAnEnd && known.subarray(start, end).every(Boolean)) expect(kept?.length).toBe(end - start);
    if (!known[start]) expect(kept).toBeNull();
  }
});
