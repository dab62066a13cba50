/*
 * Checks when a return to the player screen is answered with true and when with false. The tests
 * run PlayerScreenRestore against the real playerPresentation store, with a scripted navigation,
 * app state and playback session number. A change reaches it through show, which merges it into
 * the last screen and calls update, and this makes the waiting request look again. Timers are
 * faked, so the time limit passes on demand.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { type AppStateName, appLifecycle } from '../../../native/appLifecycle';
import { playerPresentation } from '../../../state/playback/playerPresentation';
import { type PlayerScreen, PlayerScreenRestore } from './PlayerScreenRestore';

let setAppState: (state: AppStateName) => void;
let route: string;
let shown: PlayerScreen;
let screen: PlayerScreenRestore;
let unmount: () => void;
let playbackSession: number;
/**
 * Records the route that getCurrentRoute then reports; its call count shows whether one wait
 * navigated twice.
 */
const navigate = vi.fn((name: string) => {
  route = name;
});

function show(change: Partial<PlayerScreen>): void {
  shown = { ...shown, ...change };
  screen.update(shown);
}

/**
 * A function, so the revision is read at the call, after beforeEach has opened the player.
 */
const film = () => ({
  logicalStreamId: 'film',
  sourceUrlRevision: 'a',
  logicalSessionRevision: playerPresentation.getRevision(),
});

/** The answer so far. */
async function answerOf(promise: Promise<boolean>): Promise<boolean | string> {
  // The second promise needs a few more microtasks than a settled one, so 'waits' wins only while
  // the answer is still open.
  return Promise.race([promise, Promise.resolve().then(() => Promise.resolve('waits'))]);
}

beforeEach(() => {
  // Promises are left real, so awaiting an answer works without moving the clock.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  vi.spyOn(appLifecycle, 'subscribe').mockImplementation((run) => {
    setAppState = run;
    return () => {};
  });
  navigate.mockClear();
  route = 'Home';
  playbackSession = 1;
  playerPresentation.dispatch({ type: 'open', params: {} });
  playerPresentation.dispatch({ type: 'minimize' });
  screen = new PlayerScreenRestore({
    isReady: () => true,
    getCurrentRoute: () => ({ key: route, name: route }),
    navigate,
  });
  shown = {
    ...film(),
    presentationMode: 'mini',
    isRouteFocused: false,
    isRouteTransitionReady: false,
    getPlaybackSessionGeneration: () => playbackSession,
  };
  screen.update(shown);
  unmount = screen.mount();
});
afterEach(() => {
  unmount();
  playerPresentation.dispatch({ type: 'stop' });
  vi.useRealTimers();
  vi.restoreAllMocks();
});

test('the small player grows, and the way back is done once its screen stands', async () => {
  const back = screen.restoreUI(film());
  // The same request during a wait joins it and gets the very same promise.
  expect(screen.restoreUI(film())).toBe(back);
  expect([playerPresentation.getSnapshot().mode, route]).toEqual(['fullscreen', 'Player']);
  show({ presentationMode: 'fullscreen', isRouteFocused: true });
  // Fullscreen and focus are not enough while the route transition is still running.
  expect(await answerOf(back)).toBe('waits');
  show({ isRouteTransitionReady: true });
  expect(await back).toBe(true);
  // The screen stands already, so this is answered at once and the navigation count stays at 1.
  expect(await screen.restoreUI(film())).toBe(true);
  expect(navigate).toHaveBeenCalledTimes(1);
});

test('an app in the background grows the player when people are back', async () => {
  setAppState('background');
  const back = screen.restoreUI(film());
  expect(navigate).not.toHaveBeenCalled();
  setAppState('active');
  expect(navigate).toHaveBeenCalledTimes(1);
  vi.advanceTimersByTime(8000);
  // Navigation took place, but no fullscreen screen was reported within 8000 ms, so the wait ends
  // with false.
  expect(await back).toBe(false);
  expect(navigate).toHaveBeenCalledTimes(1);
});

test.each<[string, () => void]>([
  ['another stream', () => show({ logicalStreamId: 'other' })],
  [
    'another playback session',
    () => {
      // The number alone triggers nothing; the empty show makes the waiter compare it.
      playbackSession = 2;
      show({});
    },
  ],
  [
    'a player that was closed',
    () => {
      playerPresentation.dispatch({ type: 'stop' });
      show({});
    },
  ],
  ['the end of the session', () => unmount()],
])('%s ends the wait', async (_name, change) => {
  const back = screen.restoreUI(film());
  // A request for another stream is refused and leaves the running wait open.
  expect(await screen.restoreUI({ ...film(), logicalStreamId: 'other' })).toBe(false);
  expect(await answerOf(back)).toBe('waits');
  change();
  expect(await back).toBe(false);
});
