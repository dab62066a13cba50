import type { Off } from '../off';
import type {
  VLPlayerKitBridge,
  VLPlayerKitExternalPlaybackHandoff,
  VLPlayerKitPictureInPictureResult,
  VLPlayerKitState,
} from '../playerKit';
import type { KitPlayer } from './KitPlayer';

const listeners = new Set<(state: VLPlayerKitState) => void>();
let present: KitPlayer | null = null;

/** The player on the screen is the one that the bridge speaks of. */
export function presentPlayer(player: KitPlayer): Off {
  present = player;
  return () => {
    if (present === player) present = null;
  };
}

export function announceState(state: VLPlayerKitState): void {
  for (const run of [...listeners]) run(state);
}

function playerOnScreen(): KitPlayer {
  if (!present) throw new Error('The kit plays nothing');
  return present;
}

function pictureInPicture(isActive: boolean): VLPlayerKitPictureInPictureResult {
  const isSupported = document.pictureInPictureEnabled;
  return {
    ready: true,
    outputReady: true,
    canStartPictureInPicture: isSupported && !isActive,
    pictureInPictureReady: isSupported,
    pictureInPictureActive: isActive,
    pictureInPictureSupported: isSupported,
    pictureInPictureState: isActive ? 'active' : 'inactive',
  };
}

/** Picture-in-picture is the browser's own; whatever it refuses is a rejection here. */
export const pageBridge: VLPlayerKitBridge = {
  selectVLPlayerKitChapter: async (index) => present?.selectChapter(index) ?? false,
  async startVLPlayerKitPictureInPicture() {
    await playerOnScreen().element.requestPictureInPicture();
    return pictureInPicture(true);
  },
  async stopVLPlayerKitPictureInPicture() {
    if (document.pictureInPictureElement) await document.exitPictureInPicture();
    return pictureInPicture(false);
  },
  getVLPlayerKitState: async () => present?.state ?? {},
  pauseVLPlayerKitForExternalPlayback: async () => playerOnScreen().handOver(),
  async resumeVLPlayerKitAfterExternalPlayback(handoff) {
    const { generation, resumePositionMs, resumePaused } = handoff as VLPlayerKitExternalPlaybackHandoff & {
      resumePositionMs: number | null;
      resumePaused: boolean;
    };
    playerOnScreen().takeBack(generation, resumePositionMs, resumePaused);
  },
  teardownVLPlayerKit: async () => present?.stop(),
  onStateChange(run) {
    listeners.add(run);
    return () => void listeners.delete(run);
  },
};
