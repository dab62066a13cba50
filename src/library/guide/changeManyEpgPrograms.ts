import type { SqlDatabase, SqlValue } from '../../native/sqlEngine';
import { createEpgIndexSql, type EpgIndex } from './epgSchema';

/**
 * Guides come channel by channel, so in these two indexes every row has its place somewhere else: kept up to
 * date row by row they cost more than all the rest of a long guide.
 */
const SCATTERED_INDEXES: readonly EpgIndex[] = ['idx_epg_programs_time', 'idx_epg_programs_search'];

const MANY_ROWS = 50_000;
/** Building an index anew costs about a quarter, for each row in the table, of keeping it up to date. */
const REBUILD_SHARE = 1 / 4;

export async function countRows(
  db: SqlDatabase,
  table: string,
  condition = 'TRUE',
  values: SqlValue[] = [],
): Promise<number> {
  const row = await db.first<{ size: number }>(
    `SELECT count(*) AS size FROM ${table} WHERE ${condition}`,
    values,
  );
  return row?.size ?? 0;
}

export async function deleteEpgPrograms(
  db: SqlDatabase,
  condition: string,
  values: SqlValue[],
): Promise<void> {
  const programs = await countRows(db, 'epg_programs', condition, values);
  if (programs === 0) return;
  await changeManyEpgPrograms(db, programs, () =>
    db.run(`DELETE FROM epg_programs WHERE ${condition}`, values),
  );
}

/**
 * Runs `change` inside the caller's transaction and builds the scattered indexes anew where that is faster.
 * Readers have the old ones until the transaction commits.
 */
export async function changeManyEpgPrograms(
  db: SqlDatabase,
  changedRows: number,
  change: () => Promise<void>,
): Promise<void> {
  if (changedRows < MANY_ROWS || changedRows < (await countRows(db, 'epg_programs')) * REBUILD_SHARE)
    return change();
  for (const name of SCATTERED_INDEXES) await db.exec(`DROP INDEX ${name}`);
  await change();
  for (const name of SCATTERED_INDEXES) await db.exec(createEpgIndexSql(name));
}
