import { statfsSync, statSync } from 'node:fs';
import { dirname } from 'node:path';
import Database from 'better-sqlite3';
import { type HasRoom, SqliteConnection } from './SqliteConnection';

export interface DatabaseToOpen {
  file: string;
  /** Bytes that stay free on the disk, whatever is added to the database. */
  keepFree: number;
}

export function openSqliteConnection({ file, keepFree }: DatabaseToOpen, timeout = 5_000): SqliteConnection {
  const database = new Database(file, { timeout });
  const read = (pragma: string) => database.pragma(pragma, { simple: true }) as number;

  const hasRoom: HasRoom = (written, added) => {
    const { bavail, bsize } = statfsSync(dirname(file));
    const pageSize = read('page_size');
    // The file grows by these when the log is written back.
    const inLogAlone = Math.max(0, read('page_count') * pageSize - statSync(file).size);
    const empty = read('freelist_count') * pageSize;
    // All that is added is in the log first, and stays there until it is in the file as well.
    return bavail * bsize - inLogAlone - written - Math.max(0, added - empty) >= keepFree;
  };
  return new SqliteConnection(database, keepFree > 0 ? hasRoom : undefined);
}
