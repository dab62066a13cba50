import { useEffect, useState } from 'react';
import { playerPresentation } from '../../state/playback/playerPresentation';
import { rootNavigation } from '../../ui/ui';
import { setVLPlayerKitAirPlayEnabled } from '../surface/playerKitCalls';
import { followDirectAirPlay } from './followDirectAirPlay';

interface DirectAirPlayInput {
  /** The player is shown, and its kit can send the stream to AirPlay. */
  isEnabled: boolean;
  isIOSMobile: boolean;
  streamId: string;
  sourceUrl: string;
  logicalSessionRevision: number;
  getPlaybackSessionGeneration(): number;
}

/** True while the player kit shows the stream on an AirPlay device. */
export function useDirectAirPlay(input: DirectAirPlayInput): boolean {
  const { isEnabled, isIOSMobile, streamId, sourceUrl } = input;
  const { logicalSessionRevision, getPlaybackSessionGeneration } = input;
  const [isActive, setIsActive] = useState(false);

  useEffect(() => {
    if (!isEnabled) return;
    void setVLPlayerKitAirPlayEnabled(true);
    return () => void setVLPlayerKitAirPlayEnabled(false);
  }, [isEnabled]);

  // biome-ignore lint/correctness/useExhaustiveDependencies: another stream needs a new follower
  useEffect(() => {
    if (!isEnabled) return;
    return followDirectAirPlay({
      logicalSessionRevision,
      getPlaybackSessionGeneration,
      isIOSMobile,
      // It is back in the app, and so is the full picture.
      onSmallPlayerBack: () => playerPresentation.restore(rootNavigation),
      onActiveChange: setIsActive,
    });
  }, [isEnabled, isIOSMobile, streamId, sourceUrl, logicalSessionRevision, getPlaybackSessionGeneration]);

  return isActive;
}
