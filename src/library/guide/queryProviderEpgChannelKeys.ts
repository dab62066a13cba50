/*
 * Lists the channel keys under which a provider has unexpired programmes, each once and in the
 * order the database sorts them.
 */
import type { SqlDatabase } from '../../native/sqlEngine';
import { IS_UNEXPIRED } from './unexpiredRows';

export async function queryProviderEpgChannelKeys(db: SqlDatabase, providerId: string): Promise<string[]> {
  const rows = await db.all<{ channel_key: string }>(
    `SELECT DISTINCT channel_key FROM epg_programs WHERE provider_id = ? AND ${IS_UNEXPIRED} ORDER BY channel_key`,
    [providerId, Date.now()],
  );
  return rows.map((row) => row.channel_key);
}
