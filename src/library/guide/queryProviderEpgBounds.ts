/*
 * Widens one span chunk by chunk over the unexpired rows of a provider, with one query for each
 * chunk of channel keys.
 */
import type { SqlDatabase } from '../../native/sqlEngine';
import { chunkChannelKeys, placeholders } from './channelKeyLists';
import { IS_UNEXPIRED } from './unexpiredRows';

export interface EpgBounds {
  minStart: number;
  maxEnd: number;
}

/** From the first start to the last end of the stored guide, or of some of its channels. */
export async function queryProviderEpgBounds(
  db: SqlDatabase,
  providerId: string,
  channelKeys?: Iterable<string>,
): Promise<EpgBounds | null> {
  const clock = Date.now();
  const chunks = chunkChannelKeys(channelKeys);
  let minStart = Number.POSITIVE_INFINITY;
  let maxEnd = Number.NEGATIVE_INFINITY;
  // When there are no chunks, a single empty one still runs the query, then without the channel
  // filter.
  for (const keys of chunks.length > 0 ? chunks : [[]]) {
    const ofKeys = keys.length > 0 ? `AND channel_key IN (${placeholders(keys)})` : '';
    const row = await db.first<{ min_start: number | null; max_end: number | null }>(
      `SELECT MIN(start) AS min_start, MAX(end) AS max_end FROM epg_programs
      WHERE provider_id = ? ${ofKeys} AND ${IS_UNEXPIRED}`,
      [providerId, ...keys, clock],
    );
    // Over no rows MIN and MAX give null, and the bound found so far stays.
    minStart = Math.min(minStart, row?.min_start ?? minStart);
    maxEnd = Math.max(maxEnd, row?.max_end ?? maxEnd);
  }
  // If nothing was found, the bounds are still Infinity and -Infinity, which ends in null.
  return maxEnd > minStart ? { minStart, maxEnd } : null;
}
