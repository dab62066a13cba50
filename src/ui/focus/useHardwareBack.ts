import { useContext, useEffect, useEffectEvent, useMemo } from 'react';
import { FocusRootContext, remoteControl } from './remote';

let lastPlace = 0;

/**
 * Answers the back key; true ends the press. The newest handler is asked first. A handler keeps the place that it
 * got when it became enabled, so one that changes while a menu is open does not climb over it.
 */
export function useHardwareBack(handler: () => boolean, enabled = true): void {
  const root = useContext(FocusRootContext);
  const answer = useEffectEvent(handler);
  // Taken while rendering, where parents come first: of handlers that mount together the inner one is newer.
  const place = useMemo(() => {
    if (enabled) lastPlace += 1;
    return enabled ? lastPlace : 0;
  }, [enabled]);
  useEffect(() => {
    if (place) return remoteControl.handleBack(root, place, () => answer());
  }, [root, place]);
}
