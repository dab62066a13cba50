import { type RefObject, useEffect, useInsertionEffect, useRef } from 'react';

interface ScrollEnds {
  onDragEnd?(): void;
  /** After a drag, when the scroller has come to rest. */
  onRest?(): void;
}

/** Tells when a finger lets a scroller go, and when that comes to rest. */
export function useScrollEnds(scroller: RefObject<unknown>, ends: ScrollEnds): void {
  const newest = useRef(ends);
  useInsertionEffect(() => {
    newest.current = ends;
  });
  useEffect(() => {
    const view = scroller.current;
    if (!(view instanceof HTMLElement)) return;
    let wasDragged = false;
    const endDrag = () => {
      wasDragged = true;
      newest.current.onDragEnd?.();
    };
    const rest = () => {
      if (wasDragged) newest.current.onRest?.();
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
