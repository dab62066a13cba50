import { chunkValues } from '../../core/database/chunkValues';
import { inWriteTransaction } from '../../core/database/inWriteTransaction';
import type { SqlDatabase } from '../../native/sqlEngine';
import { sectionOfKind } from '../keys/librarySection';
import type { LibraryKind, M3UIdentityAlias } from '../libraryTypes';
import { LIBRARY_TABLES } from './libraryTables';
import { preferNames } from './m3uIdentityAliases';
import { getProviderLibraryReader, initializeProviderLibraryDatabase } from './providerLibraryDatabase';
import { placeholderRows } from './stagingStatements';

/**
 * What a session has staged of a kind's identities: those of items stand in their own rows. The session is its value,
 * twice. Only channels need their names: the signature has that of all others, but not of a channel with a guide id.
 */
export const stagedM3UIdentities = (kind: LibraryKind): string => `
  SELECT 'item' AS identity_kind, id AS item_id, locator, metadata_signature, ${kind === 'live' ? 'name' : "''"} AS name
  FROM ${LIBRARY_TABLES[kind].staging} WHERE import_session_id = ? AND metadata_signature IS NOT NULL
  UNION ALL SELECT identity_kind, item_id, locator, metadata_signature, '' FROM provider_staged_m3u_identities
  WHERE import_session_id = ? AND section = '${sectionOfKind(kind)}'`;

/** The last part of the address, which mostly stays when a provider moves: "12345" of "http://tv.example/live/12345". */
const FILE = "substr(locator, length(rtrim(locator, replace(locator, '/', ''))) + 1) AS file";

/**
 * Most lists come again with nearly all of their items, so only what is known of those that are gone is looked for.
 * Each side is grouped before they meet: a series has a row for each of its episodes, all of one signature, and joined
 * row by row a thousand of them would make a million pairs. "NOT IN" goes by one text: for a pair that is not there, SQLite
 * looks through all others.
 *
 * Channels in several qualities share their guide id and group, and so their signature. After a move to another server
 * only their names tell them apart, and what is listed twice under one name only its number.
 */
function matchSql(kind: LibraryKind): string {
  const matchesBy = (
    property: 'locator' | 'metadata_signature',
    candidates: string,
    ...details: string[]
  ) => {
    const mark = ['identity_kind', property, ...details].join(', ');
    const groupsOf = (entries: string) => `
      SELECT ${mark}, min(item_id) AS item_id FROM (SELECT *, ${FILE} FROM ${entries})
      WHERE ${property} <> '' AND ${property} IN (SELECT ${property} FROM ${candidates})
      GROUP BY ${mark} HAVING min(item_id) = max(item_id)`;
    return `
      SELECT former.item_id AS oldItemId, new.item_id AS newItemId, ${property === 'locator'} AS isByAddress
      FROM (${groupsOf('stored')}) AS former JOIN (${groupsOf('staged')}) AS new USING (${mark})
      WHERE new.item_id <> '' AND (identity_kind, former.item_id) IN (SELECT identity_kind, item_id FROM gone)`;
  };
  const sharedIn = (entries: string) => `
    SELECT metadata_signature FROM ${entries} WHERE metadata_signature IN (SELECT metadata_signature FROM gone)
    GROUP BY identity_kind, metadata_signature HAVING min(item_id) < max(item_id)`;
  return `
    WITH
      staged AS MATERIALIZED (${stagedM3UIdentities(kind)}),
      stored AS NOT MATERIALIZED (
        SELECT * FROM provider_m3u_identity_index WHERE source_id = ? AND section = '${sectionOfKind(kind)}'),
      gone AS MATERIALIZED (
        SELECT identity_kind, item_id, locator, metadata_signature FROM stored
        WHERE item_id <> '' AND identity_kind || item_id NOT IN (SELECT identity_kind || item_id FROM staged)),
      shared AS MATERIALIZED (${sharedIn('stored')} UNION ${sharedIn('staged')})
    ${matchesBy('locator', 'gone')}
    UNION ALL ${matchesBy('metadata_signature', 'gone')}
    UNION ALL ${matchesBy('metadata_signature', 'shared', 'name')}
    UNION ALL ${matchesBy('metadata_signature', 'shared', 'name', 'file')}`;
}

/** From the ids of the published items of a kind to those that the session has staged for the same items. */
export async function resolvePersistedM3UIdentityAliases(
  db: SqlDatabase,
  providerId: string,
  sessionId: string,
  kind: LibraryKind,
): Promise<M3UIdentityAlias[]> {
  type Match = Pick<M3UIdentityAlias, 'oldItemId' | 'newItemId'> & { isByAddress: number };
  const matches = await db.all<Match>(matchSql(kind), [sessionId, sessionId, providerId]);
  const section = sectionOfKind(kind);
  const aliasesOf = (isByAddress: number) =>
    matches
      .filter((match) => match.isByAddress === isByAddress)
      .map(({ oldItemId, newItemId }) => ({ providerId, section, oldItemId, newItemId }));
  return preferNames(aliasesOf(1), aliasesOf(0));
}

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
