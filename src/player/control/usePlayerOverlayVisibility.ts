import { useEffect, useEffectEvent } from 'react';
import type { PublishedValue } from '../../core/publishedValue';
import { clock } from '../../native/clock';

export interface OverlayVisibilityInput {
  showOverlay: boolean;
  setShowOverlay(isShown: boolean): void;
  overlayAutoHideSeconds: number;
  /** Each change begins the time anew. */
  activity: PublishedValue<number>;
  /** Playback is paused, a seek or a panel waits, or something beside the overlay is in use. */
  staysUp: boolean;
}

/** Hides the overlay when nobody has used it for a while. */
export function usePlayerOverlayVisibility(input: OverlayVisibilityInput): void {
  const { showOverlay, overlayAutoHideSeconds, activity, staysUp } = input;
  const hide = useEffectEvent(() => input.setShowOverlay(false));
  useEffect(() => {
    if (!showOverlay || staysUp) return;
    let cancel = () => {};
    const begin = () => {
      cancel();
      cancel = clock.setTimer(() => hide(), overlayAutoHideSeconds * 1000);
    };
    begin();
    const off = activity.subscribe(begin);
    return () => {
      off();
      cancel();
    };
  }, [showOverlay, staysUp, overlayAutoHideSeconds, activity]);
}
