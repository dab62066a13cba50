import type { SqlDatabase } from '../../native/sqlEngine';

/** Whether the guide holds a programme that ends after the time. The latest one, which is looked at first, tells it. */
export async function hasProviderEpgAfter(db: SqlDatabase, providerId: string, ms: number): Promise<boolean> {
  const row = await db.first(
    `SELECT 1 FROM epg_programs WHERE provider_id = ? AND end > ? AND expires_at > ? ORDER BY start DESC LIMIT 1`,
    [providerId, ms, Date.now()],
  );
  return row !== null;
}
