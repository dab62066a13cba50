import { deleteRows, thinOutOnFullDisk } from '../../core/database/deleteRows';
import { inWriteTransaction } from '../../core/database/inWriteTransaction';
import { shrinkDatabase } from '../../core/database/shrinkDatabase';
import { cleanupSessions } from './cleanupSessions';
import { STAGING_TABLES } from './libraryTables';
import { completeM3UIdentities } from './m3uIdentityLists';
import { closeImportSessions } from './openImportSessions';
import { getProviderLibraryReader, initializeProviderLibraryDatabase } from './providerLibraryDatabase';
import { PROVIDER_LIBRARY_SCHEMA_VERSION } from './schema';

/** What a provider owns, with the column that names it. */
const TABLES_BY_PROVIDER: readonly [table: string, column: string][] = [
  ...STAGING_TABLES.map((table): [string, string] => [table, 'source_id']),
  ['provider_import_sessions', 'source_id'],
  ['provider_categories', 'source_id'],
  ['provider_channels', 'source_id'],
  ['provider_movies', 'source_id'],
  ['provider_series', 'source_id'],
  ['provider_series_episodes', 'source_id'],
  ['provider_section_health', 'source_id'],
  ['provider_sources', 'source_id'],
];

/**
 * What playlist items were known by, and where they went. No load brings it again, and without it nothing that people
 * made of an item finds it at a new address.
 */
const IDENTITIES_BY_PROVIDER: typeof TABLES_BY_PROVIDER = [
  ['provider_m3u_identity_index', 'source_id'],
  ['provider_missing_m3u_items', 'source_id'],
  ['provider_identity_aliases', 'provider_id'],
];

export async function cleanupExpiredProviderLibraryImportSessions(
  now = Date.now(),
): Promise<{ cancelled: number; deleted: number }> {
  return cleanupSessions(await initializeProviderLibraryDatabase(), now);
}

/** For a time at which nobody imports: whoever began them has been killed. */
export async function cancelOpenProviderLibraryImports(): Promise<void> {
  await cleanupSessions(await initializeProviderLibraryDatabase(), Date.now(), 0);
}

/** Of a provider that has gone for good. */
export const deleteProviderLibrary = (providerId: string): Promise<void> =>
  deleteProviderRows(providerId, [...TABLES_BY_PROVIDER, ...IDENTITIES_BY_PROVIDER]);

/** For a provider whose library comes anew, perhaps from another address. */
export const emptyProviderLibrary = (providerId: string): Promise<void> =>
  deleteProviderRows(providerId, TABLES_BY_PROVIDER);

async function deleteProviderRows(providerId: string, ownTables: typeof TABLES_BY_PROVIDER): Promise<void> {
  const db = await initializeProviderLibraryDatabase();
  const tables = ownTables.map(([table, column]) => ({
    table,
    condition: `${column} = ?`,
    values: [providerId],
  }));
  await db.exclusive(async (alone) => {
    for (const rows of tables) await thinOutOnFullDisk(alone, rows);
    await inWriteTransaction(alone, async (transaction) => {
      if (ownTables === TABLES_BY_PROVIDER) await completeM3UIdentities(transaction, providerId);
      for (const rows of tables) await deleteRows(transaction, rows);
    });
  });
  closeImportSessions((session) => session.sourceId === providerId);
}

/** Gives the room of what has been deleted back to the disk. */
export async function shrinkProviderLibraryDatabase(): Promise<void> {
  await shrinkDatabase(await initializeProviderLibraryDatabase());
}

/** Removes the libraries that were published with an end to their life. Gives their number. */
export async function clearExpiredProviderLibraries(now = Date.now()): Promise<number> {
  const reader = await getProviderLibraryReader();
  const expired = await reader.all<{ id: string }>(
    'SELECT source_id AS id FROM provider_sources WHERE expires_at <= ?',
    [now],
  );
  for (const { id } of expired) await emptyProviderLibrary(id);
  return expired.length;
}

async function emptyTables(tables: typeof TABLES_BY_PROVIDER): Promise<void> {
  await inWriteTransaction(await initializeProviderLibraryDatabase(), async (transaction) => {
    if (tables === TABLES_BY_PROVIDER) await completeM3UIdentities(transaction);
    for (const [table] of tables) await transaction.run(`DELETE FROM ${table}`);
    await transaction.exec(`PRAGMA user_version = ${PROVIDER_LIBRARY_SCHEMA_VERSION}`);
  });
  closeImportSessions(() => true);
}

export const clearProviderLibraryDatabase = (): Promise<void> =>
  emptyTables([...TABLES_BY_PROVIDER, ...IDENTITIES_BY_PROVIDER]);

/** For providers that stay: all of it comes anew. */
export const emptyProviderLibraries = (): Promise<void> => emptyTables(TABLES_BY_PROVIDER);
