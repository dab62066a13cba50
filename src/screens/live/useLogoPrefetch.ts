/*
 * Queues logo downloads for idle moments: the first 18 channels whenever the channel array
 * changes, then 12 from the index given to the returned callback. Each request cancels the one
 * still waiting, so quick scrolling leaves only the newest.
 */
import { useCallback, useEffect, useRef } from 'react';
import { prefetchImages } from '../../library/imagePrefetch';
import { clock } from '../../native/clock';
import type { LiveChannel } from './LiveChannelList';

const FIRST_COUNT = 18;
const VISIBLE_COUNT = 12;
const LATEST_MS = 750;

/** Fetches the logos that come next, while the list has nothing else to do. */
export function useLogoPrefetch(channels: readonly LiveChannel[]) {
  const cancel = useRef(() => {});
  const prefetch = useCallback((next: readonly LiveChannel[]) => {
    cancel.current();
    // Logos that do not begin with http become undefined and keep their place.
    const logos = next.map(({ logo }) => (logo?.startsWith('http') ? logo : undefined));
    cancel.current = clock.whenIdle(() => prefetchImages(logos), LATEST_MS);
  }, []);
  useEffect(() => prefetch(channels.slice(0, FIRST_COUNT)), [prefetch, channels]);
  useEffect(() => () => cancel.current(), []);
  return useCallback(
    ({ first }: { first: number }) => prefetch(channels.slice(first, first + VISIBLE_COUNT)),
    [prefetch, channels],
  );
}
