/*
 * Drives an AnimatedValue with fake timers through a run that a second one interrupts, and checks
 * the value and what both end callbacks report.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { AnimatedValue } from './AnimatedValue';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

const CARD = [{ to: 1, ms: 200 }, { ms: 2500 }, { to: 0, ms: 500 }];

test('a card fades in, stays and fades out; a new run goes on from where the old one is', async () => {
  const opacity = new AnimatedValue(0);
  const ends: string[] = [];
  opacity.run(CARD, (finished) => ends.push(`first ${finished}`));
  await vi.advanceTimersByTimeAsync(1000);
  expect(opacity.current).toBe(1);
  // Now at 2950 ms: the fade began at 2700 and is halfway, near 0.5.
  await vi.advanceTimersByTimeAsync(1950);
  const fading = opacity.current;
  expect(fading).toBeGreaterThan(0.2);
  expect(fading).toBeLessThan(0.8);

  opacity.run(CARD, (finished) => ends.push(`second ${finished}`));
  expect(opacity.current).toBeCloseTo(fading);
  // `onEnd` comes in a microtask, which has to run before the first end is seen.
  await vi.advanceTimersByTimeAsync(0);
  expect(ends).toEqual(['first false']);
  await vi.advanceTimersByTimeAsync(3300);
  expect([opacity.current, ends]).toEqual([0, ['first false', 'second true']]);
});
