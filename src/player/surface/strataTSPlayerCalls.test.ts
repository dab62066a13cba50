/*
 * Checks stopping, starting and surface availability against different native players. Each case
 * starts a fresh app with its own fake module, whose functions write their name and arguments to a
 * shared list. The tests then compare that list with the calls expected, next to the returned
 * values.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { StrataTSPlayerProxyModule } from '../../native/strataTSPlayer';

/** What an Apple phone was asked. */
let asked: unknown[];
/**
 * The name is given first and the arguments when called, so `answer('session')` called with null
 * records `['session', null]`.
 */
const answer =
  (name: string) =>
  async (...values: unknown[]) => {
    asked.push([name, ...values]);
    return true;
  };
const fail = async () => Promise.reject(new Error('busy'));

/** The app on a phone with this player: modules are read once, when the app starts. */
async function startApp(strataTSPlayer: StrataTSPlayerProxyModule | null) {
  // Clears the module cache; otherwise the imports below would keep the player of an earlier case.
  // Installing has to come before those imports for the same reason.
  vi.resetModules();
  const { installNativeModules } = await import('../../native/nativeModules');
  const { androidTv } = await import('../../../tests/androidTv');
  installNativeModules({ deviceFacts: androidTv(), strataTSPlayer, strataTSPlayerView: () => null });
  return { ...(await import('../../native/strataTSPlayer')), ...(await import('./strataTSPlayerCalls')) };
}

beforeEach(() => {
  asked = [];
  vi.spyOn(console, 'warn').mockImplementation(() => {});
});
afterEach(() => vi.restoreAllMocks());

// `hasStop` is what the call without waiting returns, `hasStopped` what the awaited one resolves
// to. They differ for the failing player: there was something to ask, but it did not stop.
test.each<
  [device: string, StrataTSPlayerProxyModule | null, hasStop: boolean, hasStopped: boolean, unknown[]]
>([
  ['no such player', null, false, false, []],
  ['one that ends all at once', { stopAllNativePlayers: answer('all') }, true, true, [['all']]],
  ['an earlier one', { stopNativePlaybackSession: answer('session') }, true, true, [['session', null]]],
  ['one that fails', { stopAllNativePlayers: fail }, true, false, []],
])('a device with %s is stopped', async (_device, player, hasStop, hasStopped, calls) => {
  const { stopAllStrataTSNativePlayback, stopAllStrataTSNativePlaybackAsync } = await startApp(player);
  expect(await stopAllStrataTSNativePlaybackAsync()).toBe(hasStopped);
  expect(asked).toEqual(calls);
  expect(console.warn).toHaveBeenCalledTimes(hasStop && !hasStopped ? 1 : 0);
  // Comes last because it asks the player again, which would add to the list and the warnings
  // checked above.
  expect(stopAllStrataTSNativePlayback()).toBe(hasStop);
});

test('a session begins in one way, whatever the device has for it', async () => {
  const { strataTSPlayer } = await startApp({
    startExternalPlaybackSession: answer('earlier'),
    startExternalPlaybackSessionWithOptions: answer('external'),
    startNativePlaybackSession: answer('native'),
  });
  // Asked by the earlier name, yet the variant with options has to receive it, with null for the
  // missing user agent.
  await strataTSPlayer?.startExternalPlaybackSession?.('a.ts');
  await strataTSPlayer?.startNativePlaybackSession?.('a.ts', 'TV');
  expect(asked).toEqual([
    ['external', { targetUrl: 'a.ts', userAgent: null }],
    ['native', 'a.ts', 'TV'],
  ]);
  // An empty module still offers the function, which rejects by name, so `?.` does not skip the
  // call.
  const { strataTSPlayer: other } = await startApp({});
  await expect(other?.startNativePlaybackSession?.('a.ts')).rejects.toThrow(
    'StrataTSPlayerProxyModule.startNativePlaybackSession is unavailable.',
  );
});

test('only an iPhone has a surface for it', async () => {
  // The player is null but a view is installed, so the answer hangs on the view, the platform and
  // the television flag.
  const { isAppleNativeSurfaceAvailable } = await startApp(null);
  expect([isAppleNativeSurfaceAvailable(), isAppleNativeSurfaceAvailable('ios', true)]).toEqual([
    false,
    false,
  ]);
  expect(isAppleNativeSurfaceAvailable('ios', false)).toBe(true);
});
