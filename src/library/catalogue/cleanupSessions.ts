import { inWriteTransaction } from '../../core/database/inWriteTransaction';
import type { SqlDatabase } from '../../native/sqlEngine';
import { STAGING_TABLES } from './libraryTables';
import { closeImportSession } from './openImportSessions';

const PROVIDER_LIBRARY_OPEN_SESSION_TTL_MS = 6 * 3_600_000;
const PROVIDER_LIBRARY_FINISHED_SESSION_TTL_MS = 7 * 24 * 3_600_000;

export async function deleteSessionStagingRows(db: SqlDatabase, sessionId: string): Promise<void> {
  for (const table of STAGING_TABLES) {
    await db.run(`DELETE FROM ${table} WHERE import_session_id = ?`, [sessionId]);
  }
}

/** Cancels imports that nobody finished within `openMs` and forgets those that ended long ago. */
export async function cleanupSessions(
  db: SqlDatabase,
  now: number,
  openMs = PROVIDER_LIBRARY_OPEN_SESSION_TTL_MS,
): Promise<{ cancelled: number; deleted: number }> {
  const abandoned = await db.all<{ id: string }>(
    "SELECT id FROM provider_import_sessions WHERE state = 'open' AND started_at <= ?",
    [now - openMs],
  );
  const old = await db.all<{ id: string }>(
    "SELECT id FROM provider_import_sessions WHERE state <> 'open' AND finished_at <= ?",
    [now - PROVIDER_LIBRARY_FINISHED_SESSION_TTL_MS],
  );
  if (abandoned.length + old.length > 0) {
    await inWriteTransaction(db, async (transaction) => {
      for (const { id } of abandoned) {
        await deleteSessionStagingRows(transaction, id);
        await transaction.run(
          `UPDATE provider_import_sessions SET state = 'cancelled', finished_at = ?, error = ?
           WHERE id = ? AND state = 'open'`,
          [now, 'expired open import session', id],
        );
      }
      for (const { id } of old) {
        await deleteSessionStagingRows(transaction, id);
        await transaction.run('DELETE FROM provider_import_sessions WHERE id = ?', [id]);
      }
    });
    for (const { id } of [...abandoned, ...old]) closeImportSession(id);
  }
  return { cancelled: abandoned.length, deleted: old.length };
}
