import { useEffect, useEffectEvent } from 'react';
import { deviceFacts } from '../../native/deviceFacts';

/**
 * What people ask of the browser's small window. Left alone, the browser would do it to the video, and the player would know
 * nothing of it. On a television such requests come as keys.
 */
export function usePlayRequests(isPaused: boolean, toggle: () => void): void {
  const answer = useEffectEvent(toggle);
  useEffect(() => {
    if (deviceFacts.isTV) return;
    // A film that has ended is not paused, and the browser plays it again by itself.
    const request = isPaused ? 'play' : 'pause';
    navigator.mediaSession?.setActionHandler(request, () => answer());
    return () => navigator.mediaSession?.setActionHandler(request, null);
  }, [isPaused]);
}
