import { useEffect, useMemo, useRef, useState, useSyncExternalStore } from 'react';
import { type EpgTimeBounds, resolveEpgDisplayNowMs } from '../../../library/epgTimeline/epgTimeBounds';
import { getEpgTimelineViewportWidth } from '../../../library/epgTimeline/epgTimeline';
import type { LibraryChannel } from '../../../library/libraryTypes';
import { useIPTVGuide } from '../../../state';
import { useWindowFacts } from '../../../ui/ui';
import { useLiveClock } from '../useLiveClock';
import { GuideBounds } from './GuideBounds';
import type { Guide } from './guideContext';
import { resolveGuideReach } from './resolveGuideReach';

const HOUR_MS = 3_600_000;

/**
 * Lets people go as far as there are programmes or recordings, and gives the time that the guide shows as now: one that
 * has run out stands at its last programmes.
 */
export function useEpgTimelineBounds(
  channels: readonly LibraryChannel[],
  { view, sizes }: Guide,
  openedAt: number,
): number {
  const { epg, loadedEpg, getEpgBoundsForChannels } = useIPTVGuide();
  const clockMs = useLiveClock();
  // The guide may stay open for weeks. All day long it need not be measured more often.
  const hourMs = openedAt + Math.floor((clockMs - openedAt) / HOUR_MS) * HOUR_MS;
  const { width } = useWindowFacts();
  const [stored] = useState(() => new GuideBounds());
  const { revision, bounds: storedBounds } = useSyncExternalStore(stored.known.subscribe, stored.known.get);
  useEffect(() => {
    void stored.read(channels, epg, getEpgBoundsForChannels);
  }, [stored, channels, epg, getEpgBoundsForChannels]);

  const { axis, bounds } = useMemo(() => {
    const { pixelsPerMinute, channelWidth } = sizes;
    const viewportWidth = getEpgTimelineViewportWidth(width, channelWidth);
    return resolveGuideReach({ nowMs: hourMs, channels, storedBounds, epg, pixelsPerMinute, viewportWidth });
  }, [channels, epg, hourMs, storedBounds, sizes, width]);
  const nowMs = resolveEpgDisplayNowMs({ nowMs: clockMs, bounds });

  const shown = useRef<{ guide: unknown; bounds: EpgTimeBounds | null }>({ guide: null, bounds: null });
  useEffect(() => {
    if (axis) view.limit(axis);
    view.passTo(nowMs);
    // Until there is an answer about the new guide, these are half the old one's.
    if (revision !== epg) return;
    const before = shown.current;
    shown.current = { guide: loadedEpg, bounds };
    // A page of channels widens the guide too, and so does what a portal tells of them, but who looks for a channel keeps the
    // time. Its start also moves when somebody looks at recordings, since the provider is asked for their programmes then.
    if (loadedEpg !== before.guide && bounds?.endMs !== before.bounds?.endMs) view.returnToNow();
  }, [view, nowMs, axis, bounds, revision, epg, loadedEpg]);
  return nowMs;
}
