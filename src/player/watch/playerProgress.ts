import type { PlaybackProgress } from '../media/PlaybackProgress';
import { isSeekableDuration } from './resolvePlayerCanSeek';

interface PlayerProgress extends PlaybackProgress {
  canSeek: boolean;
}

/** Played to its end: it rests there, and begins anew. */
export const isCompletedPlayerProgress = ({ canSeek, currentTime, duration }: PlayerProgress): boolean =>
  canSeek && duration > 0 && currentTime >= duration;

/** A place that people can come back to. */
export const shouldPersistPlayerProgress = ({ canSeek, currentTime, duration }: PlayerProgress): boolean =>
  canSeek && currentTime > 0 && isSeekableDuration(duration);
