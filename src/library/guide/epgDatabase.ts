import { shrinkDatabase } from '../../core/database/shrinkDatabase';
import { logger } from '../../core/logging/logger';
import { type SqlDatabase, type SqlEngine, sqlEngine } from '../../native/sqlEngine';
import { EPG_FILE_FORMAT, EPG_SCHEMA } from './epgSchema';
import { listImportTables, listSourceTables } from './epgSourceTables';
import { inGuideTurn } from './guideWriteTurns';

export const EPG_DATABASE_NAME = 'velmora_epg_v4.db';
/** Held another format; it is deleted unread. */
const FORMER_DATABASE_NAME = 'velmora_epg.db';

async function dropTablesOfNoSource(db: SqlDatabase): Promise<void> {
  const kept = await listSourceTables(db);
  for (const table of await listImportTables(db))
    if (!kept.includes(table)) await db.run(`DROP TABLE ${table}`);
}

/** Removes what an ended process and the time have left over. */
async function tidyUp(db: SqlDatabase): Promise<void> {
  const now = Date.now();
  await dropTablesOfNoSource(db);
  for (const table of await listSourceTables(db)) {
    const isCurrent = await db.first(`SELECT 1 FROM ${table} WHERE expires_at > ? LIMIT 1`, [now]);
    if (!isCurrent) await db.run(`DROP TABLE ${table}`);
  }
  await db.run('DELETE FROM epg_programs WHERE expires_at <= ?', [now]);
}

const isNew = async (db: SqlDatabase) =>
  (await db.first<{ page_count: number }>('PRAGMA page_count'))?.page_count === 0;

/**
 * Earlier versions let guides fill the disk, in files that give nothing back. A guide can be loaded again, what people set
 * meanwhile is lost.
 */
async function takesLastRoom(db: SqlDatabase): Promise<boolean> {
  const format = await db.first<{ auto_vacuum: number }>('PRAGMA auto_vacuum');
  return format?.auto_vacuum === 0 && !(await isNew(db)) && !(await db.hasRoom(0));
}

export async function openEpgDatabase(engine: SqlEngine): Promise<SqlDatabase> {
  await engine.deleteDatabase(FORMER_DATABASE_NAME);
  let db = await engine.open(EPG_DATABASE_NAME);
  if (await takesLastRoom(db)) {
    await engine.deleteDatabase(EPG_DATABASE_NAME);
    db = await engine.open(EPG_DATABASE_NAME);
  }
  if (await isNew(db)) await db.exec(EPG_FILE_FORMAT);
  await db.exec(EPG_SCHEMA);
  // The import of a process that has just ended may still hold the file. No query sees what is left over, so the
  // next open removes it; failing here would leave people without a guide until then.
  await tidyUp(db).catch(() => {});
  return db;
}

let shared: Promise<SqlDatabase> | undefined;

/** For a script beside the page, which has brought the file up to date. */
export function joinEpgDatabase(): void {
  shared ??= sqlEngine.open(EPG_DATABASE_NAME);
}

/** The connection for reads and deletions. It stays open; a failed open is not tried again. */
export function getEpgDatabase(): Promise<SqlDatabase> {
  shared ??= openEpgDatabase(sqlEngine);
  return shared;
}

/** For a time at which nobody imports: whoever filled these tables has been killed. */
export async function dropUnfinishedEpgImports(): Promise<void> {
  const db = await getEpgDatabase();
  await inGuideTurn(() => dropTablesOfNoSource(db));
}

// 8 MiB of pages: what is in the log takes its room twice until it is written back.
const WRITER_SETTINGS = `
  PRAGMA synchronous = NORMAL;
  PRAGMA wal_autocheckpoint = 512;`;

/**
 * A connection of its own for one writer, who ends it with `closeEpgWriteDatabase`. Readers go on while it holds a
 * transaction.
 */
export async function getEpgWriteDatabase(): Promise<SqlDatabase> {
  await getEpgDatabase();
  const db = await sqlEngine.open(EPG_DATABASE_NAME, { newConnection: true });
  try {
    await db.exec(WRITER_SETTINGS);
    return db;
  } catch (error) {
    await db.close().catch(() => {});
    throw error;
  }
}

/** Gives the room of the log back. It never fails: all that was written is stored already. */
export async function writeEpgLogBack(db: SqlDatabase): Promise<void> {
  try {
    // It holds up its thread until nobody writes: a transaction of the same thread would never end.
    await inGuideTurn(() => db.exclusive((alone) => alone.exec('PRAGMA wal_checkpoint(TRUNCATE)')));
  } catch (error) {
    logger.warn('[EPG] Failed to write the log back', error);
  }
}

/** For work that takes a while: what screens read comes over the other connection. */
export async function withEpgWriter(work: (db: SqlDatabase) => Promise<void>): Promise<void> {
  const db = await getEpgWriteDatabase();
  try {
    await work(db);
  } finally {
    await closeEpgWriteDatabase(db);
  }
}

/** Gives the room of what has been deleted back to the disk. */
export function shrinkEpgDatabase(): Promise<void> {
  return withEpgWriter((db) => shrinkDatabase(db, inGuideTurn));
}

export async function closeEpgWriteDatabase(db: SqlDatabase): Promise<void> {
  await writeEpgLogBack(db);
  await db.close().catch((error) => logger.warn('[EPG] Failed to close guide writer', error));
}
