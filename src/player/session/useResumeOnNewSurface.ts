import { type RefObject, useEffect, useEffectEvent, useRef } from 'react';
import type { ResumeSeek } from '../watch/usePlayerPlaybackEntryController';
import type { PlaybackState } from './usePlaybackState';

interface NewSurfaceInput
  extends Pick<
    PlaybackState,
    | 'pendingSeekTime'
    | 'setPendingSeekTime'
    | 'currentTimeRef'
    | 'playbackDurationRef'
    | 'setPlaybackProgress'
  > {
  surfaceKey: string;
  streamId: string;
  canSeek: boolean;
  initialResumeSeekRef: RefObject<ResumeSeek | null>;
}

/** Where playback goes on: a position chosen and not sent yet counts, and past the end it begins again. */
export function resolveKeptPosition(positionMs: number, durationMs: number): number {
  return durationMs > 0 && positionMs >= durationMs ? 0 : positionMs;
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
    const { pendingSeekTime, currentTimeRef, playbackDurationRef } = input;
    const kept = resolveKeptPosition(pendingSeekTime ?? currentTimeRef.current, playbackDurationRef.current);
    currentTimeRef.current = kept;
    input.setPlaybackProgress((progress) => ({ ...progress, currentTime: kept }));
    input.setPendingSeekTime(undefined);
    input.initialResumeSeekRef.current = kept > 0 ? { streamId, position: kept } : null;
  });
  // biome-ignore lint/correctness/useExhaustiveDependencies: each of these makes a new surface
  useEffect(() => resume(), [surfaceKey, streamId]);
}
