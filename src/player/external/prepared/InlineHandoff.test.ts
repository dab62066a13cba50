/*
 * Checks how playback leaves the app for another screen and comes back. The fake kit answers from
 * `kitState` and `handoff`, which the tests change, and its resume calls share one log with the
 * setters of the player, so their order is checked too. One InlineHandoff serves all tests and
 * learns of the player through show(), which is why the player is described anew before each test.
 */
import { afterEach, beforeEach, expect, test } from 'vitest';
import { installNativeModules } from '../../../native/nativeModules';
import type {
  VLPlayerKitBridge,
  VLPlayerKitExternalPlaybackHandoff,
  VLPlayerKitState,
} from '../../../native/playerKit';
import type { ChosenTracks } from './HandoffSnapshot';
import type { InlinePlayer } from './InlineHandoff';

/** A player kit whose state the test sets. */
let kitState: VLPlayerKitState;
let log: string[];
const handoff: VLPlayerKitExternalPlaybackHandoff = {
  playbackSuppressed: true,
  inlineAudioMuted: true,
  inputReleased: true,
  generation: 1,
  positionMs: 700,
  paused: false,
};
const kit: VLPlayerKitBridge = {
  getVLPlayerKitState: async () => kitState,
  // Gives out a copy, so a record that a test holds does not change when `handoff` does.
  pauseVLPlayerKitForExternalPlayback: async () => ({ ...handoff }),
  resumeVLPlayerKitAfterExternalPlayback: async (record) => {
    // Only these three are logged. A position of null is written as 'null', and playing on adds
    // nothing.
    const { generation, resumePositionMs, resumePaused } = record as Record<string, unknown>;
    log.push(`resume ${generation} at ${resumePositionMs}${resumePaused ? ', paused' : ''}`);
  },
};
installNativeModules({ playerKit: kit });
/**
 * Imported after the fake kit is installed; a static import would be evaluated before it.
 */
const { InlineHandoff } = await import('./InlineHandoff');
const { playerPresentation } = await import('../../../state/playback/playerPresentation');

let playbackSession: number;
let player: InlinePlayer;
const inline = new InlineHandoff();

function show(change: Partial<InlinePlayer>): void {
  // Changes add up within a test: a pending seek set once stays until another show() replaces it.
  player = { ...player, ...change };
  inline.update(player);
}

const told = () => log.splice(0).join(', ');

beforeEach(() => {
  kitState = {};
  log = [];
  playbackSession = 1;
  // Tests change these two in place, and without the reset they would carry over into the next
  // test.
  Object.assign(handoff, { generation: 1, inputReleased: true });
  playerPresentation.dispatch({ type: 'open', params: {} });
  show({
    streamId: 'film',
    sourceUrl: 'a',
    isLive: false,
    isPaused: false,
    usesPlayerKit: true,
    pendingSeekTime: undefined,
    currentTimeRef: { current: 500 },
    playbackDuration: 9000,
    subtitleDelayMs: 0,
    tracks: {} as ChosenTracks,
    // Reads the variable when called, so a test can end the session while a restore is under way.
    getPlaybackSessionGeneration: () => playbackSession,
    setIsPaused: (isPaused) => log.push(isPaused ? 'paused' : 'playing'),
    setPendingSeekTime: () => log.push('no pending seek'),
    setSeekTime: (positionMs) => log.push(`seek ${positionMs}`),
    setPlaybackProgress: () => {},
    setPlaybackSurfaceActive: () => {},
    // Runs the restore at once and passes on its result, so that awaiting it still works.
    withRestoreFeedback: (restore) => restore(),
    completeRestoreFeedback: () => {},
  });
});
afterEach(() => playerPresentation.dispatch({ type: 'stop' }));

test('the place to go on from is the kit’s, then the one that people have chosen', async () => {
  const positions = async () => {
    const airPlay = await inline.takeAirPlaySnapshot();
    const smallWindow = await inline.takePictureInPictureSnapshot();
    return [airPlay.positionMs, smallWindow.positionMs, airPlay.durationMs, airPlay.paused];
  };
  // The kit reports nothing, so position and duration come from the player.
  expect(await positions()).toEqual([500, 500, 9000, false]);
  show({ pendingSeekTime: 800 });
  // For AirPlay the kit's position counts, and -5 becomes 0. The small window prefers the pending
  // seek of 800. Duration and pause come from the kit.
  kitState = { positionMs: -5, durationMs: 8000, playbackState: 'paused' };
  expect(await positions()).toEqual([0, 800, 8000, true]);
  // Without the kit its state is ignored: both take the pending 800, and the duration is 9000
  // again.
  show({ usesPlayerKit: false });
  expect(await positions()).toEqual([800, 800, 9000, false]);
});

test('playback comes back to the stream that it left, and to no other', async () => {
  const given = await inline.pause();
  expect(told()).toBe('paused');
  const airPlay = await inline.takeAirPlaySnapshot();
  // A live stream has no place to return to: the 700 is dropped, the kit resumes at 0 and no seek
  // is made.
  await inline.restoreAfterAirPlay({ ...airPlay, isLive: true }, 700, given);
  expect(told()).toBe('resume 1 at 0, no pending seek, playing');
  expect(player.currentTimeRef.current).toBe(0);

  const smallWindow = await inline.takePictureInPictureSnapshot();
  // Null means that no position is known, so there is no seek, and the player stays paused.
  await inline.restoreAfterPictureInPicture(smallWindow, null, true, given);
  expect(told()).toBe('resume 1 at null, paused, no pending seek, paused');
  await inline.restoreAfterPictureInPicture(smallWindow, 700, false, given);
  expect(told()).toBe('resume 1 at 700, no pending seek, seek 700, playing');

  // With another stream shown, neither the kit nor the player is touched.
  show({ streamId: 'other' });
  await inline.restoreAfterAirPlay(airPlay, 700, given);
  await inline.restoreAfterPictureInPicture(smallWindow, 700, false, given);
  expect(told()).toBe('');
});

test('a playback session that ends meanwhile is left alone', async () => {
  const snapshot = await inline.takeAirPlaySnapshot();
  // Not awaited yet, so that the session can change in between. The kit is still told to resume,
  // but no setter of the player is called afterwards.
  const restored = inline.restoreAfterAirPlay(snapshot, 700, handoff);
  playbackSession = 2;
  await restored;
  expect(told()).toBe('resume 1 at 700');
});

test('a kit that holds on to the stream gives nothing away', async () => {
  // The kit has not let go of its input, so pause() rejects and the player in the app is not
  // paused.
  handoff.inputReleased = false;
  await expect(inline.pause()).rejects.toThrow('vlplayerkit-external-handoff-unconfirmed');
  expect(told()).toBe('');
});

test('the stream that is shown now plays on, once the kit has it', async () => {
  // A copy, because the generation is raised in place below and has to differ from the one kept
  // here.
  const previous = { ...handoff };
  // The kit still reports generation 1, the one that was handed over, so the new stream is not
  // there yet. With 2 it resumes at the 700 that the kit reports.
  await expect(inline.abandon(previous)).rejects.toThrow('vlplayerkit-new-stream-generation-not-ready');
  handoff.generation = 2;
  await inline.abandon(previous);
  expect(told()).toBe('resume 2 at 700, playing');
  // With the player closed there is nothing to play on, and the kit is not told to resume.
  playerPresentation.dispatch({ type: 'stop' });
  await inline.abandon(previous);
  expect(told()).toBe('');
});
