import { useEffect, useEffectEvent, useRef } from 'react';
import { clock } from '../../native/clock';

/**
 * One frame after a drawer or menu has closed, its opener may take the focus back; not when it has been opened
 * again by then. The newest callback is asked.
 */
export function useClosedFocusReturn(isOpen: boolean, onClosed: (() => void) | undefined): void {
  const tellClosed = useEffectEvent(() => onClosed?.());
  const wasOpen = useRef(isOpen);
  useEffect(() => {
    const hasClosed = wasOpen.current && !isOpen;
    wasOpen.current = isOpen;
    if (hasClosed) return clock.nextFrame(() => tellClosed());
  }, [isOpen]);
}
