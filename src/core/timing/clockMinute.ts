export const CLOCK_MINUTE_MS = 60_000;
/** A timer may fire a little early, and the old minute would stay for another one. */
export const CLOCK_BOUNDARY_GRACE_MS = 250;
const LATEST_DATE_MS = 8_640_000_000_000_000;

export function getDelayUntilNextClockMinute(now: number = Date.now()): number {
  const sinceMinute = ((now % CLOCK_MINUTE_MS) + CLOCK_MINUTE_MS) % CLOCK_MINUTE_MS;
  return CLOCK_MINUTE_MS - sinceMinute + CLOCK_BOUNDARY_GRACE_MS;
}

/** When what is playing will end; `null` when that cannot be told. */
export function getPlaybackEndTimeMs(
  nowMs: number,
  durationMs: number,
  positionMs: number,
  rate: number,
): number | null {
  if (!(durationMs > 0 && Number.isFinite(durationMs) && Number.isFinite(positionMs))) return null;
  const speed = rate > 0 && Number.isFinite(rate) ? rate : 1;
  const end = nowMs + Math.max(0, durationMs - Math.max(0, positionMs)) / speed;
  return Math.abs(end) <= LATEST_DATE_MS ? end : null;
}
