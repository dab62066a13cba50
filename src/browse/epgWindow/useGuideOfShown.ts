import { useCallback, useEffect, useRef } from 'react';
import type { LibraryChannel } from '../../library/libraryTypes';
import { clock } from '../../native/clock';
import { useIPTVGuide } from '../../state';
import { EpgWindowLoader } from './EpgWindowLoader';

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
  const { loadedEpg, loadEpgWindowForChannels: load } = useIPTVGuide();
  const cancel = useRef(() => {});
  useEffect(() => () => cancel.current(), []);
  // biome-ignore lint/correctness/useExhaustiveDependencies: a new guide takes the place of what a portal has told
  return useCallback(
    (channels) => {
      cancel.current();
      if (channels.length === 0) return;
      // It asks again where another television has the portal at the moment.
      const loader = new EpgWindowLoader();
      const stopTimer = clock.setTimer(() => {
        // Of what has been, nobody asks for more here.
        const startMs = clock.now() + MINUTE_MS;
        loader.show({
          channels: channels.slice(0, MOST_CHANNELS),
          channelSignature: '',
          window: { startMs, endMs: startMs + HOUR_MS },
          revision: undefined,
          load,
        });
      }, STAY_MS);
      cancel.current = () => {
        stopTimer();
        loader.close();
      };
    },
    [loadedEpg, load],
  );
}
