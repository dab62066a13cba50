import { isTV as deviceIsTV } from '../../core/device/runtimePlatform';
import type { Off } from '../../native/off';
import {
  playerKit,
  type VLPlayerKitBridge,
  type VLPlayerKitExternalPlaybackHandoff,
  type VLPlayerKitPictureInPictureResult,
  type VLPlayerKitState,
} from '../../native/playerKit';

/** Without the kit its state is a refusal with a reason and none of the facts. */
export type VLPlayerKitAnswer = VLPlayerKitState & Partial<VLPlayerKitPictureInPictureResult>;

const UNAVAILABLE = 'vlplayerkit-bridge-unavailable';
const MAX_CHAPTER_INDEX = 2 ** 31 - 1;

export function buildVLPlayerKitPictureInPictureBlockedResult(
  reason: string,
): VLPlayerKitPictureInPictureResult {
  return {
    ready: false,
    outputReady: false,
    canStartPictureInPicture: false,
    pictureInPictureReady: false,
    pictureInPictureActive: false,
    pictureInPictureSupported: false,
    pictureInPictureState: 'failed',
    reason,
    pictureInPictureFailureReason: reason,
  };
}

/** Any call of the kit may be missing, and any may fail: both are answers here. */
async function ask<Answer>(
  call: (kit: VLPlayerKitBridge) => Promise<Answer> | undefined,
  failure: string,
): Promise<Answer | VLPlayerKitPictureInPictureResult> {
  try {
    const answer = playerKit && call(playerKit);
    return answer ? await answer : buildVLPlayerKitPictureInPictureBlockedResult(UNAVAILABLE);
  } catch {
    return buildVLPlayerKitPictureInPictureBlockedResult(failure);
  }
}

export async function selectVLPlayerKitChapter(index: number): Promise<boolean> {
  if (!Number.isInteger(index) || index < 0 || index > MAX_CHAPTER_INDEX) return false;
  return (await ask((kit) => kit.selectVLPlayerKitChapter?.(index), '')) === true;
}

export async function startVLPlayerKitPictureInPicture(
  options: object = {},
  isTV = deviceIsTV,
): Promise<VLPlayerKitPictureInPictureResult> {
  if (isTV) return buildVLPlayerKitPictureInPictureBlockedResult('vlplayerkit-pip-platform-unsupported');
  return ask((kit) => kit.startVLPlayerKitPictureInPicture?.(options), 'vlplayerkit-pip-start-failed');
}

export const stopVLPlayerKitPictureInPicture = (): Promise<VLPlayerKitPictureInPictureResult> =>
  ask((kit) => kit.stopVLPlayerKitPictureInPicture?.(), 'vlplayerkit-pip-stop-failed');

export const getVLPlayerKitState = (): Promise<VLPlayerKitAnswer> =>
  ask<VLPlayerKitAnswer>((kit) => kit.getVLPlayerKitState?.(), 'vlplayerkit-state-failed');

export const teardownVLPlayerKit = (): Promise<unknown> =>
  ask((kit) => kit.teardownVLPlayerKit?.(), 'vlplayerkit-teardown-failed');

/** Only the kit of Apple devices has AirPlay. */
export const setVLPlayerKitAirPlayEnabled = async (_isEnabled: boolean) =>
  buildVLPlayerKitPictureInPictureBlockedResult('vlplayerkit-airplay-ios-required');

/** The kit has no screen of its own here, and the page turns itself: whoever asks goes on without. */
const refuse = async (): Promise<boolean> => false;
export const presentVLPlayerKitFullscreen = refuse;
export const beginVLPlayerKitLandscapeAutoFullscreen = refuse;
export const endVLPlayerKitLandscapeAutoFullscreen = refuse;
export const dismissVLPlayerKitFullscreen = refuse;
export const isVLPlayerKitFullscreenActive = refuse;
export const refreshVLPlayerKitPlaybackSurfaces = refuse;
export const isVLPlayerKitPiPPreviewEnabled = refuse;
export const requestVLPlayerKitInterfaceOrientation = (_orientation: 'default') => refuse();

/** The kit lets go of the picture and the sound. Unlike the calls above it rejects: playback may not go on elsewhere then. */
export async function pauseVLPlayerKitForExternalPlayback(): Promise<VLPlayerKitExternalPlaybackHandoff> {
  const handoff = playerKit?.pauseVLPlayerKitForExternalPlayback?.();
  if (!handoff) throw new Error(UNAVAILABLE);
  return handoff;
}

/** Rejects when the kit does not take playback back. */
export async function resumeVLPlayerKitAfterExternalPlayback(
  handoff: VLPlayerKitExternalPlaybackHandoff,
  resumePositionMs: number | null,
  resumePaused: boolean,
): Promise<unknown> {
  const record = { ...handoff, resumePositionMs, resumePaused };
  const answer = playerKit?.resumeVLPlayerKitAfterExternalPlayback?.(record);
  if (!answer) throw new Error(UNAVAILABLE);
  return answer;
}

export const addVLPlayerKitStateListener = (listener: (state: VLPlayerKitState) => void): Off =>
  playerKit?.onStateChange?.(listener) ?? (() => {});
