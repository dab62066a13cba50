import { type SqlDatabase, type SqlEngine, sqlEngine } from '../../native/sqlEngine';
import { EPG_SCHEMA } from './epgSchema';

export const EPG_DATABASE_NAME = 'velmora_epg_v4.db';
/** Held another format; it is deleted unread. */
const FORMER_DATABASE_NAME = 'velmora_epg.db';
const STAGING_TABLE = /^epg_import_[a-z0-9_]+$/;

/** Removes what an ended process and the time have left over. */
async function tidyUp(db: SqlDatabase): Promise<void> {
  const staged = await db.all<{ name: string }>(
    "SELECT name FROM sqlite_master WHERE type = 'table' AND name GLOB 'epg_import_*'",
  );
  for (const { name } of staged) {
    if (STAGING_TABLE.test(name)) await db.exec(`DROP TABLE ${name}`);
  }
  await db.run('DELETE FROM epg_programs WHERE expires_at <= ?', [Date.now()]);
}

export async function openEpgDatabase(engine: SqlEngine): Promise<SqlDatabase> {
  await engine.deleteDatabase(FORMER_DATABASE_NAME);
  const db = await engine.open(EPG_DATABASE_NAME);
  await db.exec(EPG_SCHEMA);
  // The import of a process that has just ended may still hold the file. No query sees what is left over, so the
  // next open removes it; failing here would leave people without a guide until then.
  await tidyUp(db).catch(() => {});
  return db;
}

let shared: Promise<SqlDatabase> | undefined;

/** The connection for reads and deletions. It stays open; a failed open is not tried again. */
export function getEpgDatabase(): Promise<SqlDatabase> {
  shared ??= openEpgDatabase(sqlEngine);
  return shared;
}

/** A connection of its own for one writer, who closes it. Readers go on while it holds a transaction. */
export async function getEpgWriteDatabase(): Promise<SqlDatabase> {
  await getEpgDatabase();
  const db = await sqlEngine.open(EPG_DATABASE_NAME, { newConnection: true });
  try {
    await db.exec('PRAGMA synchronous = NORMAL; PRAGMA busy_timeout = 5000;');
    return db;
  } catch (error) {
    await db.close().catch(() => {});
    throw error;
  }
}
