import { inWriteTransaction } from '../../core/database/inWriteTransaction';
import { createAsyncMutationQueue } from '../../core/timing/createAsyncMutationQueue';
import type { SqlDatabase } from '../../native/sqlEngine';

/**
 * Writers take turns here, because SQLite gives up on a locked file after five seconds. A long guide takes longer to
 * publish, and whoever came meanwhile, such as the removal of another provider, would fail.
 */
const inTurn = createAsyncMutationQueue();
let transactionsDue = 0;
const singleWrites = new Set<Promise<unknown>>();

export function inGuideTransaction<T>(db: SqlDatabase, work: (db: SqlDatabase) => Promise<T>): Promise<T> {
  return inGuideTurn(() => inWriteTransaction(db, work));
}

/** While `work` runs, nobody else here writes into the guide. */
export async function inGuideTurn<T>(work: () => Promise<T>): Promise<T> {
  transactionsDue += 1;
  try {
    return await inTurn(async () => {
      await Promise.allSettled(singleWrites);
      return work();
    });
  } finally {
    transactionsDue -= 1;
  }
}

/** For writes of a moment: they go on side by side, but not beside a transaction. Inside one they would wait for ever. */
export async function betweenGuideTransactions<T>(write: () => Promise<T>): Promise<T> {
  while (transactionsDue > 0) await inTurn(() => {});
  const written = write();
  singleWrites.add(written);
  try {
    return await written;
  } finally {
    singleWrites.delete(written);
  }
}
