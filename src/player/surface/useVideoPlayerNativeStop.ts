import { useCallback, useLayoutEffect, useRef } from 'react';
import { deviceFacts } from '../../native/deviceFacts';
import { strataTSPlayer } from '../../native/strataTSPlayer';
import {
  type NativeStopScope,
  runVideoPlayerNativeStopTeardown,
} from '../external/runVideoPlayerNativeStopTeardown';
import { teardownVLPlayerKit } from './playerKitCalls';

/** Releases the players behind a surface that has stopped, unless something else plays there by then. */
export function useVideoPlayerNativeStop(playbackIdentity: string) {
  const playback = useRef<{ release?: Promise<void> }>({});
  // biome-ignore lint/correctness/useExhaustiveDependencies: another playback has its own end
  useLayoutEffect(
    () => () => {
      playback.current = {};
    },
    [playbackIdentity],
  );
  return useCallback((scope: NativeStopScope = 'all'): Promise<void> => {
    const stopped = playback.current;
    const release = () =>
      runVideoPlayerNativeStopTeardown({
        ...strataTSPlayer,
        platformOS: deviceFacts.platformOS,
        scope,
        isCurrent: () => stopped === playback.current,
        teardownVLPlayerKit,
      });
    if (scope === 'owned') return release();
    stopped.release ??= release().finally(() => {
      stopped.release = undefined;
    });
    return stopped.release;
  }, []);
}
