import { inWriteTransaction } from '../../core/database/inWriteTransaction';
import { logger } from '../../core/logging/logger';
import { type SqlDatabase, type SqlEngine, sqlEngine } from '../../native/sqlEngine';
import { cleanupSessions } from './cleanupSessions';
import { redactImportError } from './importErrors';
import { applyProviderLibrarySchema } from './schema';

export const PROVIDER_LIBRARY_DATABASE_NAME = 'velmora_provider_library_v4.db';
const LEGACY_DATABASE_NAMES = ['velmora_provider_library.db'];

// Playlist ids are hashes: a publication touches pages all over the indexes. With the usual 16 MB of cache and a
// checkpoint after every 4 MB the same pages would be read and written again and again; now the log is written back
// after an import, or when it has 256 MiB. Only a new file takes the page size, which writes a long list in a tenth less
// time, and can give room back to the disk.
const CONNECTION_SETTINGS = `
  PRAGMA page_size = 8192;
  PRAGMA auto_vacuum = INCREMENTAL;
  PRAGMA journal_mode = WAL;
  PRAGMA synchronous = NORMAL;
  PRAGMA foreign_keys = ON;
  PRAGMA cache_size = -65536;
  PRAGMA wal_autocheckpoint = 32768;
  PRAGMA journal_size_limit = 67108864;`;

async function removeLegacyDatabaseFiles(engine: SqlEngine): Promise<void> {
  for (const name of LEGACY_DATABASE_NAMES) {
    await engine.deleteDatabase(name).catch((error) => {
      logger.warn('[ProviderLibrary] Could not remove obsolete database', {
        name,
        error: redactImportError(error),
      });
    });
  }
}

export async function openProviderLibraryDatabase(engine: SqlEngine): Promise<SqlDatabase> {
  await removeLegacyDatabaseFiles(engine);
  const db = await engine.open(PROVIDER_LIBRARY_DATABASE_NAME);
  await db.exec(CONNECTION_SETTINGS);
  try {
    await inWriteTransaction(db, applyProviderLibrarySchema);
  } catch (error) {
    logger.error('[ProviderLibrary] Schema migration failed', { error: redactImportError(error) });
    throw error;
  }
  // What imports have left over is in nobody's way, and on a full disk there is no room to remove it.
  await cleanupSessions(db, Date.now()).catch((error) => {
    logger.warn('[ProviderLibrary] Could not remove former imports', { error: redactImportError(error) });
  });
  return db;
}

async function connect(): Promise<SqlDatabase> {
  const db = await sqlEngine.open(PROVIDER_LIBRARY_DATABASE_NAME);
  await db.exec(CONNECTION_SETTINGS);
  return db;
}

/** For a script beside the page, which has brought the file up to date. */
export function joinProviderLibraryDatabase(): void {
  writer ??= connect();
}

let writer: Promise<SqlDatabase> | undefined;
let reader: Promise<SqlDatabase> | undefined;

/**
 * The connection that writes. Whatever takes more than one statement runs in its `exclusive`, so that no
 * caller's statement falls into another's transaction. It stays open; a failed open is not tried again.
 */
export function initializeProviderLibraryDatabase(): Promise<SqlDatabase> {
  writer ??= openProviderLibraryDatabase(sqlEngine);
  return writer;
}

export { initializeProviderLibraryDatabase as getProviderLibraryDatabase };

/** A second connection: it reads what was last published while an import writes. */
export function getProviderLibraryReader(): Promise<SqlDatabase> {
  reader ??= initializeProviderLibraryDatabase().then(() =>
    sqlEngine.open(PROVIDER_LIBRARY_DATABASE_NAME, { newConnection: true }),
  );
  return reader;
}
