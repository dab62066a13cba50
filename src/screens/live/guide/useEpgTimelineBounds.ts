import { useEffect, useMemo, useRef, useState, useSyncExternalStore } from 'react';
import { getCatchupWindowMs } from '../../../library/catchup/catchupSupport';
import { type EpgTimeBounds, resolveEpgDisplayNowMs } from '../../../library/epgTimeline/epgTimeBounds';
import {
  getEpgTimelinePastHoursForViewport,
  getEpgTimelineViewportWidth,
  resolveEpgTimelineBounds,
} from '../../../library/epgTimeline/epgTimeline';
import type { LibraryChannel } from '../../../library/libraryTypes';
import { useIPTVGuide } from '../../../state';
import { useWindowFacts } from '../../../ui/ui';
import { useLiveClock } from '../useLiveClock';
import { GuideBounds } from './GuideBounds';
import type { Guide } from './guideContext';
import { limitGuideAxis } from './limitGuideAxis';

const HOUR_MS = 3_600_000;
/** What is on now has no recording yet, and few programmes are longer. */
const MOST_UNRECORDED_MS = 6 * HOUR_MS;

const isOfPortal = ({ playbackLocator }: LibraryChannel) => playbackLocator?.source === 'stalker-api';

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
    const maxCatchupMs = channels.reduce((most, channel) => Math.max(most, getCatchupWindowMs(channel)), 0);
    const maxCatchupHours = Math.ceil(maxCatchupMs / HOUR_MS);
    const common = {
      nowMs: hourMs,
      archivePastHours: maxCatchupHours,
      defaultPastHours: getEpgTimelinePastHoursForViewport({
        pixelsPerMinute: sizes.pixelsPerMinute,
        viewportWidth: getEpgTimelineViewportWidth(width, sizes.channelWidth),
        anchorFraction: 0.5,
        basePastHours: 3,
        maxCatchupHours,
      }),
      defaultFutureHours: 24,
    };
    const stored = resolveEpgTimelineBounds({ ...common, storedBounds, epg });
    // Of some channels nothing is known but their recordings, which come while somebody looks at them.
    const isArchive =
      maxCatchupMs > 0 && stored.endMs < hourMs + HOUR_MS && stored.endMs > hourMs - MOST_UNRECORDED_MS;
    const tomorrowMs = hourMs + common.defaultFutureHours * HOUR_MS;
    // That of some portals begins with what comes next, and the rest only comes while somebody looks at it: what they told for
    // the last days is no guide that has run out.
    const endMs = channels.some(isOfPortal) ? Math.max(stored.endMs, tomorrowMs) : stored.endMs;
    const known = {
      ...stored,
      startMs: Math.min(stored.startMs, hourMs),
      endMs: isArchive ? tomorrowMs : endMs,
    };
    const limited = limitGuideAxis(known, hourMs);
    return {
      axis: limited ?? limitGuideAxis(resolveEpgTimelineBounds({ ...common, epg: {} }), hourMs),
      bounds: limited && known.source !== 'default' && !isArchive ? known : null,
    };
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
