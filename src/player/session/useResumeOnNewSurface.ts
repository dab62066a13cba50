import { type RefObject, useEffect, useEffectEvent, useRef } from 'react';
import { isCompletedPlayerProgress } from '../watch/playerProgress';
import type { ResumeSeek } from '../watch/usePlayerPlaybackEntryController';
import type { PlaybackState } from './usePlaybackState';

interface NewSurfaceInput
  extends Pick<
    PlaybackState,
    'pendingSeekTime' | 'setPendingSeekTime' | 'currentTimeRef' | 'setPlaybackProgress'
  > {
  surfaceKey: string;
  streamId: string;
  canSeek: boolean;
  playbackDuration: number;
  initialResumeSeekRef: RefObject<ResumeSeek | null>;
}

/**
 * A reconnect, another try, another player and a fresh address all bring a new surface, which would begin a film at 0.
 * It goes on where the last one was.
 */
export function useResumeOnNewSurface(input: NewSurfaceInput): void {
  const { surfaceKey, streamId, canSeek } = input;
  const playedStreamId = useRef('');
  const resume = useEffectEvent(() => {
    // What a new stream begins with is up to its entry.
    const isSameStream = playedStreamId.current === streamId;
    playedStreamId.current = streamId;
    if (!isSameStream || !canSeek) return;
    const { pendingSeekTime, currentTimeRef, playbackDuration: duration } = input;
    // A position that is chosen and not sent yet counts.
    const currentTime = pendingSeekTime ?? currentTimeRef.current;
    const kept = isCompletedPlayerProgress({ canSeek, currentTime, duration }) ? 0 : currentTime;
    currentTimeRef.current = kept;
    input.setPlaybackProgress((progress) => ({ ...progress, currentTime: kept }));
    input.setPendingSeekTime(undefined);
    input.initialResumeSeekRef.current = kept > 0 ? { streamId, position: kept } : null;
  });
  // biome-ignore lint/correctness/useExhaustiveDependencies: each of these makes a new surface
  useEffect(() => resume(), [surfaceKey, streamId]);
}
