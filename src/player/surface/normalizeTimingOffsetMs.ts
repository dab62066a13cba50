const MAX_TIMING_OFFSET_MS = 5000;

/** How far sound or subtitles may be moved against the picture. */
export function normalizeTimingOffsetMs(value: unknown): number {
  if (typeof value !== 'number' || !Number.isFinite(value)) return 0;
  return Math.min(MAX_TIMING_OFFSET_MS, Math.max(-MAX_TIMING_OFFSET_MS, value));
}
