/*
 * Turns one listing of a guide reply into a programme: both times are brought to milliseconds and
 * checked before the texts are read.
 */
import type { EpgProgram } from '../../library/epgTypes';
import type { JsonObject } from '../../providers/jsonObject';
import { decodeBase64IfNeeded } from './decodeBase64IfNeeded';
import { toTimestampMs } from './toTimestampMs';

function displayText(value: unknown): string {
  return typeof value === 'string'
    ? decodeBase64IfNeeded(value)
    : typeof value === 'number'
      ? String(value)
      : '';
}

/** One programme of an Xtream guide reply; nothing without a start and a later end. */
export function readXtreamListing(
  streamId: string,
  listing: JsonObject,
  startValue: unknown = listing.start_timestamp,
  endValue: unknown = listing.stop_timestamp,
): EpgProgram | undefined {
  const start = toTimestampMs(startValue);
  const end = toTimestampMs(endValue);
  // An unreadable time arrives as 0, so this also drops a missing start or end: start
  // 1767268800000 with end 0 gives nothing.
  if (start <= 0 || end <= start) return undefined;
  const title = displayText(listing.title);
  const description = displayText(listing.description);
  return { id: `${streamId}_${start}`, channelId: streamId, title, description, start, end };
}
