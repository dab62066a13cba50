import { expect, test } from 'vitest';
import { chooseBase, growRange, LONGEST_ELEMENT, rowsBetween } from './rowRange';

const range = (first: number, last: number) => ({ first, last });

test('rows between two offsets stay inside the list', () => {
  expect(rowsBetween(-50, 95, 10, 100)).toEqual(range(0, 9));
  expect(rowsBetween(95, 101, 10, 100)).toEqual(range(9, 10));
  expect(rowsBetween(5000, 6000, 10, 100)).toEqual(range(99, 99));
  expect(rowsBetween(0, 100, 10, 0)).toEqual(range(0, -1));
});

test.each([
  ['a step keeps what is still wanted', range(10, 30), range(16, 22), range(11, 31), 5, range(11, 31)],
  ['the rest comes in batches', range(10, 19), range(10, 19), range(0, 40), 5, range(10, 24)],
  ['first forwards, then backwards', range(10, 40), range(10, 19), range(0, 40), 5, range(5, 40)],
  [
    'a jump starts anew around what shows',
    range(0, 20),
    range(500, 509),
    range(480, 529),
    5,
    range(500, 514),
  ],
  ['an emptied list', range(0, 20), range(0, -1), range(0, -1), 5, range(0, -1)],
])('%s', (_, drawn, needed, wanted, batch, expected) => {
  expect(growRange(drawn, needed, wanted, batch)).toEqual(expected);
});

test('a list longer than any element moves its laid-out part only near the ends', () => {
  const length = 100_000_000_000;
  expect(chooseBase(1e6, 0, 1e7)).toBe(0);
  expect(chooseBase(1e6, 0, length)).toBe(0);
  const base = chooseBase(5e10, 0, length);
  expect(base).toBe(5e10 - LONGEST_ELEMENT / 2);
  expect(chooseBase(5e10 + 1e6, base, length)).toBe(base);
  expect(chooseBase(length, base, length)).toBe(length - LONGEST_ELEMENT);
});
