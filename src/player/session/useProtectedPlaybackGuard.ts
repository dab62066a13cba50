import { useEffect, useRef } from 'react';
import type {
  IPTVLibraryAccessValue,
  IPTVParentalValue,
  IPTVPlaybackValue,
} from '../../state/contexts/contextValues';
import { getProtectedItem } from '../../state/playback/getProtectedItem';
import { playerPresentation } from '../../state/playback/playerPresentation';
import { rootNavigation } from '../../ui/ui';
import { resetToHome } from './resetToHome';

interface PlaybackGuard
  extends Pick<
      IPTVPlaybackValue,
      'currentStream' | 'stopStream' | 'playbackSessionGeneration' | 'getPlaybackSessionGeneration'
    >,
    Pick<IPTVParentalValue, 'isAdultUnlocked' | 'lockedChannels'>,
    Pick<IPTVLibraryAccessValue, 'resolveAdultContent'> {}

/** Ends what may not be watched, from wherever it was started, and leads home without a word. */
export function useProtectedPlaybackGuard(input: PlaybackGuard): void {
  const { currentStream, stopStream, playbackSessionGeneration, getPlaybackSessionGeneration } = input;
  const { isAdultUnlocked, lockedChannels, resolveAdultContent } = input;
  const stoppedGeneration = useRef<number>(undefined);
  useEffect(() => {
    if (!currentStream || stoppedGeneration.current === playbackSessionGeneration) return;
    let isCurrent = true;
    const revision = playerPresentation.getRevision();
    const route = rootNavigation.isReady() ? rootNavigation.getCurrentRoute() : undefined;
    const stop = () => {
      const isSameSession =
        getPlaybackSessionGeneration() === playbackSessionGeneration &&
        playerPresentation.getRevision() === revision;
      if (!isCurrent || !isSameSession) return;
      stoppedGeneration.current = playbackSessionGeneration;
      playerPresentation.dispatch({ type: 'stop' });
      stopStream();
      if (route?.name === 'Player') resetToHome(route.key);
    };

    const item = getProtectedItem(currentStream);
    if ((lockedChannels as readonly string[]).includes(item.id)) stop();
    else if (!isAdultUnlocked) {
      resolveAdultContent(item)
        .catch(() => currentStream.isAdult === true)
        .then((isAdult) => isAdult && stop());
    }
    return () => {
      isCurrent = false;
    };
  }, [
    currentStream,
    stopStream,
    playbackSessionGeneration,
    getPlaybackSessionGeneration,
    isAdultUnlocked,
    lockedChannels,
    resolveAdultContent,
  ]);
}
