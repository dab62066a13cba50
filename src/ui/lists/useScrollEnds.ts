import { type RefObject, useEffect, useEffectEvent } from 'react';

interface ScrollEnds {
  onDragEnd?(): void;
  /** After a drag, when the scroller has come to rest. */
  onRest?(): void;
}

/** Tells when a finger lets a scroller go, and when that comes to rest. */
export function useScrollEnds(scroller: RefObject<unknown>, ends: ScrollEnds): void {
  const tellDragEnd = useEffectEvent(() => ends.onDragEnd?.());
  const tellRest = useEffectEvent(() => ends.onRest?.());
  useEffect(() => {
    const view = scroller.current;
    if (!(view instanceof HTMLElement)) return;
    let wasDragged = false;
    const endDrag = () => {
      wasDragged = true;
      tellDragEnd();
    };
    const rest = () => {
      if (wasDragged) tellRest();
      wasDragged = false;
    };
    view.addEventListener('touchend', endDrag, { passive: true });
    view.addEventListener('scrollend', rest, { passive: true });
    return () => {
      view.removeEventListener('touchend', endDrag);
      view.removeEventListener('scrollend', rest);
    };
  }, [scroller]);
}
