import type { Off } from '../../native/off';
import type { VLPlayerKitState } from '../../native/playerKit';
import { playerPresentation } from '../../state/playback/playerPresentation';
import { addVLPlayerKitStateListener, getVLPlayerKitState } from '../surface/playerKitCalls';

export interface DirectAirPlayFollower {
  logicalSessionRevision: number;
  /** Reports of an earlier stream come with a lower one. */
  playerSessionGeneration?: number;
  getPlaybackSessionGeneration(): number;
  isIOSMobile: boolean;
  /** Follows the end of AirPlay while the player is small, on an iPhone. */
  onSmallPlayerBack(): void;
  onActiveChange(isActive: boolean): void;
}

/** Tells whether the player kit shows the current stream on an AirPlay device. Another stream needs a new follower. */
export function followDirectAirPlay(follower: DirectAirPlayFollower): Off {
  const playbackSession = follower.getPlaybackSessionGeneration();
  let latest: { generation: number; isActive: boolean } | undefined;
  let isStopped = false;

  function take(state: VLPlayerKitState): void {
    const { mode, logicalSessionRevision } = playerPresentation.getSnapshot();
    const { playerSessionGeneration: generation } = state;
    const floor = Math.max(latest?.generation ?? 0, follower.playerSessionGeneration ?? 0);
    if (isStopped || mode === 'hidden' || logicalSessionRevision !== follower.logicalSessionRevision) return;
    if (playbackSession !== follower.getPlaybackSessionGeneration() || (generation ?? 0) < floor) return;
    if (generation !== undefined && !(generation > 0 && generation < Number.POSITIVE_INFINITY)) return;

    const isActive = state.airPlayActive === true && state.airPlayMode === 'external-avplayer';
    const hasEnded = latest?.isActive === true && !isActive && latest.generation === (generation ?? 0);
    latest = { generation: generation ?? 0, isActive };
    if (hasEnded && follower.isIOSMobile && mode === 'mini') follower.onSmallPlayerBack();
    follower.onActiveChange(isActive);
  }

  const off = addVLPlayerKitStateListener(take);
  void getVLPlayerKitState().then((state) => {
    if (!latest) take(state);
  });
  return () => {
    isStopped = true;
    off();
    follower.onActiveChange(false);
  };
}
