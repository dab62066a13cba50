import type { SqlDatabase } from '../../native/sqlEngine';

export interface EpgSourceCache {
  etag: string | null;
  lastModified: string | null;
  /** Whether programmes that have not expired are there to go on with. */
  usable: boolean;
}

/** What the last import of the id left for a conditional request. */
export async function getEpgSourceCache(db: SqlDatabase, providerId: string): Promise<EpgSourceCache | null> {
  const row = await db.first<{ etag: string | null; lastModified: string | null; usable: number }>(
    `SELECT etag, last_modified AS lastModified, EXISTS (
      SELECT 1 FROM epg_programs WHERE provider_id = validators.provider_id AND expires_at > ?
    ) AS usable FROM epg_http_validators AS validators WHERE provider_id = ?`,
    [Date.now(), providerId],
  );
  return row && { ...row, usable: row.usable === 1 };
}

export async function getProviderEpgUpdatedAt(db: SqlDatabase, providerId: string): Promise<number | null> {
  const row = await db.first<{ updated_at: number }>(
    'SELECT updated_at FROM epg_meta WHERE provider_id = ?',
    [providerId],
  );
  return row?.updated_at ?? null;
}
