import type { SqlDatabase } from '../../src/native/sqlEngine';

interface DatabaseFiles {
  open(name: string): Promise<SqlDatabase>;
  renameDatabase(name: string, newName: string): Promise<void>;
}

const NAME = 'velmora.db';
const DAMAGE = /^SQLITE_(NOTADB|CORRUPT)/;

/**
 * A damaged file is set aside under a new name, which `warn` tells, and an empty one takes its place: the app
 * must start, and what can still be read out of the old file is not lost.
 */
export async function openKeyValueDatabase(
  files: DatabaseFiles,
  warn: (message: string) => void,
): Promise<SqlDatabase> {
  const database = await files.open(NAME);
  try {
    await prepare(database);
    return database;
  } catch (error) {
    await database.close();
    if (!DAMAGE.test(String((error as { code?: unknown }).code))) throw error;
  }
  const setAside = `damaged ${new Date().toISOString().replaceAll(':', '-')} ${NAME}`;
  await files.renameDatabase(NAME, setAside);
  warn(
    `The app's settings and lists could not be read. Their file is kept as "${setAside}", and the app starts without them.`,
  );
  const fresh = await files.open(NAME);
  await prepare(fresh);
  return fresh;
}

async function prepare(database: SqlDatabase): Promise<void> {
  await database.exec(`
    PRAGMA journal_mode = WAL;
    PRAGMA synchronous = NORMAL;
    CREATE TABLE IF NOT EXISTS items (key TEXT PRIMARY KEY, value TEXT NOT NULL);
  `);
  const check = await database.first<{ quick_check: string }>('PRAGMA quick_check(1)');
  if (check?.quick_check !== 'ok')
    throw Object.assign(new Error('The file is damaged'), { code: 'SQLITE_CORRUPT' });
}
