import { useMemo } from 'react';
import { createEntryPlayback } from '../../browse/createEntryPlayback';
import type { HomeTabId } from '../../core/routeParams';
import { navigateToPlayer, useIPTVLibraryAccess, useIPTVPlayback } from '../../state';
import { useNavigation } from '../../ui/ui';

export function useEntryPlayback(returnTab: HomeTabId) {
  const { playStream } = useIPTVPlayback();
  const { getChannelById, getMovieById } = useIPTVLibraryAccess();
  const navigation = useNavigation();
  return useMemo(
    () =>
      createEntryPlayback(
        { returnTab, leading: 'record' },
        {
          playStream,
          getChannelById,
          getMovieById,
          openPlayer: (params) => navigateToPlayer(navigation, params),
          openDetails: (params) => navigation.navigate('MediaInfo', params),
        },
      ),
    [returnTab, playStream, getChannelById, getMovieById, navigation],
  );
}
