import { useCallback, useEffect, useEffectEvent, useState } from 'react';
import { playerPresentation } from '../../state/playback/playerPresentation';
import { rootNavigation } from '../../ui/ui';

function getPlayerRouteKey(): string | null {
  const route = rootNavigation.isReady() ? rootNavigation.getCurrentRoute() : undefined;
  return route?.name === 'Player' ? route.key : null;
}

/** Follows whether the player's route is on top. When something else took it away, the playback ends with it. */
export function usePlayerRoute(stopStream: () => void) {
  const [routeKey, setRouteKey] = useState<string | null>(null);
  const [readyKey, setReadyKey] = useState<string | null>(null);

  const leave = useEffectEvent(() => {
    const { mode, externalPlaybackActive } = playerPresentation.getSnapshot();
    playerPresentation.dispatch({ type: 'leave' });
    if (mode === 'fullscreen' && !externalPlaybackActive) stopStream();
    // Back from what was opened above the player would lead to its empty place.
    const { routes } = rootNavigation.getRootState();
    const others = routes.filter(({ name }) => name !== 'Player');
    if (others.length < routes.length) rootNavigation.resetRoot({ index: others.length - 1, routes: others });
  });
  useEffect(() => {
    let wasOnTop = false;
    const follow = () => {
      if (!rootNavigation.isReady()) return;
      const key = getPlayerRouteKey();
      setRouteKey(key);
      const hasLeft = wasOnTop && !key;
      wasOnTop = key !== null;
      if (hasLeft) leave();
    };
    follow();
    return rootNavigation.onStateChange(follow);
  }, []);

  const reportRouteTransition = useCallback((key: string, isReady: boolean) => {
    if (getPlayerRouteKey() === key) setReadyKey(isReady ? key : null);
  }, []);
  return {
    isRouteFocused: routeKey !== null,
    isRouteTransitionReady: routeKey !== null && readyKey === routeKey,
    reportRouteTransition,
  };
}
