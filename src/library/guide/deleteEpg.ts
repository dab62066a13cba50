import { deleteInParts, deleteRows, thinOutOnFullDisk } from '../../core/database/deleteRows';
import { inWriteTransaction } from '../../core/database/inWriteTransaction';
import { shrinkDatabase } from '../../core/database/shrinkDatabase';
import type { SqlDatabase } from '../../native/sqlEngine';
import { changeManyEpgPrograms, countRows } from './changeManyEpgPrograms';
import { EPG_TABLES } from './epgSchema';
import { IS_SOURCE_OF_PROFILE, sourceIdRange } from './epgSourceIds';
import { dropSourceTables } from './epgSourceTables';
import { inGuideTransaction, inGuideTurn } from './guideWriteTurns';

// One transaction each: a time stamp that outlives its programmes makes an empty guide look fresh.

/** Removes a profile's guide and the imported copies of its sources. */
export async function deleteProviderEpg(db: SqlDatabase, profileId: string): Promise<void> {
  const isOfProfile = `provider_id = ? OR ${IS_SOURCE_OF_PROFILE}`;
  const ids = [profileId, ...sourceIdRange(profileId)];
  const rowsOf = (table: string) => ({ table, condition: isOfProfile, values: ids });
  await inGuideTurn(async () => {
    await inWriteTransaction(db, (transaction) => dropSourceTables(transaction, isOfProfile, ids));
    await thinOutOnFullDisk(db, rowsOf('epg_programs'));
    await inWriteTransaction(db, async (transaction) => {
      const programs = await countRows(transaction, 'epg_programs', isOfProfile, ids);
      await changeManyEpgPrograms(transaction, programs, async () => {
        for (const table of EPG_TABLES) await deleteRows(transaction, rowsOf(table));
      });
    });
  });
}

/**
 * Makes room for a guide that only adds to what is there: each day would leave the one before. What ended before the time
 * goes, also where the disk is full.
 */
export async function deleteEndedPrograms(
  db: SqlDatabase,
  profileId: string,
  beforeMs: number,
): Promise<void> {
  const ended = {
    table: 'epg_programs',
    condition: 'provider_id = ? AND end < ?',
    values: [profileId, beforeMs],
  };
  await inGuideTurn(() => deleteInParts(db, ended));
  await shrinkDatabase(db, inGuideTurn);
}

/** The imported copies alone: the profile's guide stays as it was published last. */
export function dropProviderEpgSources(db: SqlDatabase, profileId: string): Promise<void> {
  return inGuideTransaction(db, (transaction) =>
    dropSourceTables(transaction, IS_SOURCE_OF_PROFILE, sourceIdRange(profileId)),
  );
}

export function clearEpgDatabase(db: SqlDatabase): Promise<void> {
  return inGuideTransaction(db, async (transaction) => {
    await dropSourceTables(transaction);
    for (const table of EPG_TABLES) await transaction.run(`DELETE FROM ${table}`);
  });
}
