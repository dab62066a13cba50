import { useEffect, useRef } from 'react';
import type { PanGestureViewProps } from '../../native/panGestureView';

interface LiveDrawerGestureInput {
  enabled: boolean;
  openChannels(): void;
  openCategories(): void;
}

const SHORTEST = 64;
const FLATNESS = 1.5;

/** A stroke over the picture: to the left it opens the channels, to the right their categories. */
export function useMobileLiveDrawerGesture(
  input: LiveDrawerGestureInput,
): Omit<PanGestureViewProps, 'children'> {
  const { enabled } = input;
  const counts = useRef(false);
  // biome-ignore lint/correctness/useExhaustiveDependencies: what began before a change was meant for something else
  useEffect(() => {
    counts.current = false;
  }, [enabled]);
  return {
    enabled,
    onBegin() {
      counts.current = enabled;
    },
    onEnd({ x, y }, hasSucceeded) {
      const isMeant = counts.current && hasSucceeded;
      counts.current = false;
      if (!isMeant || Math.abs(x) < SHORTEST || Math.abs(x) <= FLATNESS * Math.abs(y)) return;
      if (x < 0) input.openChannels();
      else input.openCategories();
    },
  };
}
