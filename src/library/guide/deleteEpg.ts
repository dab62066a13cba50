import type { SqlDatabase } from '../../native/sqlEngine';
import { EPG_TABLES } from './epgSchema';
import { IS_SOURCE_OF_PROFILE, sourceIdRange } from './epgSourceIds';
import { inWriteTransaction } from './inWriteTransaction';

// One transaction each: a time stamp that outlives its programmes makes an empty guide look fresh.

/** Removes a profile's guide and the imported copies of its sources. */
export function deleteProviderEpg(db: SqlDatabase, profileId: string): Promise<void> {
  return inWriteTransaction(db, async (transaction) => {
    for (const table of EPG_TABLES) {
      await transaction.run(`DELETE FROM ${table} WHERE provider_id = ? OR ${IS_SOURCE_OF_PROFILE}`, [
        profileId,
        ...sourceIdRange(profileId),
      ]);
    }
  });
}

export function clearEpgDatabase(db: SqlDatabase): Promise<void> {
  return inWriteTransaction(db, async (transaction) => {
    for (const table of EPG_TABLES) await transaction.run(`DELETE FROM ${table}`);
  });
}
