import { useCallback, useEffect, useRef } from 'react';
import type { LibraryChannel } from '../../library/libraryTypes';
import { clock } from '../../native/clock';
import { useIPTVGuide } from '../../state';

const MINUTE_MS = 60_000;
const HOUR_MS = 60 * MINUTE_MS;
/** Nobody reads what he passes. */
const STAY_MS = 800;
const MOST_CHANNELS = 12;

/**
 * Many portals tell the guide of one channel at a time. Those that stay in view are asked for theirs, which is among what is
 * on now as soon as it has come.
 */
export function useGuideOfShown(): (channels: readonly LibraryChannel[]) => void {
  const { loadEpgWindowForChannels } = useIPTVGuide();
  const cancel = useRef(() => {});
  useEffect(() => () => cancel.current(), []);
  return useCallback(
    (channels) => {
      cancel.current();
      if (channels.length === 0) return;
      const left = new AbortController();
      const stopTimer = clock.setTimer(() => {
        // Of what has been, nobody asks for more here.
        const soon = clock.now() + MINUTE_MS;
        const shown = channels.slice(0, MOST_CHANNELS);
        loadEpgWindowForChannels(shown, soon, soon + HOUR_MS, { signal: left.signal }).catch(() => {});
      }, STAY_MS);
      cancel.current = () => {
        stopTimer();
        left.abort();
      };
    },
    [loadEpgWindowForChannels],
  );
}
