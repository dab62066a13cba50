import type { ShouldContinue } from '../../core/timing/createShouldContinue';
import type { SqlDatabase } from '../../native/sqlEngine';
import { changeManyEpgPrograms } from './changeManyEpgPrograms';
import { placeholders } from './channelKeyLists';
import { writeEpgLogBack } from './epgDatabase';
import { EPG_TABLES } from './epgSchema';
import { IS_SOURCE_OF_PROFILE, sourceIdRange } from './epgSourceIds';
import { dropSourceTables, listSourceTables } from './epgSourceTables';
import { inGuideTransaction, inGuideTurn } from './guideWriteTurns';
import { copyProgramsSql, moveGuideInParts } from './moveGuideInParts';
import { requireRoomForGuide } from './requireRoomForGuide';
import { cancellationCheck } from './XmltvImportCancelledError';

const copyOf = (db: SqlDatabase, sourceId: string) => listSourceTables(db, 'provider_id = ?', [sourceId]);

const hasCome = async (db: SqlDatabase, sourceId: string) =>
  (await db.first('SELECT 1 FROM epg_http_validators WHERE provider_id = ?', [sourceId])) !== null;

/** Whether the documents of all these sources have come, now or before. */
export async function haveEpgSourcesCome(db: SqlDatabase, sourceIds: readonly string[]): Promise<boolean> {
  for (const id of sourceIds) if (!(await hasCome(db, id))) return false;
  return true;
}

/**
 * Whether a new publication would lack what the guide has of these sources. Where the import of a document breaks off, the
 * copy of the one before has gone.
 */
export async function haveEpgSourcesLostCopies(
  db: SqlDatabase,
  sourceIds: readonly string[],
): Promise<boolean> {
  for (const id of sourceIds) if ((await hasCome(db, id)) && (await copyOf(db, id)).length === 0) return true;
  return false;
}

/** Changes with each new import of a source, with the sources and with their order. */
async function sourceSignature(db: SqlDatabase, sourceIds: readonly string[]): Promise<string> {
  const revisions: [id: string, revision: string | null][] = [];
  for (const id of sourceIds) {
    const row = await db.first<{ revision: string }>(
      'SELECT revision FROM epg_http_validators WHERE provider_id = ?',
      [id],
    );
    revisions.push([id, row?.revision ?? null]);
  }
  return JSON.stringify(revisions);
}

/**
 * Makes the profile's guide out of its imported sources; where two hold the same programme, the later one
 * counts. Sources that are no longer listed lose all they have.
 */
export async function publishProviderEpgSources(
  db: SqlDatabase,
  profileId: string,
  sourceIds: readonly string[],
  timestamp = Date.now(),
  shouldContinue?: ShouldContinue,
): Promise<void> {
  if (sourceIds.length === 0 || !Number.isFinite(timestamp)) throw new Error('Invalid EPG publication');
  const throwIfStopped = cancellationCheck(shouldContinue, 'EPG publication cancelled');
  throwIfStopped();
  await writeEpgLogBack(db);
  /** Gives the tables whose programmes have to be moved before. */
  const publish = (hasMoved: boolean) =>
    inGuideTransaction(db, async (transaction) => {
      // The lock may have been waited for while the profile was removed.
      throwIfStopped();
      const tables: string[] = [];
      for (const id of sourceIds) {
        const copy = await copyOf(transaction, id);
        tables.push(...copy);
        // From now on the guide has nothing of it.
        if (copy.length === 0)
          await transaction.run('DELETE FROM epg_http_validators WHERE provider_id = ?', [id]);
      }
      const signature = await sourceSignature(transaction, sourceIds);
      const isListed = `provider_id IN (${placeholders(sourceIds)})`;
      const isDropped = `${IS_SOURCE_OF_PROFILE} AND NOT ${isListed}`;
      const droppedValues = [...sourceIdRange(profileId), ...sourceIds];
      await dropSourceTables(transaction, isDropped, droppedValues);

      if (hasMoved) for (const table of tables) await transaction.run(`DROP TABLE ${table}`);
      else {
        const { programs, mustMove } = await requireRoomForGuide(transaction, profileId, tables, true);
        if (mustMove) return tables;
        await changeManyEpgPrograms(transaction, programs, async () => {
          await transaction.run('DELETE FROM epg_programs WHERE provider_id = ?', [profileId]);
          for (const table of tables) await transaction.run(copyProgramsSql(table), [profileId]);
        });
      }
      for (const table of EPG_TABLES) {
        await transaction.run(`DELETE FROM ${table} WHERE ${isDropped}`, droppedValues);
      }
      await transaction.run('INSERT OR REPLACE INTO epg_meta (provider_id, updated_at) VALUES (?, ?)', [
        profileId,
        timestamp,
      ]);
      await transaction.run(
        'INSERT OR REPLACE INTO epg_publications (provider_id, source_signature) VALUES (?, ?)',
        [profileId, signature],
      );
      return null;
    });

  const tables = await publish(false);
  if (!tables) return;
  await inGuideTurn(() => moveGuideInParts(db, profileId, { sourceIds, tables }, throwIfStopped));
  await publish(true);
}

/** Whether the profile's guide was made of just these sources as they are now; of none, when none is listed. */
export async function areProviderEpgSourcesPublished(
  db: SqlDatabase,
  profileId: string,
  sourceIds: readonly string[],
): Promise<boolean> {
  const row = await db.first<{ source_signature: string }>(
    'SELECT source_signature FROM epg_publications WHERE provider_id = ?',
    [profileId],
  );
  if (sourceIds.length === 0 || !row) return sourceIds.length === 0 && !row;
  return row.source_signature === (await sourceSignature(db, sourceIds));
}
