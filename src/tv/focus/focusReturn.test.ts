/*
 * Checks when focusTvTargetAfterScroll makes its attempts and which calls each attempt makes on
 * the target. Fake timers start at 0, so the time noted at an attempt equals its delay.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { focusTvTargetAfterScroll } from './focusTvTargetAfterScroll';

beforeEach(() => {
  vi.useFakeTimers({ now: 0 });
});
afterEach(() => vi.useRealTimers());

test('focus is asked for until its owner has had enough', () => {
  const attempts: number[] = [];
  const target = { focus: () => attempts.push(Date.now()) };
  const run = (schedule: Partial<Parameters<typeof focusTvTargetAfterScroll<number>>[0]>) => {
    // Every run starts with an empty list and the clock at 0. That is also why a copy is returned:
    // the next run empties this array.
    attempts.length = 0;
    vi.setSystemTime(0);
    const cancel = focusTvTargetAfterScroll({ targetRef: () => target, isTV: true, ...schedule });
    vi.advanceTimersByTime(5000);
    cancel();
    return [...attempts];
  };
  expect(run({})).toEqual([120, 300, 700, 1200, 1800, 2600]);
  // The attempt at 120 finds no target, which leaves five of the six.
  expect(run({ targetRef: () => (Date.now() < 300 ? null : target) })).toHaveLength(5);
  expect(run({ isTV: false, delays: [10] })).toEqual([]);
  // Turns true after the second attempt, so the one at 700 cancels the rest instead of asking for
  // focus.
  const hasAcceptedFocus = () => attempts.length === 2;
  expect(run({ owner: { token: 1, isCurrent: () => true, hasAcceptedFocus } })).toEqual([120, 300]);
  expect(run({ owner: { token: 1, isCurrent: (token) => token === 2 } })).toEqual([]);
});

test('preferred focus is marked unless the caller does that', () => {
  const calls: unknown[] = [];
  const target = {
    focus: () => calls.push('focus'),
    setNativeProps: (props: object) => calls.push(props),
    requestTVFocus: () => calls.push('request'),
  };
  for (const setPreferredFocus of [true, false])
    focusTvTargetAfterScroll({ targetRef: () => target, isTV: true, delays: [1], setPreferredFocus });
  vi.advanceTimersByTime(1);
  // Both timers are due at 1 and run in the order they were set: three calls with the mark, then
  // two without it.
  expect(calls).toEqual(['focus', { hasTVPreferredFocus: true }, 'request', 'focus', 'request']);
});
