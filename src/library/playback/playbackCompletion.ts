const CREDITS_SHARE = 0.05;
const LONGEST_CREDITS_MS = 300_000;

/** Who stops in the credits has seen it all. */
export function isPlaybackCompleted(positionMs: number, durationMs: number): boolean {
  if (!(positionMs > 0 && durationMs > 0 && Number.isFinite(positionMs) && Number.isFinite(durationMs)))
    return false;
  return positionMs >= durationMs - Math.min(LONGEST_CREDITS_MS, durationMs * CREDITS_SHARE);
}

/** What was watched to its end begins again. */
export function resolvePlaybackResumePosition(positionMs: number, durationMs: number): number {
  return isPlaybackCompleted(positionMs, durationMs) ? 0 : positionMs;
}
