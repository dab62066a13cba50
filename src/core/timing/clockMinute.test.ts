import { expect, test } from 'vitest';
import { getDelayUntilNextClockMinute, getPlaybackEndTimeMs } from './clockMinute';

test('a clock ticks a quarter of a second into the next minute', () => {
  const noon = Date.UTC(2026, 0, 1, 12);
  expect([noon, noon + 59_999, -1].map(getDelayUntilNextClockMinute)).toEqual([60_250, 251, 251]);
});

test.each([
  [60_000, 0, 1, 61_000],
  [60_000, 20_000, 2, 21_000],
  [60_000, 90_000, 1, 1_000],
  [60_000, -5_000, Number.NaN, 61_000],
  [60_000, 0, 0, 61_000],
  [0, 0, 1, null],
  [Number.NaN, 0, 1, null],
  [60_000, Number.POSITIVE_INFINITY, 1, null],
  [9e15, 0, 1, null],
])('of %d ms, at %d, %d times as fast: the end is at %s', (duration, position, rate, end) => {
  expect(getPlaybackEndTimeMs(1_000, duration, position, rate)).toBe(end);
});
