import { useEffect } from 'react';
import { keepAwake } from '../../native/keepAwake';
import { isPicturePlaying } from '../../state/playback/isPicturePlaying';

const TAG = 'player-screen-playback';

/** The screen stays on while something plays, and what comes by itself waits for it. */
export function useKeepAwake(isPlaying: boolean): void {
  useEffect(() => {
    isPicturePlaying.set(isPlaying);
    return () => isPicturePlaying.set(false);
  }, [isPlaying]);
  useEffect(() => {
    if (!keepAwake || !isPlaying) return;
    keepAwake.activate(TAG).catch(() => {});
    return () => void keepAwake?.deactivate(TAG).catch(() => {});
  }, [isPlaying]);
}
