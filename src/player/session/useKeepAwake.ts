import { useEffect } from 'react';
import { keepAwake } from '../../native/keepAwake';

const TAG = 'player-screen-playback';

/** The screen stays on while something plays. */
export function useKeepAwake(isPlaying: boolean): void {
  useEffect(() => {
    if (!keepAwake || !isPlaying) return;
    keepAwake.activate(TAG).catch(() => {});
    return () => void keepAwake?.deactivate(TAG).catch(() => {});
  }, [isPlaying]);
}
