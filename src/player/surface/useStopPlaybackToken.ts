import { type Ref, useImperativeHandle, useRef, useState } from 'react';
import type { VideoSurfaceHandle } from './VideoSurfaceHandle';

interface StoppableView {
  setNativeProps(props: { paused: boolean }): void;
}

/** For views that stop with each new token: what they take, and the surface's handle over it. */
export function useStopPlaybackToken(surface: Ref<VideoSurfaceHandle> | undefined) {
  const ref = useRef<StoppableView>(null);
  const [stopPlaybackToken, setStopPlaybackToken] = useState(0);
  useImperativeHandle(
    surface,
    () => ({
      stop() {
        // The token reaches the view with the next drawing; until then nobody should hear it.
        ref.current?.setNativeProps({ paused: true });
        setStopPlaybackToken((token) => token + 1);
      },
    }),
    [],
  );
  return { ref, stopPlaybackToken };
}
