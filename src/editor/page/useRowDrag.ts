import { type RefObject, useEffect, useEffectEvent, useState } from 'react';

interface Drag {
  key: string;
  /** The index of the row before which it would go. */
  gap: number;
}

/** Nearer than this to an edge of what is seen of it, the list moves along. */
const EDGE = 72;
const STEP = 14;
/** Less than this is a press. */
const START = 6;

/** Rows that follow a finger or the mouse by their handle. */
export function useRowDrag(
  listRef: RefObject<HTMLOListElement | null>,
  onDrop: (key: string, gap: number) => void,
): Drag | null {
  const [drag, setDrag] = useState<Drag | null>(null);
  const drop = useEffectEvent(onDrop);

  useEffect(() => {
    const list = listRef.current;
    if (!list) return;
    let held: { key: string; startY: number; isMoving: boolean } | null = null;
    let pointerY = 0;
    let frame = 0;

    const gapAt = (y: number) => {
      const rows = [...list.children];
      const index = rows.findIndex((row) => y < row.getBoundingClientRect().bottom);
      return index < 0 ? rows.length : index;
    };
    const follow = () => {
      if (!held?.isMoving) return;
      // The bar at the bottom lies over the list.
      const bottom = document.querySelector('footer')?.getBoundingClientRect().top ?? innerHeight;
      if (pointerY < EDGE) scrollBy(0, -STEP);
      else if (pointerY > bottom - EDGE) scrollBy(0, STEP);
      const next = { key: held.key, gap: gapAt(pointerY) };
      // A hundred rows are not drawn anew in every frame.
      setDrag((last) => (last?.key === next.key && last.gap === next.gap ? last : next));
      frame = requestAnimationFrame(follow);
    };
    const down = (event: PointerEvent) => {
      const handle = (event.target as Element).closest('.handle');
      const key = handle?.closest('li')?.dataset.key;
      if (held || !handle || key === undefined || event.button !== 0) return;
      handle.setPointerCapture(event.pointerId);
      held = { key, startY: event.clientY, isMoving: false };
    };
    const move = (event: PointerEvent) => {
      if (!held) return;
      pointerY = event.clientY;
      if (held.isMoving || Math.abs(pointerY - held.startY) < START) return;
      held.isMoving = true;
      follow();
    };
    // The handle takes the end of the way for a press.
    const swallow = (event: Event) => event.stopPropagation();
    const end = (event: PointerEvent) => {
      cancelAnimationFrame(frame);
      if (held?.isMoving) {
        list.addEventListener('click', swallow, { capture: true, once: true });
        setTimeout(() => list.removeEventListener('click', swallow, true));
      }
      if (held?.isMoving && event.type === 'pointerup') drop(held.key, gapAt(event.clientY));
      held = null;
      setDrag(null);
    };
    list.addEventListener('pointerdown', down);
    list.addEventListener('pointermove', move);
    list.addEventListener('pointerup', end);
    list.addEventListener('pointercancel', end);
    return () => {
      cancelAnimationFrame(frame);
      list.removeEventListener('pointerdown', down);
      list.removeEventListener('pointermove', move);
      list.removeEventListener('pointerup', end);
      list.removeEventListener('pointercancel', end);
    };
  }, [listRef]);
  return drag;
}
