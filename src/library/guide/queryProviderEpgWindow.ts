/*
 * Reads the unexpired programmes of the given channels around a time window, chunk by chunk, and
 * makes one record of all rows. No chunks means no query, not the whole guide.
 */
import type { SqlDatabase } from '../../native/sqlEngine';
import type { EpgRecord } from '../epgTypes';
import { chunkChannelKeys, placeholders } from './channelKeyLists';
import { EPG_ROW_COLUMNS, type EpgRow, epgRowsToRecord } from './epgRowsToRecord';

/** The programmes that overlap the window or touch it. */
export async function queryProviderEpgWindow(
  db: SqlDatabase,
  providerId: string,
  channelKeys: Iterable<string>,
  fromMs: number,
  toMs: number,
): Promise<EpgRecord> {
  const found: EpgRow[][] = [];
  for (const keys of chunkChannelKeys(channelKeys)) {
    // `replaceProviderEpgSlice` deletes with these same inclusive bounds after reading here, so a
    // change to one needs the other.
    found.push(
      await db.all<EpgRow>(
        `SELECT ${EPG_ROW_COLUMNS} FROM epg_programs
        WHERE provider_id = ? AND channel_key IN (${placeholders(keys)})
          AND end >= ? AND start <= ? AND expires_at > ?
        ORDER BY channel_key, start`,
        [providerId, ...keys, fromMs, toMs, Date.now()],
      ),
    );
  }
  return epgRowsToRecord(found.flat());
}
