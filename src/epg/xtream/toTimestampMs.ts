/** Up to here a number counts as seconds: as milliseconds it would lie in the year 1973. */
const LARGEST_SECONDS = 100_000_000_000;

/** Reads a time as Xtream servers write it: seconds, milliseconds or a date; 0 when it is none of them. */
export function toTimestampMs(value: unknown): number {
  if (typeof value !== 'string' && typeof value !== 'number') return 0;
  const time = Number(value);
  if (Number.isFinite(time) && time > 0) return time > LARGEST_SECONDS ? time : time * 1000;
  // Date.parse would find a year in "0" and in "-1".
  return Number.isNaN(time) ? Date.parse(String(value)) || 0 : 0;
}
