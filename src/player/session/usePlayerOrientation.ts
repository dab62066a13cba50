import { useEffect } from 'react';
import { orientation } from '../../native/orientation';

/** A phone may be turned while the player fills its screen. The rest of the app stands upright. */
export function usePlayerOrientation(isFullscreen: boolean): void {
  useEffect(() => {
    if (!orientation || !isFullscreen) return;
    orientation.unlock().catch(() => {});
    return () => void orientation?.lockPortraitUp().catch(() => {});
  }, [isFullscreen]);
}
