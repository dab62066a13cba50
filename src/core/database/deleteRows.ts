import type { SqlDatabase, SqlValue } from '../../native/sqlEngine';
import { inWriteTransaction } from './inWriteTransaction';
import { shrinkDatabase, usedBytes } from './shrinkDatabase';

export interface RowsToDelete {
  table: string;
  condition: string;
  values: SqlValue[];
}

const ROWS_AT_ONCE = 5_000;

async function isWholeTable(db: SqlDatabase, { table, condition, values }: RowsToDelete): Promise<boolean> {
  return (await db.first(`SELECT 1 FROM ${table} WHERE NOT (${condition}) LIMIT 1`, values)) === null;
}

/** A table that nobody else uses is emptied at once, not row by row. */
export async function deleteRows(db: SqlDatabase, rows: RowsToDelete): Promise<void> {
  const { table, condition, values } = rows;
  if (await isWholeTable(db, rows)) await db.run(`DELETE FROM ${table}`);
  else await db.run(`DELETE FROM ${table} WHERE ${condition}`, values);
}

/** Keeps the log short: rows on their way out take as much room there as they had in their table. */
export async function deleteInParts(db: SqlDatabase, rows: RowsToDelete): Promise<void> {
  const { table, condition, values } = rows;
  if (await isWholeTable(db, rows)) return db.run(`DELETE FROM ${table}`);
  const some = `SELECT rowid FROM ${table} WHERE ${condition} LIMIT ${ROWS_AT_ONCE}`;
  while (await db.first(some, values)) {
    await inWriteTransaction(db, (alone) =>
      alone.run(`DELETE FROM ${table} WHERE rowid IN (${some})`, values),
    );
    await db.exec('PRAGMA wal_checkpoint(TRUNCATE)');
  }
}

/** Where the log has no room for all the rows, they go before the transaction that removes whatever belongs to them. */
export async function thinOutOnFullDisk(db: SqlDatabase, rows: RowsToDelete): Promise<void> {
  if (await db.hasRoom(await usedBytes(db), 0)) return;
  // The log gets the room of what has gone before.
  await shrinkDatabase(db);
  await deleteInParts(db, rows);
}
