import { isJsonObject } from '../jsonObject';

const QUARTER_OF_AN_HOUR_MS = 900_000;
const FURTHEST_MINUTES = 14 * 60;

function isKnown(timeZone: string): boolean {
  try {
    return new Intl.DateTimeFormat('en', { timeZone }) !== null;
  } catch {
    return false;
  }
}

/** From a player-API reply: the server's time zone by its name, or how many minutes its clock is ahead of UTC. */
export function getServerTimeZone(reply: unknown): string | number | undefined {
  if (!isJsonObject(reply) || !isJsonObject(reply.server_info)) return undefined;
  const { timezone, time_now: time, timestamp_now: timestamp } = reply.server_info;
  if (typeof timezone === 'string' && isKnown(timezone)) return timezone;
  // 2025-03-03 20:15:00, and the seconds since the epoch: one may have been read a moment before the other.
  const ahead = Date.parse(`${String(time).trim().replace(' ', 'T')}Z`) - Number(timestamp) * 1000;
  const minutes = Math.round(ahead / QUARTER_OF_AN_HOUR_MS) * 15;
  return Math.abs(minutes) <= FURTHEST_MINUTES ? minutes : undefined;
}
