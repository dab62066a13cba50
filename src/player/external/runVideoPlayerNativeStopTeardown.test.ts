/*
 * Tests which native players are released after a surface stops, and when. Each case changes one
 * part of the same Apple setup, and the steps write their names to a list that is compared at the
 * end.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { runVideoPlayerNativeStopTeardown } from './runVideoPlayerNativeStopTeardown';

beforeEach(() => {
  vi.useFakeTimers();
  vi.spyOn(console, 'warn').mockImplementation(() => {});
});
afterEach(() => vi.useRealTimers());

test.each<[name: string, Partial<Parameters<typeof runVideoPlayerNativeStopTeardown>[0]>, log: string]>([
  ['an Apple device releases everything', {}, 'kit, players'],
  ['its own surface alone', { scope: 'owned' }, ''],
  ['Android has nothing to release', { platformOS: 'android' }, ''],
  ['without the call for all, the session ends', { stopAllNativePlayers: undefined }, 'kit, session null'],
  ['something else plays by now', { isCurrent: () => false }, ''],
])('%s', async (_name, change, log) => {
  const did: string[] = [];
  const done = runVideoPlayerNativeStopTeardown({
    platformOS: 'ios',
    scope: 'all',
    isCurrent: () => true,
    async teardownVLPlayerKit() {
      // The kit notes its call and then fails in each case that reaches it, so "players" or
      // "session null" after it proves that a failure does not stop the next step.
      did.push('kit');
      throw new Error('busy');
    },
    stopAllNativePlayers: async () => void did.push('players'),
    stopNativePlaybackSession: async (session) => void did.push(`session ${session}`),
    ...change,
  });
  // Nothing may happen at 119 ms; one more reaches the wait of 120.
  await vi.advanceTimersByTimeAsync(119);
  expect(did).toEqual([]);
  await vi.advanceTimersByTimeAsync(1);
  await done;
  expect(did.join(', ')).toBe(log);
});
