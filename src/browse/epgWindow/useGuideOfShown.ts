import { useCallback, useEffect, useRef } from 'react';
import { awaitGuides, isGuideAwaited } from '../../epg/channels/awaitedGuides';
import type { LibraryChannel } from '../../library/libraryTypes';
import { clock } from '../../native/clock';
import { useIPTVGuide } from '../../state';
import { EpgWindowLoader } from './EpgWindowLoader';
import { isOfPortal } from './isOfPortal';

const MINUTE_MS = 60_000;
const HOUR_MS = 60 * MINUTE_MS;
/** Nobody reads what he passes. */
const STAY_MS = 800;

/** By the id of a channel: until when nothing more is to come. An hour after an answer, its portal is asked once more. */
const answeredUntil = new Map<string, number>();
const isAnswered = (id: string) => clock.now() < (answeredUntil.get(id) ?? 0);

/** Of what has been, nobody asks for more here. */
function getNextHour() {
  const startMs = clock.now() + MINUTE_MS;
  return { startMs, endMs: startMs + HOUR_MS };
}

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
      const toCome = channels.filter((channel) => isOfPortal(channel) && !isAnswered(channel.id));
      const stopWaiting = awaitGuides(toCome.map(({ id }) => id));
      // It asks again where a portal has failed, or another television has it at the moment.
      const loader = new EpgWindowLoader();
      const stopFollowing = loader.loaded.subscribe(() => {
        // From here on, only those wait whose portal is being asked.
        stopWaiting();
        for (const { id } of toCome) if (!isGuideAwaited(id)) answeredUntil.set(id, clock.now() + HOUR_MS);
      });
      const stopTimer = clock.setTimer(() => {
        loader.show({
          channels,
          channelSignature: '',
          window: getNextHour(),
          revision: undefined,
          // It may be asked again hours later.
          load(again, _startMs, _endMs, options) {
            const { startMs, endMs } = getNextHour();
            return load(again, startMs, endMs, options);
          },
        });
      }, STAY_MS);
      cancel.current = () => {
        stopTimer();
        stopFollowing();
        loader.close();
        stopWaiting();
      };
    },
    [loadedEpg, load],
  );
}
