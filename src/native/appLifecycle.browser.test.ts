/*
 * Checks that the lifecycle reports a clock jump in either direction exactly once, and nothing
 * while time runs evenly or after unsubscribing.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { appLifecycle } from './appLifecycle';

afterEach(() => {
  vi.useRealTimers();
});

test('a device that was asleep, or whose clock was put right, is there again', () => {
  vi.useFakeTimers();
  const states: string[] = [];
  const off = appLifecycle.subscribe((state) => states.push(state));
  vi.advanceTimersByTime(3_600_000);
  expect(states).toEqual([]);
  // Each 60 s holds two looks: the first finds the jump, the second an ordinary 30 s.
  for (const hours of [8, -20]) {
    vi.setSystemTime(Date.now() + hours * 3_600_000);
    vi.advanceTimersByTime(60_000);
  }
  expect(states).toEqual(['active', 'active']);
  off();
  vi.setSystemTime(0);
  vi.advanceTimersByTime(60_000);
  expect(states).toHaveLength(2);
  expect(vi.getTimerCount()).toBe(0);
});
