import { useEffect, useEffectEvent } from 'react';
import { useIPTVPlayback } from '../../state';
import { playerPresentation } from '../../state/playback/playerPresentation';
import type { PlayerPresentationState } from '../../state/playback/transitionPlayerPresentation';
import { rootNavigation } from '../../ui/ui';
import type { PlayerOverlayController } from '../control/usePlayerOverlayController';
import { resetToHome } from './resetToHome';
import { useFinalPositionSave } from './useFinalPositionSave';
import type { PlaybackState } from './usePlaybackState';
import type { PlaybackSurface } from './usePlaybackSurface';
import type { PlayedStream } from './usePlayedStream';
import { usePlayerExitController } from './usePlayerExitController';

interface DepartureInput {
  state: PlaybackState;
  played: Pick<PlayedStream, 'canSeek' | 'catchup' | 'getReturn'>;
  surface: Pick<PlaybackSurface, 'placeKey' | 'noteEntry' | 'stopPlaybackSurface'>;
  overlay: Pick<PlayerOverlayController, 'setShowOverlay' | 'showOverlayWithActivity'>;
  presentation: Pick<PlayerPresentationState, 'allowRouteRemoval'>;
  isFullscreen: boolean;
  playsElsewhere: boolean;
}

/** Leaving the player, shrinking it to a corner, and bringing it back from there. */
export function useDeparture(input: DepartureInput) {
  const { state, played, surface, overlay, presentation } = input;
  const { currentStream, stopStream } = useIPTVPlayback();
  const savePosition = useFinalPositionSave(state, played.canSeek, surface, played.catchup?.durationMs);
  const endPlayback = () => {
    // After the stop it would be gone.
    savePosition();
    surface.stopPlaybackSurface();
    playerPresentation.dispatch({ type: 'stop' });
    stopStream();
  };
  const exit = usePlayerExitController({
    isFocused: input.isFullscreen,
    preservePlaybackOnExit: input.playsElsewhere,
    routeRemovalAllowed: presentation.allowRouteRemoval,
    videoPlayerRef: state.videoPlayerRef,
    getReturn: played.getReturn,
    onFocus: () => state.setPlaybackSurfaceActive(true),
    onMinimize() {
      overlay.setShowOverlay(false);
      playerPresentation.dispatch({ type: 'minimize' });
    },
    savePosition,
    endPlayback,
  });
  const endWithTheApp = useEffectEvent(endPlayback);
  useEffect(() => () => endWithTheApp(), []);
  const { allowPlayerRemove } = exit;
  // A provider that is removed takes what plays along, and would leave people in front of nothing.
  const isEmpty = currentStream === null;
  const leaveEmptyScreen = useEffectEvent(() => {
    const route = rootNavigation.isReady() ? rootNavigation.getCurrentRoute() : undefined;
    if (route?.name === 'Player' && !allowPlayerRemove) resetToHome(route.key);
  });
  useEffect(() => {
    if (isEmpty) leaveEmptyScreen();
  }, [isEmpty]);
  useEffect(
    () => playerPresentation.dispatch({ type: 'route-removal', allowed: allowPlayerRemove }),
    [allowPlayerRemove],
  );
  return {
    ...exit,
    restorePlayer(): void {
      playerPresentation.restore(rootNavigation);
      overlay.showOverlayWithActivity();
    },
    closeMiniPlayer: endPlayback,
  };
}
