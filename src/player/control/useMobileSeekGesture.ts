import { useRef } from 'react';
import type { GestureResponderEvent, LayoutChangeEvent } from '../../ui/ui';

/**
 * The handlers of a seek bar under a finger. `onSeek` gets the place as a share of the bar, which lies outside 0 to 1
 * beside it, and whether the finger has left.
 */
export function useMobileSeekGesture(onSeek: (ratio: number, hasEnded: boolean) => void) {
  const width = useRef(0);
  /** Where the bar lay when the finger came; the finger may wander over other elements. */
  const drag = useRef<{ left: number; width: number } | null>(null);
  const tell = ({ nativeEvent }: GestureResponderEvent, hasEnded: boolean) => {
    if (drag.current && drag.current.width > 0)
      onSeek((nativeEvent.pageX - drag.current.left) / drag.current.width, hasEnded);
  };
  return {
    onLayout: ({ nativeEvent }: LayoutChangeEvent) => {
      width.current = nativeEvent.layout.width;
    },
    onStartShouldSetResponder: () => true,
    onResponderGrant: (event: GestureResponderEvent) => {
      const { pageX, locationX } = event.nativeEvent;
      drag.current = { left: pageX - locationX, width: width.current };
      tell(event, false);
    },
    onResponderMove: (event: GestureResponderEvent) => tell(event, false),
    onResponderRelease: (event: GestureResponderEvent) => {
      tell(event, true);
      drag.current = null;
    },
    onResponderTerminate: () => {
      drag.current = null;
    },
  };
}
