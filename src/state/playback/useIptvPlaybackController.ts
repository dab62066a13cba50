import { useEffect, useMemo, useState, useSyncExternalStore } from 'react';
import type { IPTVPlaybackValue } from '../contexts/contextValues';
import { PlaybackController, type ResolveStream } from './PlaybackController';

/** `resolveStream` must stay the same for the life of the caller. */
export function useIptvPlaybackController(resolveStream: ResolveStream): IPTVPlaybackValue {
  const [controller] = useState(() => new PlaybackController(resolveStream));
  const published = useSyncExternalStore(controller.published.subscribe, controller.published.get);
  useEffect(() => () => controller.unmount(), [controller]);
  return useMemo(() => ({ ...controller, ...published }), [controller, published]);
}
