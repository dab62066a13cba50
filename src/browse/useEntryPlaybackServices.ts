import { useMemo } from 'react';
import { navigateToPlayer, useEntrySources, useIPTVPlayback } from '../state';
import { useNavigation } from '../ui/ui';
import type { EntryPlaybackServices } from './createEntryPlayback';

/** The same object for as long as its functions are the same. */
export function useEntryPlaybackServices(): EntryPlaybackServices {
  const { playStream } = useIPTVPlayback();
  const sources = useEntrySources();
  const navigation = useNavigation();
  return useMemo(
    () => ({
      ...sources,
      playStream,
      openPlayer: (params) => navigateToPlayer(navigation, params),
      openDetails: (params) => navigation.navigate('MediaInfo', params),
    }),
    [sources, playStream, navigation],
  );
}
