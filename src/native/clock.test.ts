/*
 * Checks that a long timer keeps its full delay and that yielding gives way to tasks already
 * queued.
 */
import { expect, test, vi } from 'vitest';
import { clock } from './clock';

test('a timer beyond the longest delay of the platform fires at its time, not at once', () => {
  vi.useFakeTimers();
  const run = vi.fn();
  // Split into a wait of 2,147,483,647 ms and one of the remaining 852,516,353 ms.
  clock.setTimer(run, 3_000_000_000);
  vi.advanceTimersByTime(2_999_999_999);
  expect(run).not.toHaveBeenCalled();
  vi.advanceTimersByTime(1);
  expect(run).toHaveBeenCalledOnce();
  vi.useRealTimers();
});

test('yielding lets timers and immediates run first', async () => {
  const order: string[] = [];
  setImmediate(() => order.push('immediate'));
  await clock.yieldToUi();
  order.push('after the yield');
  expect(order).toEqual(['immediate', 'after the yield']);
});
