import type { SqlDatabase } from '../../native/sqlEngine';

export async function queryProviderEpgChannelKeys(db: SqlDatabase, providerId: string): Promise<string[]> {
  const rows = await db.all<{ channel_key: string }>(
    'SELECT DISTINCT channel_key FROM epg_programs WHERE provider_id = ? AND expires_at > ? ORDER BY channel_key',
    [providerId, Date.now()],
  );
  return rows.map((row) => row.channel_key);
}
