import type { SqlDatabase } from '../../native/sqlEngine';

/**
 * Takes the write lock at once, so that what `work` reads stays true until it has written. A failure rolls
 * everything back and passes on unchanged.
 */
export function inWriteTransaction<T>(db: SqlDatabase, work: (db: SqlDatabase) => Promise<T>): Promise<T> {
  return db.exclusive(async (transaction) => {
    await transaction.run('BEGIN IMMEDIATE TRANSACTION');
    const result = await work(transaction);
    await transaction.run('COMMIT');
    return result;
  });
}
