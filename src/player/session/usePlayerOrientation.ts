import { useEffect } from 'react';
import { isIOS } from '../../core/device/runtimePlatform';
import { orientation } from '../../native/orientation';
import { requestVLPlayerKitInterfaceOrientation } from '../surface/playerKitCalls';

async function turnFreely(): Promise<void> {
  if (isIOS) await requestVLPlayerKitInterfaceOrientation('default');
  await orientation?.unlock();
}

/** A phone may be turned while the player fills its screen. The rest of the app stands upright, but on an iPhone. */
export function usePlayerOrientation(isFullscreen: boolean): void {
  useEffect(() => {
    if (!orientation || !isFullscreen) return;
    turnFreely().catch(() => {});
    return () => void (isIOS ? turnFreely() : orientation?.lockPortraitUp())?.catch(() => {});
  }, [isFullscreen]);
}
