import { deleteInParts } from '../../core/database/deleteRows';
import { inWriteTransaction } from '../../core/database/inWriteTransaction';
import { shrinkDatabase } from '../../core/database/shrinkDatabase';
import type { SqlDatabase } from '../../native/sqlEngine';
import { placeholders } from './channelKeyLists';

const ROWS_AT_ONCE = 10_000;

/** Publishes the programmes of an imported table. Its rows know their source alone. */
export const copyProgramsSql = (from: string) => `INSERT OR REPLACE INTO epg_programs
  SELECT ?, channel_key, start, end, program_id, title, search_title, description, expires_at FROM ${from}`;

/**
 * For a small disk, which has no room for a guide and its copy, and for both guides in the log: the old one goes first, and
 * the new one takes the place of its copy, a part at a time. One that is cut short counts as none, and is loaded anew.
 */
export async function moveGuideInParts(
  db: SqlDatabase,
  profileId: string,
  { sourceIds, tables }: { sourceIds: readonly string[]; tables: readonly string[] },
  throwIfStopped: () => void,
): Promise<void> {
  await inWriteTransaction(db, async (transaction) => {
    throwIfStopped();
    await transaction.run('DELETE FROM epg_meta WHERE provider_id = ?', [profileId]);
    await transaction.run(
      `UPDATE epg_http_validators SET etag = NULL, last_modified = NULL
       WHERE provider_id IN (${placeholders(sourceIds)})`,
      [...sourceIds],
    );
  });
  await deleteInParts(db, { table: 'epg_programs', condition: 'provider_id = ?', values: [profileId] });
  // The log needs some of it.
  await shrinkDatabase(db);
  for (const table of tables) {
    const part = `${table} WHERE rowid IN (SELECT rowid FROM ${table} LIMIT ${ROWS_AT_ONCE})`;
    while (await db.first(`SELECT 1 FROM ${table} LIMIT 1`)) {
      await inWriteTransaction(db, async (transaction) => {
        throwIfStopped();
        await transaction.run(copyProgramsSql(part), [profileId]);
        await transaction.run(`DELETE FROM ${part}`);
      });
      await db.exec('PRAGMA wal_checkpoint(TRUNCATE)');
    }
  }
}
