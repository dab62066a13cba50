import { useEffect } from 'react';
import { remotePans } from '../../native/remotePans';

/** Strokes over the remote of an Apple TV become keys only while somebody asks for them. */
export function useTvOSPlayerPanGesture({ enabled }: { enabled: boolean }): void {
  useEffect(() => {
    if (!enabled) return;
    remotePans?.enable();
    return () => remotePans?.disable();
  }, [enabled]);
}
