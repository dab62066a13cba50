/*
 * Checks how the calls behave with a kit that is empty, failing or working. One mutable kit object
 * is installed before the calls are loaded, and each test puts the functions it needs on it. Most
 * failures have to come back as refusal objects or false, while handing playback to another screen
 * has to reject.
 */
import { beforeEach, expect, test } from 'vitest';
import { installNativeModules } from '../../native/nativeModules';
import type { VLPlayerKitBridge, VLPlayerKitExternalPlaybackHandoff } from '../../native/playerKit';

const kit: VLPlayerKitBridge = {};
installNativeModules({ playerKit: kit });
/**
 * Loaded dynamically because static imports run before the module body, and so before the kit is
 * installed.
 */
const calls = await import('./playerKitCalls');

const HANDOFF: VLPlayerKitExternalPlaybackHandoff = {
  playbackSuppressed: true,
  inlineAudioMuted: true,
  inputReleased: true,
  generation: 3,
  positionMs: 1000,
  paused: false,
};
const asked = {
  // The explicit false keeps the television refusal out of the way, whatever device the tests
  // report.
  start: () => calls.startVLPlayerKitPictureInPicture({ from: 'test' }, false),
  stop: calls.stopVLPlayerKitPictureInPicture,
  state: calls.getVLPlayerKitState,
  teardown: calls.teardownVLPlayerKit,
};

beforeEach(() => {
  // Emptied in place: the object was handed over once, so a new one would not reach the calls.
  for (const name of Object.keys(kit)) delete kit[name as keyof VLPlayerKitBridge];
});

const refusal = (reason: string) => ({
  ready: false,
  outputReady: false,
  canStartPictureInPicture: false,
  pictureInPictureReady: false,
  pictureInPictureActive: false,
  pictureInPictureSupported: false,
  pictureInPictureState: 'failed',
  reason,
  pictureInPictureFailureReason: reason,
});

// The kit object exists here but has no functions. Each optional call gives undefined, which `ask`
// turns into the unavailable refusal.
test('without the kit every question has an answer, and handing playback over fails', async () => {
  for (const ask of Object.values(asked))
    expect(await ask()).toEqual(refusal('vlplayerkit-bridge-unavailable'));
  expect(await calls.selectVLPlayerKitChapter(1)).toBe(false);
  // Subscribes and unsubscribes at once; without a kit function the returned `Off` still has to be
  // callable.
  calls.addVLPlayerKitStateListener(() => {})();
  const unavailable = 'vlplayerkit-bridge-unavailable';
  await expect(calls.pauseVLPlayerKitForExternalPlayback()).rejects.toThrow(unavailable);
  await expect(calls.resumeVLPlayerKitAfterExternalPlayback(HANDOFF, 0, true)).rejects.toThrow(unavailable);
});

test('the kit of this device shows no screen of its own, and turns none', async () => {
  const asked = [
    calls.presentVLPlayerKitFullscreen(),
    calls.dismissVLPlayerKitFullscreen(),
    calls.isVLPlayerKitFullscreenActive(),
    calls.requestVLPlayerKitInterfaceOrientation('default'),
  ];
  expect(await Promise.all(asked)).toEqual(asked.map(() => false));
});

test('a call that fails is a refusal with its own reason', async () => {
  const fail = async () => Promise.reject(new Error('gone'));
  // Throws before there is a promise, where `fail` rejects later. Both have to end in the same
  // kind of refusal.
  const failAtOnce = () => {
    throw new Error('gone');
  };
  Object.assign(kit, {
    startVLPlayerKitPictureInPicture: fail,
    stopVLPlayerKitPictureInPicture: fail,
    getVLPlayerKitState: failAtOnce,
    teardownVLPlayerKit: fail,
    selectVLPlayerKitChapter: fail,
    pauseVLPlayerKitForExternalPlayback: fail,
  });
  expect(await asked.start()).toEqual(refusal('vlplayerkit-pip-start-failed'));
  expect(await asked.stop()).toEqual(refusal('vlplayerkit-pip-stop-failed'));
  expect(await asked.state()).toEqual(refusal('vlplayerkit-state-failed'));
  expect(await asked.teardown()).toEqual(refusal('vlplayerkit-teardown-failed'));
  // The failure becomes a refusal object inside, and as that is not exactly true, the caller gets
  // false.
  expect(await calls.selectVLPlayerKitChapter(1)).toBe(false);
  await expect(calls.pauseVLPlayerKitForExternalPlayback()).rejects.toThrow('gone');
});

test('the kit hears what it can use', async () => {
  const heard: unknown[] = [];
  const hear = async (value?: unknown) => {
    heard.push(value);
    return true;
  };
  Object.assign(kit, {
    selectVLPlayerKitChapter: hear,
    startVLPlayerKitPictureInPicture: hear,
    resumeVLPlayerKitAfterExternalPlayback: hear,
  });
  // The first three are negative, fractional and one above the largest index, 2147483647. They are
  // refused before the kit is asked, so just 4 is heard.
  expect(await Promise.all([-1, 1.5, 2 ** 31, 4].map(calls.selectVLPlayerKitChapter))).toEqual([
    false,
    false,
    false,
    true,
  ]);
  expect(await calls.startVLPlayerKitPictureInPicture({}, true)).toEqual(
    refusal('vlplayerkit-pip-platform-unsupported'),
  );
  await asked.start();
  await calls.resumeVLPlayerKitAfterExternalPlayback(HANDOFF, 9000, true);
  // Also proves that the television request left no trace, and that the resume data is added to
  // the handoff without changing its fields.
  expect(heard).toEqual([4, { from: 'test' }, { ...HANDOFF, resumePositionMs: 9000, resumePaused: true }]);
});
