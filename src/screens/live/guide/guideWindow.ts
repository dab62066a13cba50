import type { EpgTimeRange } from '../../../browse/epgWindow/epgWindowRecords';

const MINUTE_MS = 60_000;

/** The stretch of the timeline that is drawn, in pixels from its start: the view and some hours on both sides. */
export interface EpgVisibleTimelineWindow {
  startX: number;
  endX: number;
}

export function getEpgVisibleTimelineWindow({
  scrollX,
  viewportWidth,
  hourWidth,
  overscanHours,
}: {
  scrollX: number;
  viewportWidth: number;
  hourWidth: number;
  overscanHours: number;
}): EpgVisibleTimelineWindow {
  const overscan = hourWidth * overscanHours;
  return { startX: Math.max(0, scrollX - overscan), endX: scrollX + viewportWidth + overscan };
}

/** In steps of half an hour: every row is drawn again for it. */
export function shouldUpdateEpgVisibleTimelineWindow(
  current: EpgVisibleTimelineWindow,
  next: EpgVisibleTimelineWindow,
  hourWidth: number,
): boolean {
  const moved = Math.max(Math.abs(next.startX - current.startX), Math.abs(next.endX - current.endX));
  return moved >= hourWidth / 2;
}

export function getEpgVisibleTimelineRange({
  timelineStartMs,
  visibleWindow,
  pixelsPerMinute,
}: {
  timelineStartMs: number;
  visibleWindow: EpgVisibleTimelineWindow;
  pixelsPerMinute: number;
}): EpgTimeRange {
  const timeAt = (x: number) => timelineStartMs + (x / pixelsPerMinute) * MINUTE_MS;
  return { startMs: timeAt(visibleWindow.startX), endMs: timeAt(visibleWindow.endX) };
}
