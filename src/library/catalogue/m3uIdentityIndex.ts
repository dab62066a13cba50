import { chunkValues } from '../../core/database/chunkValues';
import { inWriteTransaction } from '../../core/database/inWriteTransaction';
import type { SqlDatabase } from '../../native/sqlEngine';
import { sectionOfKind } from '../keys/librarySection';
import type { LibraryKind, M3UIdentityAlias } from '../libraryTypes';
import { LIBRARY_TABLES } from './libraryTables';
import { getProviderLibraryReader, initializeProviderLibraryDatabase } from './providerLibraryDatabase';
import { placeholderRows } from './stagingStatements';

/** Keeps the aliases until they are applied. One that waits already stays as it is. */
export async function persistM3UIdentityAliases(
  transaction: SqlDatabase,
  aliases: readonly M3UIdentityAlias[],
  sourceGeneration: string | undefined,
): Promise<void> {
  for (const chunk of chunkValues(aliases, 100)) {
    await transaction.run(
      `INSERT OR IGNORE INTO provider_identity_aliases
        (provider_id, section, old_item_id, new_item_id, source_generation, created_at)
       VALUES ${placeholderRows(chunk.length, 6)}`,
      chunk.flatMap(({ providerId, section, oldItemId, newItemId }) => [
        providerId,
        section,
        oldItemId,
        newItemId,
        sourceGeneration,
        Date.now(),
      ]),
    );
  }
}

function unindexedSql(table: string, identityKind: 'item' | 'episode'): string {
  return `SELECT 1 FROM ${table} AS item WHERE item.source_id = ? AND NOT EXISTS (
      SELECT 1 FROM provider_m3u_identity_index AS entry
      WHERE entry.source_id = item.source_id AND entry.section = ? AND entry.identity_kind = '${identityKind}'
        AND entry.item_id = item.id) LIMIT 1`;
}

/** Whether every stored item of a kind has its identity on record. Kinds not asked for count as complete. */
export async function getProviderM3UIdentityIndexStatus(
  providerId: string,
  kinds: readonly LibraryKind[],
): Promise<Record<LibraryKind, boolean>> {
  const db = await getProviderLibraryReader();
  const status = { live: true, movie: true, series: true };
  for (const kind of kinds) {
    const checks = [unindexedSql(LIBRARY_TABLES[kind].active, 'item')];
    if (kind === 'series') checks.push(unindexedSql('provider_series_episodes', 'episode'));
    for (const sql of checks) {
      if (await db.first(sql, [providerId, sectionOfKind(kind)])) status[kind] = false;
    }
  }
  return status;
}

/** The aliases of published imports that were not applied yet, oldest first. */
export async function getPendingM3UIdentityAliases(): Promise<M3UIdentityAlias[]> {
  const db = await getProviderLibraryReader();
  return db.all<M3UIdentityAlias>(
    `SELECT provider_id AS providerId, section, old_item_id AS oldItemId, new_item_id AS newItemId
     FROM provider_identity_aliases ORDER BY created_at, provider_id, section, old_item_id, new_item_id`,
  );
}

/** A renamed playlist has one for each of its items. */
export async function clearPendingM3UIdentityAliases(aliases: readonly M3UIdentityAlias[]): Promise<void> {
  if (aliases.length === 0) return;
  const keys = aliases.map(({ providerId, section, oldItemId, newItemId }) => [
    providerId,
    section,
    oldItemId,
    newItemId,
  ]);
  await inWriteTransaction(await initializeProviderLibraryDatabase(), async (transaction) => {
    for (const chunk of chunkValues(keys, 10_000)) {
      await transaction.run(
        `DELETE FROM provider_identity_aliases WHERE rowid IN (
          SELECT alias.rowid FROM json_each(?) AS cleared CROSS JOIN provider_identity_aliases AS alias
            ON alias.provider_id = cleared.value ->> 0 AND alias.section = cleared.value ->> 1
            AND alias.old_item_id = cleared.value ->> 2 AND alias.new_item_id = cleared.value ->> 3)`,
        [JSON.stringify(chunk)],
      );
    }
  });
}
