import { inWriteTransaction } from '../../core/database/inWriteTransaction';
import type { SqlDatabase, SqlValue } from '../../native/sqlEngine';

export interface StagingStatement {
  sql: string;
  values: SqlValue[];
  rows: number;
}

/**
 * Playlist ids are hashes: every batch of 500 rows changes pages all over the indexes, and each transaction writes
 * them anew. One for each batch would put 3 GB on the disk for 300,000 channels, one for 10,000 rows some 600 MB.
 */
const ROWS_PER_TRANSACTION = 10_000;

/** Holds back what an import stages until there is enough for a transaction. */
export class StagingQueue {
  #waiting: StagingStatement[] = [];

  async add(db: SqlDatabase, statements: readonly StagingStatement[]): Promise<void> {
    this.#waiting.push(...statements);
    const rows = this.#waiting.reduce((sum, statement) => sum + statement.rows, 0);
    if (rows >= ROWS_PER_TRANSACTION) await this.writeWith(db, async () => {});
  }

  /**
   * Writes what waits and then does `work`, in one transaction. After a failure everything still waits, so an import
   * can never be published without a part of its rows.
   */
  async writeWith<T>(db: SqlDatabase, work: (transaction: SqlDatabase) => Promise<T>): Promise<T> {
    const written = new Set<StagingStatement>();
    const result = await inWriteTransaction(db, async (transaction) => {
      for (const statement of this.#waiting) written.add(statement);
      await Promise.all([...written].map(({ sql, values }) => transaction.run(sql, values)));
      return work(transaction);
    });
    this.#waiting = this.#waiting.filter((statement) => !written.has(statement));
    return result;
  }
}
