/*
 * Sends states of a fake player kit to the follower and reads from a log what it tells. The kit
 * answers the first question with `kitState`; later reports are sent by hand through
 * `reportState`. The presentation is opened before each test because reports are dropped while the
 * player is hidden.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { installNativeModules } from '../../native/nativeModules';
import type { VLPlayerKitState } from '../../native/playerKit';

/** A player kit whose state the test sets. */
let kitState: VLPlayerKitState;
/**
 * Set when a follower subscribes, so it can be called only after follow().
 */
let reportState: (state: VLPlayerKitState) => void;
const log: string[] = [];
installNativeModules({
  playerKit: {
    getVLPlayerKitState: async () => kitState,
    onStateChange: (run) => {
      reportState = run;
      return () => void log.push('off');
    },
  },
});
const { followDirectAirPlay } = await import('./followDirectAirPlay');
const { playerPresentation } = await import('../../state/playback/playerPresentation');

const told = () => log.splice(0).join(', ');

beforeEach(() => playerPresentation.dispatch({ type: 'open', params: {} }));
afterEach(() => playerPresentation.dispatch({ type: 'stop' }));

test('AirPlay of the kit is followed for one stream', async () => {
  let playbackSession = 1;
  const follow = (change: object = {}) =>
    followDirectAirPlay({
      logicalSessionRevision: playerPresentation.getRevision(),
      getPlaybackSessionGeneration: () => playbackSession,
      isIOSMobile: true,
      onSmallPlayerBack: () => log.push('grows'),
      onActiveChange: (isActive) => log.push(isActive ? 'AirPlay' : 'here'),
      ...change,
    });
  const active = { airPlayActive: true, airPlayMode: 'external-avplayer' };
  // No report has come yet, so this answer is taken, and 2 becomes the lowest generation accepted.
  kitState = { ...active, playerSessionGeneration: 2 };
  const off = follow();
  await vi.waitFor(() => expect(told()).toBe('AirPlay'));
  // Missing counts as 0, so the first three are below 2. Infinity passes that check but is refused
  // as not finite.
  for (const playerSessionGeneration of [undefined, 1, 0, Number.POSITIVE_INFINITY])
    reportState({ playerSessionGeneration });
  expect(told()).toBe('');
  // Mirroring sets airPlayActive but has another mode, so it counts as the end. The player is not
  // small, hence no 'grows'.
  reportState({ airPlayActive: true, airPlayMode: 'mirroring', playerSessionGeneration: 2 });
  expect(told()).toBe('here');

  reportState({ ...active, playerSessionGeneration: 3 });
  playerPresentation.dispatch({ type: 'minimize' });
  // AirPlay ends in the generation in which it was active, with the player small: it grows first,
  // then the change is told.
  reportState({ playerSessionGeneration: 3 });
  expect(told()).toBe('AirPlay, grows, here');
  // The follower remembers the session it began with, so the next report is dropped and only the
  // stop is logged.
  playbackSession = 2;
  reportState({ ...active, playerSessionGeneration: 3 });
  off();
  expect(told()).toBe('off, here');

  // A report that comes first is newer than the answer.
  const stop = follow({ playerSessionGeneration: 4, isIOSMobile: false });
  // Comes before the promise has resolved. The answer, which still says active, is then ignored.
  reportState({ playerSessionGeneration: 4 });
  await new Promise(setImmediate);
  expect(told()).toBe('here');
  reportState({ ...active, playerSessionGeneration: 4 });
  reportState({ playerSessionGeneration: 4 });
  expect(told(), 'elsewhere the player stays small').toBe('AirPlay, here');
  stop();
});
