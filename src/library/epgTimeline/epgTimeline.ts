/*
 * Does the arithmetic of the guide's timeline: the range of time it covers, the header slots for
 * the part in view, and the sizes and scroll offsets that go with them. The functions share no
 * state; the range from `resolveEpgTimelineBounds` can serve as the start and end that the header
 * is laid out from. Times are in milliseconds and lengths in pixels, tied together by
 * `pixelsPerMinute`.
 */
import type { EpgRecord } from '../epgTypes';
import { type EpgTimeBounds, getEpgRecordTimeBounds } from './epgTimeBounds';

const HOUR_MS = 3_600_000;

export interface EpgTimelineBounds extends EpgTimeBounds {
  source: 'stored' | 'memory' | 'default';
}

export interface EpgTimelineHeader {
  index: number;
  startMs: number;
  /** Pixels from the start of the timeline. */
  left: number;
  width: number;
  showDate: boolean;
}

function isPositive(value: number | undefined): value is number {
  return value !== undefined && Number.isFinite(value) && value > 0;
}

/** The time that the timeline shows: what is stored, else what is in memory, else a default around now. */
export function resolveEpgTimelineBounds({
  nowMs,
  archivePastHours,
  storedBounds,
  epg,
  channelKeys,
  defaultPastHours,
  defaultFutureHours,
}: {
  nowMs: number;
  archivePastHours?: number;
  storedBounds?: { minStart: number; maxEnd: number } | null;
  epg: EpgRecord;
  channelKeys?: readonly string[];
  defaultPastHours: number;
  defaultFutureHours: number;
}): EpgTimelineBounds {
  // Infinity drops out of the `Math.min` below, so without an archive the start stays as found.
  const archiveStartMs = isPositive(archivePastHours)
    ? nowMs - archivePastHours * HOUR_MS
    : Number.POSITIVE_INFINITY;
  // Missing bounds become `NaN` and fail the check below, as do bounds of no length.
  const { minStart = Number.NaN, maxEnd = Number.NaN } = storedBounds ?? {};
  if (Number.isFinite(minStart) && Number.isFinite(maxEnd) && maxEnd > minStart) {
    // The archive can only move the start back: with now at hour 100 and 48 hours of archive, a
    // start at 90 becomes 52, while one at 50 stays.
    return { startMs: Math.min(minStart, archiveStartMs), endMs: maxEnd, source: 'stored' };
  }
  const memory = getEpgRecordTimeBounds(epg, channelKeys);
  if (memory) {
    return { startMs: Math.min(memory.startMs, archiveStartMs), endMs: memory.endMs, source: 'memory' };
  }
  return {
    startMs: nowMs - defaultPastHours * HOUR_MS,
    endMs: nowMs + defaultFutureHours * HOUR_MS,
    source: 'default',
  };
}

function isLocalMidnight(timeMs: number): boolean {
  const date = new Date(timeMs);
  return date.getHours() === 0 && date.getMinutes() === 0;
}

/** The slots of the time header that the visible part needs. */
export function getEpgTimelineVisibleHeaders({
  timelineStartMs,
  timelineEndMs,
  visibleStartMs,
  visibleEndMs,
  pixelsPerMinute,
  intervalMinutes = 30,
  overscanMs = 0,
}: {
  timelineStartMs: number;
  timelineEndMs: number;
  visibleStartMs: number;
  visibleEndMs: number;
  pixelsPerMinute: number;
  intervalMinutes?: number;
  overscanMs?: number;
}): EpgTimelineHeader[] {
  const slotMs = intervalMinutes * 60_000;
  const lengthMs = timelineEndMs - timelineStartMs;
  // Written as a negation so that `NaN` ends here too, since comparisons with it are false.
  if (!(slotMs > 0 && pixelsPerMinute > 0 && isPositive(lengthMs))) return [];

  const overscan = Math.max(0, overscanMs);
  const fromMs = Math.max(timelineStartMs, visibleStartMs - overscan);
  const toMs = Math.min(timelineEndMs, visibleEndMs + overscan);
  // True when the view, overscan included, lies wholly outside the timeline.
  if (!(toMs > fromMs)) return [];

  // At least two slots, however short the timeline; a last slot that is cut short counts as a
  // whole one.
  const count = Math.max(2, Math.ceil(lengthMs / slotMs));
  const first = Math.max(0, Math.floor((fromMs - timelineStartMs) / slotMs));
  // Rounding up takes in the slot that begins at or just after the edge of the view. With
  // half-hour slots, a view from minute 45 to minute 90 gives slots 1 to 3.
  const last = Math.min(count - 1, Math.ceil((toMs - timelineStartMs) / slotMs));
  const width = intervalMinutes * pixelsPerMinute;
  return Array.from({ length: Math.max(0, last - first + 1) }, (_, position) => {
    const index = first + position;
    const startMs = timelineStartMs + index * slotMs;
    // `left` follows from the index in the whole timeline, not in the returned part, so a slot
    // keeps its place while the view moves.
    return { index, startMs, left: index * width, width, showDate: index === 0 || isLocalMidnight(startMs) };
  });
}

export function getEpgTimelineViewportWidth(visibleWidth: number, channelColumnWidth: number): number {
  // Stays positive even before a width is known, so it can be divided by.
  if (!isPositive(visibleWidth)) return 1;
  return isPositive(channelColumnWidth) ? Math.max(1, visibleWidth - channelColumnWidth) : visibleWidth;
}

/** Enough past for the present time to stand at the anchor, and for the longest archive. */
export function getEpgTimelinePastHoursForViewport({
  pixelsPerMinute,
  viewportWidth,
  anchorFraction,
  basePastHours,
  maxCatchupHours,
}: {
  pixelsPerMinute: number;
  viewportWidth: number;
  anchorFraction: number;
  basePastHours: number;
  maxCatchupHours: number;
}): number {
  const pixelsPerHour = pixelsPerMinute * 60;
  // Rounded up to whole hours: 1000 pixels with the anchor at 0.5 and 4 pixels a minute make 500 /
  // 240, so 3 hours.
  const anchorHours =
    pixelsPerHour > 0 ? Math.ceil((Math.max(0, viewportWidth) * anchorFraction) / pixelsPerHour) : 0;
  return Math.max(basePastHours, maxCatchupHours, anchorHours);
}

export function getEpgTimelineScrollXForPosition({
  position,
  viewportWidth,
  anchorFraction,
  totalWidth,
}: {
  position: number;
  viewportWidth: number;
  anchorFraction: number;
  totalWidth: number;
}): number {
  // Zero when everything fits into the viewport, which leaves 0 as the only offset.
  const furthest = Math.max(0, totalWidth - viewportWidth);
  return Math.min(furthest, Math.max(0, position - viewportWidth * anchorFraction));
}

/** The list is laid out in steps, so the jump to the present time is repeated after each of these delays. */
export function getEpgTimelineInitialJumpDelays(isThorough: boolean): number[] {
  return isThorough ? [0, 160, 360, 720] : [0, 120, 260];
}

export function getEpgTickIntervalMs({
  isTV,
  platformOS,
}: {
  isTV?: boolean;
  platformOS?: string;
} = {}): number {
  // Both conditions have to hold for the slower tick of a minute; a call without arguments gets 30
  // seconds.
  return isTV === true && platformOS === 'android' ? 60_000 : 30_000;
}
