import { type RefObject, type SetStateAction, useCallback, useSyncExternalStore } from 'react';
import { logger } from '../../core/logging/logger';
import type { PublishedValue } from '../../core/publishedValue';
import type { LibraryKey } from '../../library/libraryTypes';
import { clock } from '../../native/clock';
import { useIPTVCollections } from '../../state';
import { useNewest } from '../../tv/useNewest';
import { resolveClampedSeekTime } from '../control/usePlaybackSeek';
import type { PlaybackProgress } from '../media/PlaybackProgress';
import type { VideoMetadata } from '../media/VideoMetadata';
import { isCompletedPlayerProgress, shouldPersistPlayerProgress } from './playerProgress';
import type { ResumeSeek } from './usePlayerPlaybackEntryController';

const SAVE_EVERY_MS = 5000;
/** So long, and so far from its target, a seek to the last place may still be on its way. */
const RESUME_WAIT_MS = 5000;
const RESUME_TOLERANCE_MS = 1000;

export interface PlayerProgressInput {
  canSeek: boolean;
  streamId: string;
  /** Under which the place is saved. */
  placeKey: LibraryKey | undefined;
  /** Of the recording that plays; the player may not know it. */
  knownDuration: number | undefined;
  pendingSeekTime: number | undefined;
  initialResumeSeekRef: RefObject<ResumeSeek | null>;
  currentTimeRef: RefObject<number>;
  lastPlaybackPositionSaveRef: RefObject<{ streamId: string; savedAt: number }>;
  playerEngineSwitchInProgressRef: RefObject<boolean>;
  progress: PublishedValue<PlaybackProgress>;
  setPlaybackProgress(next: SetStateAction<PlaybackProgress>): void;
  setSeekTime(position: number): void;
  setVideoMetadata(next: SetStateAction<VideoMetadata | null>): void;
}

/** Takes in where playback is, remembers it for the next time, and leads a stream to where it was left. */
export function usePlayerProgressController(input: PlayerProgressInput) {
  const { updatePlaybackPosition } = useIPTVCollections();
  const newest = useNewest({ ...input, updatePlaybackPosition });
  const { canSeek, progress } = input;
  /** A film at its end is as good as paused. */
  const hasReachedEnd = useSyncExternalStore(progress.subscribe, () =>
    isCompletedPlayerProgress({ canSeek, ...progress.get() }),
  );

  /** Null when there is none, or when somebody has sent the stream elsewhere since. */
  const currentResumeSeek = useCallback((): ResumeSeek | null => {
    const { initialResumeSeekRef, streamId, canSeek, currentTimeRef } = newest.current;
    const resume = initialResumeSeekRef.current;
    if (resume?.streamId !== streamId) return null;
    const isWanted = canSeek && currentTimeRef.current === resume.position;
    if (!isWanted) initialResumeSeekRef.current = null;
    return initialResumeSeekRef.current;
  }, []);

  const handleVideoLoad = useCallback(
    (metadata: VideoMetadata) => {
      const { setSeekTime, setVideoMetadata, setPlaybackProgress } = newest.current;
      const resume = currentResumeSeek();
      if (resume && resume.seekIssuedAt === undefined) {
        resume.seekIssuedAt = clock.now();
        setSeekTime(resume.position);
      }
      // People may have chosen a place, and left, before the first report of the time.
      setPlaybackProgress((progress) =>
        withTime(progress, progress.currentTime, progress.duration || (metadata.durationMs ?? 0)),
      );
      setVideoMetadata((known) => (JSON.stringify(known) === JSON.stringify(metadata) ? known : metadata));
    },
    [currentResumeSeek],
  );

  const handlePlayerProgress = useCallback(
    (report: PlaybackProgress) => {
      const { canSeek, currentTimeRef, pendingSeekTime, playerEngineSwitchInProgressRef } = newest.current;
      const { currentTime } = report;
      const duration = report.duration > 0 ? report.duration : (newest.current.knownDuration ?? 0);
      const resume = currentResumeSeek();
      const isResuming = resume !== null && isOnItsWay(resume, currentTime, duration);
      if (resume && !isResuming) newest.current.initialResumeSeekRef.current = null;
      // A player that is being taken down reports 0 at last.
      const isTeardown =
        playerEngineSwitchInProgressRef.current && canSeek && currentTime <= 0 && currentTimeRef.current > 0;
      const isHeldBack = pendingSeekTime !== undefined || isResuming || isTeardown;
      if (!isHeldBack) currentTimeRef.current = currentTime;
      if (!isResuming && shouldPersistPlayerProgress({ canSeek, currentTime, duration }))
        save(newest.current, currentTime, duration);
      newest.current.setPlaybackProgress((progress) =>
        withTime(progress, isHeldBack ? progress.currentTime : currentTime, duration),
      );
    },
    [currentResumeSeek],
  );
  return { handleVideoLoad, handlePlayerProgress, hasReachedEnd };
}

/** The same value when it says nothing new, so that nothing is drawn. */
function withTime(progress: PlaybackProgress, currentTime: number, duration: number): PlaybackProgress {
  const isSame = progress.currentTime === currentTime && progress.duration === duration;
  return isSame ? progress : { currentTime, duration };
}

function isOnItsWay({ position, seekIssuedAt }: ResumeSeek, currentTime: number, duration: number): boolean {
  if (seekIssuedAt === undefined) return true;
  const target = resolveClampedSeekTime(position, 0, duration);
  return clock.now() - seekIssuedAt < RESUME_WAIT_MS && currentTime + RESUME_TOLERANCE_MS < target;
}

function save(
  input: Pick<PlayerProgressInput, 'placeKey' | 'lastPlaybackPositionSaveRef'> &
    Pick<ReturnType<typeof useIPTVCollections>, 'updatePlaybackPosition'>,
  position: number,
  duration: number,
): void {
  const { placeKey, lastPlaybackPositionSaveRef, updatePlaybackPosition } = input;
  if (!placeKey) return;
  const { streamId: savedKey, savedAt } = lastPlaybackPositionSaveRef.current;
  const now = clock.now();
  if (savedKey === placeKey && now - savedAt < SAVE_EVERY_MS) return;
  lastPlaybackPositionSaveRef.current = { streamId: placeKey, savedAt: now };
  updatePlaybackPosition(placeKey, position, duration).catch((error) =>
    logger.warn('[PlayerScreen] Failed to save playback position', error),
  );
}
