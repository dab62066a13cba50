import { logger } from '../../core/logging/logger';
import type { LibraryKey } from '../../library/libraryTypes';
import { clock } from '../../native/clock';
import { useIPTVCollections } from '../../state';
import { shouldPersistPlayerProgress } from '../watch/playerProgress';
import type { PlaybackState } from './usePlaybackState';

/** Saves where people leave a film. A place that they have just chosen counts, though the film is not there yet. */
export function useFinalPositionSave(
  state: PlaybackState,
  canSeek: boolean,
  placeKey: LibraryKey | undefined,
): () => void {
  const { updatePlaybackPosition } = useIPTVCollections();
  return () => {
    const currentTime = state.pendingSeekTime ?? state.currentTimeRef.current;
    const { duration } = state.progress.get();
    if (!placeKey || !shouldPersistPlayerProgress({ canSeek, currentTime, duration })) return;
    state.lastPlaybackPositionSaveRef.current = { streamId: placeKey, savedAt: clock.now() };
    updatePlaybackPosition(placeKey, currentTime, duration).catch((error) =>
      logger.warn('[PlayerScreen] Failed to save final playback position', error),
    );
  };
}
