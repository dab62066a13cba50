import { timing } from '../../core/theme/designTokens';
import { clock } from '../../native/clock';
import type { Off } from '../../native/off';

/** Focus that only passes a tile leaves the preview alone. */
export const TV_PREVIEW_FOCUS_DWELL_MS = timing.normal;

export interface TvPreviewFocusScheduler {
  schedule(key: string, commit: (key: string) => void): void;
  /** Without a key whatever is pending; a key that is not pending changes nothing. */
  cancel(key?: string): void;
  commitImmediately(key: string, commit: (key: string) => void): void;
  /** Nothing commits afterwards. */
  dispose(): void;
}

export function createTvPreviewFocusScheduler(): TvPreviewFocusScheduler {
  let pendingKey: string | null = null;
  let stopTimer: Off = () => {};
  let disposed = false;
  const clear = () => {
    stopTimer();
    pendingKey = null;
  };
  return {
    schedule(key, commit) {
      clear();
      if (disposed) return;
      pendingKey = key;
      stopTimer = clock.setTimer(() => {
        pendingKey = null;
        commit(key);
      }, TV_PREVIEW_FOCUS_DWELL_MS);
    },
    cancel(key) {
      if (key === undefined || key === pendingKey) clear();
    },
    commitImmediately(key, commit) {
      clear();
      if (!disposed) commit(key);
    },
    dispose() {
      clear();
      disposed = true;
    },
  };
}
