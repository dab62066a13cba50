import { useCallback, useEffect, useMemo, useRef } from 'react';
import type { PlayerRouteParams } from '../../core/routeParams';
import type { LibraryChannel } from '../../library/libraryTypes';
import type { PlaybackStream } from '../../library/playback/PlaybackStream';
import {
  type BackReturnState,
  buildPlayerBackReturnState,
  buildPlayerLiveReturnState,
  derivePlayerLastNavigationState,
  derivePlayerReturnState,
  type ReturnNavigationState,
} from './playerReturnState';

interface PlayerReturnInput {
  params: PlayerRouteParams;
  currentStream: PlaybackStream | null;
  channels: readonly LibraryChannel[];
  channelIndexMap: ReadonlyMap<string, number>;
}

const NOWHERE: ReturnNavigationState = { groupId: null, channelId: null, contentKey: null };

/** Remembers where the screens below go on, also when people change channels in the player. */
export function usePlayerReturn({ params, currentStream, channels, channelIndexMap }: PlayerReturnInput) {
  const returnTab = params.returnTab ?? 'channels';
  const lastNavigation = useRef(NOWHERE);
  const played = useMemo(
    () =>
      derivePlayerReturnState({
        returnTab,
        stream: currentStream,
        hasChannel: (id) => channelIndexMap.has(id),
      }),
    [returnTab, currentStream, channelIndexMap],
  );
  const opening = useRef(params);
  useEffect(() => {
    const previous = opening.current === params ? lastNavigation.current : NOWHERE;
    opening.current = params;
    lastNavigation.current = derivePlayerLastNavigationState({
      params,
      stream: currentStream,
      played,
      previous,
    });
  }, [params, currentStream, played]);

  const rememberLiveChannel = useCallback((channel: LibraryChannel, groupId?: string | null) => {
    lastNavigation.current = buildPlayerLiveReturnState(channel, groupId, lastNavigation.current);
  }, []);
  const getReturn = (): BackReturnState =>
    buildPlayerBackReturnState({
      channels,
      stream: currentStream,
      returnTab,
      currentChannelId: played.currentLiveChannelId,
      lastNavigation: lastNavigation.current,
    });
  return { returnTab, rememberLiveChannel, getReturn, getGroupTitle: () => lastNavigation.current.groupId };
}
