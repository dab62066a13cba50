import { useEffect, useEffectEvent } from 'react';
import { logger } from '../../core/logging/logger';
import type { LibraryKey } from '../../library/libraryTypes';
import { clock } from '../../native/clock';
import { useIPTVCollections } from '../../state';
import { shouldPersistPlayerProgress } from '../watch/playerProgress';
import type { PlaybackState } from './usePlaybackState';
import type { PlaybackSurface } from './usePlaybackSurface';

/**
 * Saves where people leave a film, be it for another one that takes its place. A place that they have just chosen
 * counts, though the film is not there yet.
 */
export function useFinalPositionSave(
  state: PlaybackState,
  canSeek: boolean,
  { placeKey, noteEntry }: Pick<PlaybackSurface, 'placeKey' | 'noteEntry'>,
  /** Of the recording that plays; its player says none before the picture. */
  knownDuration: number | undefined,
): () => void {
  const { updatePlaybackPosition } = useIPTVCollections();
  const filmKey = canSeek ? placeKey : undefined;
  const save = (key = filmKey, known = knownDuration) => {
    const currentTime = state.pendingSeekTime ?? state.currentTimeRef.current;
    const duration = state.progress.get().duration || (known ?? 0);
    if (!key || !shouldPersistPlayerProgress({ canSeek: true, currentTime, duration })) return;
    state.lastPlaybackPositionSaveRef.current = { streamId: key, savedAt: clock.now() };
    noteEntry();
    updatePlaybackPosition(key, currentTime, duration).catch((error) =>
      logger.warn('[PlayerScreen] Failed to save final playback position', error),
    );
  };

  const giveWay = useEffectEvent((key: LibraryKey, known: number | undefined) => {
    // Whoever has stopped the film has saved it first, with a place that is forgotten by now.
    if (state.playbackSurfaceActive) save(key, known);
  });
  // Its stream has gone by then, and the next one has not begun: all but the key is still the film's.
  useEffect(() => (filmKey ? () => giveWay(filmKey, knownDuration) : undefined), [filmKey, knownDuration]);
  return () => save();
}
