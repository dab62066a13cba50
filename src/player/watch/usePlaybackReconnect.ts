import { useEffect, useEffectEvent, useState, useSyncExternalStore } from 'react';
import { clock } from '../../native/clock';
import { ReconnectPolicy, STALL_TICK_MS, type WatchedPlayback } from './ReconnectPolicy';

export interface PlaybackReconnectInput extends WatchedPlayback {
  /** It has given up; the text is the player's own. */
  onPlaybackFailed(message: string): void;
}

/** Follows playback, and starts it again when it breaks. */
export function usePlaybackReconnect(input: PlaybackReconnectInput) {
  const { isFocused, isPaused, streamId, streamUrl, nativeLiveReconnect } = input;
  const tellFailure = useEffectEvent((message: string) => input.onPlaybackFailed(message));
  const [failures] = useState(() => ({ tell: (_message: string) => {} }));
  const [policy] = useState(() => new ReconnectPolicy((message) => failures.tell(message)));
  const published = useSyncExternalStore(policy.published.subscribe, policy.published.get);
  useEffect(() => {
    failures.tell = (message) => tellFailure(message);
  }, [failures]);
  useEffect(() => {
    policy.follow({ isFocused, isPaused, streamId, streamUrl, nativeLiveReconnect });
    if (isFocused && !isPaused && streamId) return clock.setRepeating(policy.lookForStall, STALL_TICK_MS);
  }, [policy, isFocused, isPaused, streamId, streamUrl, nativeLiveReconnect]);
  useEffect(() => policy.clearReconnectTimer, [policy]);

  const { reportProgress, resetForNewStream, scheduleReconnect, clearReconnectTimer } = policy;
  const { setPlaybackFailed, setPlaybackBuffering, setPlaybackPlaying, retryNow } = policy;
  return {
    ...published,
    reportProgress,
    resetForNewStream,
    scheduleReconnect,
    clearReconnectTimer,
    setPlaybackFailed,
    setPlaybackBuffering,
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
