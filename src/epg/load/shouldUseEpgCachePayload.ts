import { clock } from '../../native/clock';

const DAY_MS = 86_400_000;

/** Whether a stored guide may stand for a fresh one. */
export function shouldUseEpgCachePayload({
  timestamp,
  nowMs = clock.now(),
  forceUpdate = false,
  preferCache = false,
  cacheExpirationMs = DAY_MS,
}: {
  timestamp: number;
  nowMs?: number;
  forceUpdate?: boolean;
  preferCache?: boolean;
  cacheExpirationMs?: number;
}): boolean {
  if (forceUpdate) return false;
  // A guide stored while the clock was ahead would otherwise stay until the time catches up.
  const isFresh = timestamp <= nowMs && nowMs - timestamp < cacheExpirationMs;
  return isFresh || preferCache;
}
