/*
 * Pins the column count and the row width at their limits.
 */
import { expect, test } from 'vitest';
import { getTvGridColumnCount, getTvGridContentWidth } from './gridColumns';

test('as many columns as there is room for, but never none', () => {
  const count = (availableWidth: number, maxColumns?: number) =>
    getTvGridColumnCount({ availableWidth, tileWidth: 104, gap: 6, maxColumns });
  // The last tile needs no gap after it, so (1000 + 6) / 110 gives 9.
  expect([
    count(1000),
    count(1000, 8),
    count(1000, 7.9),
    count(1000, 0),
    count(0),
    count(Number.NaN),
  ]).toEqual([9, 8, 7, 1, 1, 1]);
  // 8 × 104 + 7 × 6 = 874.
  expect([getTvGridContentWidth(8, 104, 6), getTvGridContentWidth(0, 104, 6)]).toEqual([874, 104]);
});
