import type { SqlDatabase } from '../../native/sqlEngine';

/** A megabyte or two: whoever wants to write hardly waits, and even a full disk has room for the log. */
const PAGES_AT_ONCE = 100;

async function read(db: SqlDatabase, pragma: string): Promise<number> {
  const row = await db.first<Record<string, number>>(`PRAGMA ${pragma}`);
  return row?.[pragma] ?? 0;
}

/** The bytes of the file that hold something. */
export async function usedBytes(db: SqlDatabase): Promise<number> {
  const pages = (await read(db, 'page_count')) - (await read(db, 'freelist_count'));
  return pages * (await read(db, 'page_size'));
}

/** Gives the empty pages of a database back to the disk. `inTurn` keeps other writers out of each step. */
export async function shrinkDatabase(
  db: SqlDatabase,
  inTurn: (step: () => Promise<void>) => Promise<void> = (step) => step(),
): Promise<void> {
  const run = (script: string) => inTurn(() => db.exclusive((alone) => alone.exec(script)));
  const writeLogBack = () => run('PRAGMA wal_checkpoint(TRUNCATE)');
  // What found no room has left its log.
  await writeLogBack();
  let empty = await read(db, 'freelist_count');
  if (empty === 0) return;
  if ((await read(db, 'auto_vacuum')) === 0) {
    // A file of an earlier version has to be written anew, once; until it is done, what is in it is there three times.
    const used = await usedBytes(db);
    if (await db.hasRoom(2 * used, 0)) await run('PRAGMA auto_vacuum = INCREMENTAL; VACUUM');
  } else {
    let before: number;
    do {
      before = empty;
      await run(`PRAGMA incremental_vacuum(${PAGES_AT_ONCE})`);
      empty = await read(db, 'freelist_count');
    } while (empty > 0 && empty < before);
  }
  await writeLogBack();
}
