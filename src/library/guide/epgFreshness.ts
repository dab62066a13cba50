/*
 * Tells whether a guide document can be asked for conditionally, and when a guide was last
 * stamped. The validators are read first; only if there are some is the table with the id's
 * programmes probed for one unexpired row.
 */
import type { SqlDatabase } from '../../native/sqlEngine';
import { isEpgSourceId } from './epgSourceIds';
import { listSourceTables } from './epgSourceTables';

export interface EpgSourceCache {
  etag: string | null;
  lastModified: string | null;
  /** Whether programmes that have not expired are there to go on with. */
  usable: boolean;
}

/** What the last import of the id left for a conditional request. */
export async function getEpgSourceCache(db: SqlDatabase, providerId: string): Promise<EpgSourceCache | null> {
  const validators = await db.first<Omit<EpgSourceCache, 'usable'>>(
    'SELECT etag, last_modified AS lastModified FROM epg_http_validators WHERE provider_id = ?',
    [providerId],
  );
  if (!validators) return null;
  // A source keeps its programmes in a table of its own. If none is listed, `table` is undefined,
  // no probe runs and `usable` is false although the validators are returned.
  const [table] = isEpgSourceId(providerId)
    ? await listSourceTables(db, 'provider_id = ?', [providerId])
    : ['epg_programs'];
  const current = table && `SELECT 1 FROM ${table} WHERE provider_id IN ('', ?) AND expires_at > ? LIMIT 1`;
  const usable = !!current && (await db.first(current, [providerId, Date.now()])) !== null;
  return { ...validators, usable };
}

export async function getProviderEpgUpdatedAt(db: SqlDatabase, providerId: string): Promise<number | null> {
  const row = await db.first<{ updated_at: number }>(
    'SELECT updated_at FROM epg_meta WHERE provider_id = ?',
    [providerId],
  );
  return row?.updated_at ?? null;
}
