import { clock } from '../../native/clock';

/** Reads a "Retry-After" header, which gives seconds or a date, as a wait from now; `null` when it is neither. */
export function parseRetryAfterMs(text: string | null): number | null {
  if (!text) return null;
  const seconds = Number(text);
  const waitMs = Number.isNaN(seconds) ? Date.parse(text) - clock.now() : seconds * 1000;
  return Number.isNaN(waitMs) ? null : Math.max(0, waitMs);
}
