import { useEffect, useMemo, useRef } from 'react';
import { navigateToPlayer, useEntrySources, useIPTVPlayback } from '../state';
import { useNavigation } from '../ui/ui';
import type { EntryPlaybackServices } from './createEntryPlayback';

/** The same object for as long as its functions are the same. */
export function useEntryPlaybackServices(isActive: boolean): EntryPlaybackServices {
  const { playStream } = useIPTVPlayback();
  const sources = useEntrySources();
  const navigation = useNavigation();
  // A provider may take seconds to say where an episode lies. Whoever has gone on by then is not pulled away.
  const isHere = useRef(isActive);
  useEffect(() => {
    isHere.current = isActive;
    return () => {
      isHere.current = false;
    };
  }, [isActive]);
  return useMemo(
    () => ({
      ...sources,
      playStream: (stream) => isHere.current && playStream(stream),
      openPlayer: (params) => navigateToPlayer(navigation, params),
      openDetails: (params) => isHere.current && navigation.navigate('MediaInfo', params),
    }),
    [sources, playStream, navigation],
  );
}
