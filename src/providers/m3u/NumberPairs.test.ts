/*
 * Adds 60,000 numbers, the last 20,000 of them repeats, and compares the answers with a Map:
 * undefined at first, then the partner from the first time.
 */
import { expect, test } from 'vitest';
import { fingerprintNumber } from '../../core/fingerprint';
import { NumberPairs } from './NumberPairs';

test('each number keeps the partner that it came with first', () => {
  const pairs = new NumberPairs();
  const known = new Map<number, number>();
  for (let index = 0; index < 60_000; index++) {
    const number = fingerprintNumber(`${(index * 7919) % 40_000}`);
    expect(pairs.add(number, index)).toBe(known.get(number));
    if (!known.has(number)) known.set(number, index);
  }
  expect(known.size).toBe(40_000);
});
