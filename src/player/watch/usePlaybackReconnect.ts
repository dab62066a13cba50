import { useEffect, useState, useSyncExternalStore } from 'react';
import { clock } from '../../native/clock';
import { useNewest } from '../../tv/useNewest';
import type { PlaybackError } from './playbackErrors';
import { ReconnectPolicy, STALL_TICK_MS, type WatchedPlayback } from './ReconnectPolicy';

export interface PlaybackReconnectInput extends WatchedPlayback {
  /** It has given up. */
  onPlaybackFailed(error: PlaybackError): void;
}

/** Follows playback, and starts it again when it breaks. */
export function usePlaybackReconnect(input: PlaybackReconnectInput) {
  const { isFocused, isPaused, streamId, streamUrl, nativeLiveReconnect } = input;
  const newest = useNewest(input);
  const [policy] = useState(() => new ReconnectPolicy((error) => newest.current.onPlaybackFailed(error)));
  const published = useSyncExternalStore(policy.published.subscribe, policy.published.get);
  useEffect(() => {
    policy.follow({ isFocused, isPaused, streamId, streamUrl, nativeLiveReconnect });
    if (isFocused && !isPaused && streamId) return clock.setRepeating(policy.lookForStall, STALL_TICK_MS);
  }, [policy, isFocused, isPaused, streamId, streamUrl, nativeLiveReconnect]);
  useEffect(() => policy.clearReconnectTimer, [policy]);

  const { reportProgress, resetForNewStream, scheduleReconnect, clearReconnectTimer } = policy;
  const { setPlaybackFailed, setPlaybackPlaying, retryNow } = policy;
  return {
    ...published,
    reportProgress,
    resetForNewStream,
    scheduleReconnect,
    clearReconnectTimer,
    setPlaybackFailed,
    setPlaybackPlaying,
    retryNow,
  };
}

export type PlaybackReconnect = ReturnType<typeof usePlaybackReconnect>;

/** Whether the player connects this live stream again by itself. */
export function ownsNativeLiveReconnect(input: {
  supportsNativeLiveReconnect: boolean;
  isLive: boolean;
  streamUrl: string;
}): boolean {
  return input.supportsNativeLiveReconnect && input.isLive && /^https?:\/\//i.test(input.streamUrl);
}
