import type { EpgTimeRange } from '../../../browse/epgWindow/epgWindowRecords';
import { isOfPortal } from '../../../browse/epgWindow/isOfPortal';
import { getCatchupWindowMs } from '../../../library/catchup/catchupSupport';
import type { EpgTimeBounds } from '../../../library/epgTimeline/epgTimeBounds';
import {
  getEpgTimelinePastHoursForViewport,
  resolveEpgTimelineBounds,
} from '../../../library/epgTimeline/epgTimeline';
import type { EpgRecord } from '../../../library/epgTypes';
import type { LibraryChannel } from '../../../library/libraryTypes';
import { limitGuideAxis } from './limitGuideAxis';

const HOUR_MS = 3_600_000;
/** What is on now has no recording yet, and few programmes are longer. */
const MOST_UNRECORDED_MS = 6 * HOUR_MS;

interface KnownGuide {
  nowMs: number;
  channels: readonly LibraryChannel[];
  /** Of what the database has of them. */
  storedBounds: { minStart: number; maxEnd: number } | null;
  /** The guide in memory, until these have been read. */
  epg: EpgRecord;
  pixelsPerMinute: number;
  viewportWidth: number;
}

export interface GuideReach {
  /** How far people can go. */
  axis: EpgTimeRange | null;
  /** For what time programmes are known: the guide shows none beyond it as now. */
  bounds: EpgTimeBounds | null;
}

export function resolveGuideReach(known: KnownGuide): GuideReach {
  const { nowMs, channels, storedBounds, epg, pixelsPerMinute, viewportWidth } = known;
  const maxCatchupMs = channels.reduce((most, channel) => Math.max(most, getCatchupWindowMs(channel)), 0);
  const maxCatchupHours = Math.ceil(maxCatchupMs / HOUR_MS);
  const common = {
    nowMs,
    archivePastHours: maxCatchupHours,
    defaultPastHours: getEpgTimelinePastHoursForViewport({
      ...{ pixelsPerMinute, viewportWidth, maxCatchupHours },
      anchorFraction: 0.5,
      basePastHours: 3,
    }),
    defaultFutureHours: 24,
  };
  const stored = resolveEpgTimelineBounds({ ...common, storedBounds, epg });
  // Of some channels nothing is known but their recordings, which come while somebody looks at them.
  const isArchive =
    maxCatchupMs > 0 && stored.endMs < nowMs + HOUR_MS && stored.endMs > nowMs - MOST_UNRECORDED_MS;
  const tomorrowMs = nowMs + common.defaultFutureHours * HOUR_MS;
  // That of some portals begins with what comes next, and the rest only comes while somebody looks at it: what they told for
  // the last days is no guide that has run out.
  const endMs = channels.some(isOfPortal) ? Math.max(stored.endMs, tomorrowMs) : stored.endMs;
  const bounds = { startMs: Math.min(stored.startMs, nowMs), endMs: isArchive ? tomorrowMs : endMs };
  const axis = limitGuideAxis(bounds, nowMs);
  return {
    axis: axis ?? limitGuideAxis(resolveEpgTimelineBounds({ ...common, epg: {} }), nowMs),
    bounds: axis && stored.source !== 'default' && !isArchive ? bounds : null,
  };
}
