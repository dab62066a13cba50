/*
 * Collects the mounted elements behind a list of refs into state, because a ref that fills does
 * not itself cause a render.
 */
import { type RefObject, useEffect, useState } from 'react';
import { isTV } from '../../core/device/runtimePlatform';
import { clock } from '../../native/clock';
import type { TvElement } from '../../ui/ui';

const LATE_MOUNT_MS = 80;

/** The mounted ones of these elements, for a focus guide that leads to them; none while there is no such element. */
export function useTVFocusGuideDestinations(
  refs: readonly RefObject<TvElement | null>[],
  enabled = true,
): TvElement[] | undefined {
  const [destinations, setDestinations] = useState<TvElement[]>();
  useEffect(() => {
    if (!enabled || !isTV) return setDestinations(undefined);
    const resolve = () => {
      const mounted = refs.flatMap(({ current }) => (current ? [current] : []));
      setDestinations((known) => {
        const isSame =
          known?.length === mounted.length && known.every((element, index) => element === mounted[index]);
        // Handing back the known array lets React skip the render.
        if (isSame) return known;
        return mounted.length > 0 ? mounted : undefined;
      });
    };
    resolve();
    // Elements may mount after this effect, so the refs are read again in the next frame and after
    // 80 ms. A new refs array starts this over, so callers should keep theirs stable.
    const stops = [clock.nextFrame(resolve), clock.setTimer(resolve, LATE_MOUNT_MS)];
    return () => {
      for (const stop of stops) stop();
    };
  }, [refs, enabled]);
  return destinations;
}
