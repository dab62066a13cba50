import { useRef } from 'react';
import { isTV } from '../../../core/device/runtimePlatform';
import type { Guide } from './guideContext';

/** By touch the hours move sideways with the finger; up and down is the list's own. */
export function useTimelineDrag({ view, scrollX }: Guide) {
  const from = useRef<{ pointerX: number; scrollX: number } | null>(null);
  if (isTV) return {};
  const end = () => {
    from.current = null;
  };
  return {
    onPointerDown: ({ nativeEvent }: { nativeEvent: { clientX: number; pointerType: string } }) => {
      // The end of a drag with a mouse is a click on what lies under it.
      if (nativeEvent.pointerType !== 'mouse')
        from.current = { pointerX: nativeEvent.clientX, scrollX: scrollX.current };
    },
    onPointerMove: ({ nativeEvent }: { nativeEvent: { clientX: number } }) => {
      if (from.current) view.scrollTo(from.current.scrollX + from.current.pointerX - nativeEvent.clientX);
    },
    onPointerUp: end,
    onPointerCancel: end,
    onPointerLeave: end,
  };
}
