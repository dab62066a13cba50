import { useSyncExternalStore } from 'react';
import type { PlayerRouteParams } from '../../core/routeParams';
import { useIPTVPlayback } from '../../state';
import { usePlaybackChannelWindow } from '../live/usePlaybackChannelWindow';
import { resolvePlayerCanSeek } from '../watch/resolvePlayerCanSeek';
import type { PublishedProgress } from './usePlaybackState';
import { usePlayerReturn } from './usePlayerReturn';

/** What plays: the stream, its place among the channels, and what it allows. */
export function usePlayedStream(params: PlayerRouteParams, progress: PublishedProgress) {
  const { currentStream: stream } = useIPTVPlayback();
  const window = usePlaybackChannelWindow(stream);
  const { channelIndexMap, playingId } = window;
  // The length decides only about streams of an unknown kind; a live one tells another length with every report.
  const canSeek = useSyncExternalStore(progress.subscribe, () =>
    resolvePlayerCanSeek({
      channelIds: channelIndexMap,
      duration: progress.get().duration,
      returnTab: params.returnTab,
      stream,
    }),
  );
  const duration = useSyncExternalStore(progress.subscribe, () => (canSeek ? progress.get().duration : 0));
  const isChannel = playingId !== undefined && channelIndexMap.has(playingId);
  return {
    ...window,
    ...usePlayerReturn({ params, currentStream: stream, ...window }),
    currentStream: stream,
    streamId: stream?.id ?? '',
    streamUrl: stream?.url ?? '',
    catchup: stream?.catchup ?? null,
    canSeek,
    /** Of what people can seek in. The player may not know that of a recording; 0 while nobody does. */
    playbackDuration: duration || stream?.catchup?.durationMs || 0,
    currentStreamIsChannel: isChannel,
    isLivePlayback: isChannel && !canSeek,
  };
}

export type PlayedStream = ReturnType<typeof usePlayedStream>;
