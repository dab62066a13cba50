import { inWriteTransaction } from '../../core/database/inWriteTransaction';
import { clock } from '../../native/clock';
import type { SqlDatabase, SqlValue } from '../../native/sqlEngine';

export interface StagingStatement {
  sql: string;
  values: SqlValue[];
  rows: number;
}

/** More would stay in memory so long that collecting garbage goes through them again and again. */
const ROWS_PER_TRANSACTION = 5_000;

/** Holds back what an import stages until there is enough for a transaction. */
export class StagingQueue {
  readonly #requireOpen: (transaction: SqlDatabase) => Promise<void>;
  #waiting: StagingStatement[] = [];
  #writing: Promise<void> | undefined;

  /** @param requireOpen throws when the import was ended by somebody else: its rows would stay for good */
  constructor(requireOpen: (transaction: SqlDatabase) => Promise<void>) {
    this.#requireOpen = requireOpen;
  }

  /**
   * The caller reads on while a transaction is written, and waits only when the next one is full. So a failure
   * reaches a later call, the commit at the latest.
   */
  async add(db: SqlDatabase, statements: readonly StagingStatement[]): Promise<void> {
    this.#waiting.push(...statements);
    const rows = this.#waiting.reduce((sum, statement) => sum + statement.rows, 0);
    if (rows < ROWS_PER_TRANSACTION) return;
    await this.#writing;
    this.#writing = this.#write(db, async () => {});
    this.#writing.catch(() => {});
  }

  /** Writes what waits and then does `work`, in one transaction. */
  async writeWith<T>(db: SqlDatabase, work: (transaction: SqlDatabase) => Promise<T>): Promise<T> {
    // What it could not write waits again.
    await this.#writing?.catch(() => {});
    return this.#write(db, work);
  }

  async #write<T>(db: SqlDatabase, work: (transaction: SqlDatabase) => Promise<T>): Promise<T> {
    const statements = this.#waiting;
    this.#waiting = [];
    try {
      return await inWriteTransaction(db, async (transaction) => {
        await this.#requireOpen(transaction);
        await runAll(transaction, statements);
        return work(transaction);
      });
    } catch (error) {
      // An import must never be published without a part of its rows.
      this.#waiting = statements.concat(this.#waiting);
      throw error;
    }
  }
}

/** Sends the statements one by one: all at once, they would hold up keys and drawing. */
async function runAll(db: SqlDatabase, statements: readonly StagingStatement[]): Promise<void> {
  const runs: Promise<void>[] = [];
  for (const { sql, values } of statements) {
    const run = db.run(sql, values);
    // It is waited for below; until then a failure would count as one that nobody handles.
    run.catch(() => {});
    runs.push(run);
    await clock.yieldToUi();
  }
  await Promise.all(runs);
}
