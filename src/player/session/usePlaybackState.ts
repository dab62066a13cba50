import { type SetStateAction, useRef, useState } from 'react';
import { createPublishedValue, type PublishedValue } from '../../core/publishedValue';
import type { NativePlaybackErrors } from '../backend/usePlayerBackendFallback';
import type { PlaybackProgress } from '../media/PlaybackProgress';
import type { VideoMetadata } from '../media/VideoMetadata';
import type { VideoPlayerHandle } from '../surface/VideoPlayerHandle';
import type { PartSearch, RecordingPart } from '../watch/findRecordingPart';

/** Most of the player shows no position, so nothing is drawn anew with it but what follows it. */
export type PublishedProgress = PublishedValue<PlaybackProgress>;

/** What is known of the running playback. All times are milliseconds. */
export function usePlaybackState(streamId?: string) {
  const [isPaused, setIsPaused] = useState(false);
  /** Each new value is one seek of the surface. */
  const [seekTime, setSeekTime] = useState<number>();
  /** What plays of a recording whose own address does not lead to the place; each has another number. */
  const [recordingPart, setRecordingPart] = useState<
    (RecordingPart & PartSearch & { number: number }) | null
  >(null);
  const [soughtStreamId, setSoughtStreamId] = useState(streamId);
  // The next stream is drawn before it begins, and its surface would go to the place of this one.
  if (soughtStreamId !== streamId) {
    setSoughtStreamId(streamId);
    setSeekTime(undefined);
    setRecordingPart(null);
  }
  /** Being chosen, and shown as the position already. */
  const [pendingSeekTime, setPendingSeekTime] = useState<number>();
  const [videoMetadata, setVideoMetadata] = useState<VideoMetadata | null>(null);
  const [playbackErrorMessage, setPlaybackErrorMessage] = useState<string | null>(null);
  /** False: the surface was stopped, or a player gives way to another. */
  const [playbackSurfaceActive, setPlaybackSurfaceActive] = useState(true);
  const [surfaceRestarts, setSurfaceRestarts] = useState(0);
  const [position] = useState(() => {
    const progress = createPublishedValue<PlaybackProgress>({ currentTime: 0, duration: 0 });
    return {
      progress,
      setPlaybackProgress: (next: SetStateAction<PlaybackProgress>) =>
        progress.set(typeof next === 'function' ? next(progress.get()) : next),
    };
  });
  const currentTimeRef = useRef(0);
  const lastPlaybackPositionSaveRef = useRef({ streamId: '', savedAt: 0 });
  return {
    /** For another stream: nothing of the one before counts any more. */
    beginAt(positionMs: number): void {
      setIsPaused(false);
      setPendingSeekTime(undefined);
      setVideoMetadata(null);
      setPlaybackErrorMessage(null);
      currentTimeRef.current = positionMs;
      lastPlaybackPositionSaveRef.current = { streamId: '', savedAt: 0 };
      position.progress.set({ currentTime: positionMs, duration: 0 });
    },
    isPaused,
    setIsPaused,
    seekTime,
    setSeekTime,
    recordingPart,
    setRecordingPart,
    pendingSeekTime,
    setPendingSeekTime,
    videoMetadata,
    setVideoMetadata,
    playbackErrorMessage,
    setPlaybackErrorMessage,
    playbackSurfaceActive,
    setPlaybackSurfaceActive,
    surfaceRestarts,
    restartSurface: () => setSurfaceRestarts((restarts) => restarts + 1),
    ...position,
    currentTimeRef,
    lastPlaybackPositionSaveRef,
    playerEngineSwitchInProgressRef: useRef(false),
    androidNativePlaybackErrorRef: useRef<NativePlaybackErrors>({ key: '', count: 0 }),
    videoPlayerRef: useRef<VideoPlayerHandle>(null),
  };
}

export type PlaybackState = ReturnType<typeof usePlaybackState>;
