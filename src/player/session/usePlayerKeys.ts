import { useState } from 'react';
import { createTVRemoteNavigationSession } from '../../tv/remote/normalizeTVRemoteNavigationEvent';
import { useHardwareBack, useRemoteEvents } from '../../ui/ui';
import {
  handlePlayerRemoteEvent,
  type PlayerRemoteControls,
  type PlayerUnderRemote,
} from '../control/handlePlayerRemoteEvent';

/** The remote while the player fills the screen. */
export function usePlayerKeys(
  isFullscreen: boolean,
  player: PlayerUnderRemote,
  controls: PlayerRemoteControls,
  handleBack: () => void,
): void {
  const [session] = useState(createTVRemoteNavigationSession);
  useRemoteEvents((event) => handlePlayerRemoteEvent(event, session, player, controls));
  useHardwareBack(() => {
    handleBack();
    return true;
  }, isFullscreen);
}
