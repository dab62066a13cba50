import {
  type ReactNode,
  useCallback,
  useEffect,
  useLayoutEffect,
  useMemo,
  useRef,
  useState,
  useSyncExternalStore,
} from 'react';
import { useIPTVLibraryAccess, useIPTVParental, useIPTVPlayback } from '../../state';
import { playerPresentation } from '../../state/playback/playerPresentation';
import { type ManagedPlayerSession, ManagedPlayerSessionContext } from './ManagedPlayerSession';
import { useAdultRouteGuard } from './useAdultRouteGuard';
import { usePlayerRoute } from './usePlayerRoute';
import { useProtectedPlaybackGuard } from './useProtectedPlaybackGuard';

/** Stands around the stack and the player, and keeps them in step with the stream that plays. */
export function PlayerSessionProvider({ children }: { children: ReactNode }) {
  const presentation = useSyncExternalStore(playerPresentation.subscribe, playerPresentation.getSnapshot);
  const playback = useIPTVPlayback();
  const { currentStream, stopStream } = playback;

  const sourceKey = currentStream && JSON.stringify([currentStream.providerId ?? null, currentStream.id]);
  // Before anything of the new stream is drawn: the session's revision rises with it.
  useLayoutEffect(() => {
    playerPresentation.dispatch(sourceKey ? { type: 'source', key: sourceKey } : { type: 'stop' });
  }, [sourceKey]);
  useEffect(() => () => playerPresentation.dispatch({ type: 'stop' }), []);

  const route = usePlayerRoute(stopStream);
  const { isAdultUnlocked, lockedChannels } = useIPTVParental();
  const { resolveAdultContent } = useIPTVLibraryAccess();
  useAdultRouteGuard({ isAdultUnlocked, resolveAdultContent });
  useProtectedPlaybackGuard({ ...playback, isAdultUnlocked, lockedChannels, resolveAdultContent });

  const back = useBackHandlerSlot();
  const [miniPlayerControlsFocused, setMiniPlayerControlsFocused] = useState(false);
  const { isRouteFocused, isRouteTransitionReady, reportRouteTransition } = route;
  const session = useMemo<ManagedPlayerSession>(
    () => ({
      presentation,
      isRouteFocused,
      isRouteTransitionReady,
      reportRouteTransition,
      ...back,
      miniPlayerControlsFocused,
      setMiniPlayerControlsFocused,
    }),
    [
      presentation,
      isRouteFocused,
      isRouteTransitionReady,
      reportRouteTransition,
      back,
      miniPlayerControlsFocused,
    ],
  );
  return <ManagedPlayerSessionContext value={session}>{children}</ManagedPlayerSessionContext>;
}

function useBackHandlerSlot() {
  const slot = useRef<(() => void) | null>(null);
  const registerBackHandler = useCallback((handler: () => void) => {
    slot.current = handler;
    return () => {
      if (slot.current === handler) slot.current = null;
    };
  }, []);
  return useMemo(
    () => ({ registerBackHandler, handleRouteBack: () => slot.current?.() }),
    [registerBackHandler],
  );
}
