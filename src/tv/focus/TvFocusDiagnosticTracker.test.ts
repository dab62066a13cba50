/*
 * Checks how the tracker judges a focus change against the last key. `move` plays one key and one
 * change of focus on a small grid, with fixed times in place of the clock.
 */
import { expect, test } from 'vitest';
import { createTvFocusDiagnosticTracker, type TvFocusReport } from './TvFocusDiagnosticTracker';

/**
 * Twelve items in rows of five: the last row holds only 10 and 11.
 */
const grid = { surface: 'grid', itemCount: 12, step: 5, source: 'native' } as const;

/** Focus stands on `from`; the key, then focus on `to`. */
function move(from: number, eventType: string, to: number, change: Partial<TvFocusReport> = {}) {
  const tracker = createTvFocusDiagnosticTracker({ onRecord: () => {} });
  tracker.recordFocus({ ...grid, index: from, nowMs: 0 });
  tracker.recordInput({ eventType, eventKeyAction: 1 }, 1000);
  // This phase and the `select` after it are unknown to the tracker, so the key under test must
  // remain the last one.
  tracker.recordInput({ eventType: 'left', eventKeyAction: 3 }, 1000);
  tracker.recordInput({ eventType: 'select' }, 1000);
  // Focus lands 100 ms after the key unless `change` sets another time.
  return tracker.recordFocus({ ...grid, index: to, nowMs: 1100, ...change });
}

test('the first focus of a list is compared with nothing', () => {
  const records: unknown[] = [];
  const tracker = createTvFocusDiagnosticTracker({ onRecord: (record) => records.push(record) });
  const record = {
    surface: 'grid',
    direction: null,
    oldIndex: null,
    newIndex: 3,
    expectedDelta: null,
    actualDelta: null,
    source: 'native',
    inputAgeMs: null,
    delayed: false,
    unexpectedDelta: false,
  };
  expect(tracker.recordFocus({ ...grid, index: 3 })).toEqual(record);
  expect(records).toEqual([record]);
});

test('moves that no key explains stand out', () => {
  expect(move(0, 'down', 1)).toMatchObject({ expectedDelta: 5, actualDelta: 1, unexpectedDelta: true });
  expect(move(0, 'longDown', 5).unexpectedDelta).toBe(false);
  expect(move(9, 'down', 11).unexpectedDelta, 'the last row is short').toBe(false);
  expect(move(0, 'pageDown', 7, { source: 'page' })).toMatchObject({
    expectedDelta: null,
    unexpectedDelta: false,
  });
  // The key came at 1000, so 2500 is exactly at the limit of 1500 ms and still in time, while 2501
  // is late.
  expect([2500, 2501].map((nowMs) => move(0, 'right', 1, { nowMs }).delayed)).toEqual([false, true]);
  expect(move(0, 'right', 1, { nowMs: 9000, source: 'restore' }).delayed).toBe(false);
});
