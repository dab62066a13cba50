import type { EpgTimeRange } from '../../../browse/epgWindow/epgWindowRecords';

export const GUIDE_REACH_MS = 35 * 86_400_000;
const HALF_HOUR_MS = 1_800_000;

/** By the clock on the wall: some countries are three quarters of an hour apart from the others. */
export function floorToHalfHour(timeMs: number): number {
  const date = new Date(timeMs);
  return date.setMinutes(date.getMinutes() < 30 ? 0 : 30, 0, 0);
}

/**
 * The time that the guide shows: both ends within five weeks of now, in whole half hours. One programme dated 2099 would
 * make the timeline wider than a page can be. Null when nothing is left between the ends.
 */
export function limitGuideAxis({ startMs, endMs }: EpgTimeRange, nowMs: number): EpgTimeRange | null {
  const start = Math.max(startMs, nowMs - GUIDE_REACH_MS);
  const end = Math.min(endMs, nowMs + GUIDE_REACH_MS);
  if (!(end > start)) return null;
  return { startMs: floorToHalfHour(start), endMs: floorToHalfHour(end + HALF_HOUR_MS - 1) };
}
