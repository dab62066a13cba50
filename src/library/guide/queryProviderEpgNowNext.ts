/*
 * Finds what runs at `nowMs` and what starts next on each requested channel, with one statement
 * per chunk of keys. The rows found replace the empty lists that the record starts with.
 */
import { chunkValues } from '../../core/database/chunkValues';
import type { SqlDatabase } from '../../native/sqlEngine';
import type { EpgRecord } from '../epgTypes';
import { EPG_DB_CHANNEL_KEY_CHUNK_SIZE } from './epgLimits';
import { type EpgRow, epgRowsToRecord } from './epgRowsToRecord';

/**
 * The placeholders bind in the order of the text: the keys, four values for the running programme,
 * three for the next. A programme that starts exactly at `nowMs` is running, not next.
 */
function nowNextSql(keyCount: number): string {
  return `WITH channel_keys(channel_key) AS (VALUES ${Array(keyCount).fill('(?)').join(', ')})
    SELECT p.channel_key, p.program_id, p.title, p.description, p.start, p.end
    FROM channel_keys AS k JOIN epg_programs AS p ON p.rowid IN (
      (SELECT rowid FROM epg_programs
        WHERE provider_id = ? AND channel_key = k.channel_key AND start <= ? AND end > ? AND expires_at > ?
        ORDER BY start DESC LIMIT 1),
      (SELECT rowid FROM epg_programs
        WHERE provider_id = ? AND channel_key = k.channel_key AND start > ? AND expires_at > ?
        ORDER BY start LIMIT 1)
    )
    ORDER BY p.channel_key, p.start`;
}

/** The programme that runs and the next one, for each key; a key without either has an empty list. */
export async function queryProviderEpgNowNext(
  db: SqlDatabase,
  providerId: string,
  channelKeys: Iterable<string>,
  nowMs: number,
): Promise<EpgRecord> {
  // A key given twice would be joined twice and bring its rows back double.
  const keys = [...new Set(channelKeys)];
  // Without a prototype, a key such as "constructor" is an entry like any other.
  const record: EpgRecord = Object.create(null);
  for (const key of keys) record[key] = [];
  for (const chunk of chunkValues(keys, EPG_DB_CHANNEL_KEY_CHUNK_SIZE)) {
    const clock = Date.now();
    const rows = await db.all<EpgRow>(nowNextSql(chunk.length), [
      ...chunk,
      ...[providerId, nowMs, nowMs, clock],
      ...[providerId, nowMs, clock],
    ]);
    Object.assign(record, epgRowsToRecord(rows));
  }
  return record;
}
