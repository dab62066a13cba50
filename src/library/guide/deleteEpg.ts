import type { SqlDatabase } from '../../native/sqlEngine';
import { changeManyEpgPrograms, countRows } from './changeManyEpgPrograms';
import { EPG_TABLES } from './epgSchema';
import { IS_SOURCE_OF_PROFILE, sourceIdRange } from './epgSourceIds';
import { dropSourceTables } from './epgSourceTables';
import { inGuideTransaction } from './guideWriteTurns';

// One transaction each: a time stamp that outlives its programmes makes an empty guide look fresh.

/** Removes a profile's guide and the imported copies of its sources. */
export function deleteProviderEpg(db: SqlDatabase, profileId: string): Promise<void> {
  const isOfProfile = `provider_id = ? OR ${IS_SOURCE_OF_PROFILE}`;
  const ids = [profileId, ...sourceIdRange(profileId)];
  return inGuideTransaction(db, async (transaction) => {
    await dropSourceTables(transaction, isOfProfile, ids);
    const programs = await countRows(transaction, 'epg_programs', isOfProfile, ids);
    await changeManyEpgPrograms(transaction, programs, async () => {
      for (const table of EPG_TABLES) await transaction.run(`DELETE FROM ${table} WHERE ${isOfProfile}`, ids);
    });
  });
}

export function clearEpgDatabase(db: SqlDatabase): Promise<void> {
  return inGuideTransaction(db, async (transaction) => {
    await dropSourceTables(transaction);
    for (const table of EPG_TABLES) await transaction.run(`DELETE FROM ${table}`);
  });
}
