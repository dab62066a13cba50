import { statfsSync, statSync } from 'node:fs';
import { dirname } from 'node:path';
import Database from 'better-sqlite3';
import { clearPictures } from '../pictures/clearPictures';
import { type HasRoom, SqliteConnection } from './SqliteConnection';

export interface DatabaseToOpen {
  file: string;
  /** Bytes that stay free on the disk, whatever is added to the database. */
  keepFree: number;
  /** The folder of pictures, which make way for rows. */
  pictures?: string;
}

export function openSqliteConnection(
  { file, keepFree, pictures }: DatabaseToOpen,
  timeout = 5_000,
): SqliteConnection {
  const database = new Database(file, { timeout });
  const read = (pragma: string) => database.pragma(pragma, { simple: true }) as number;

  const hasRoom: HasRoom = (written, added, mayClear) => {
    const { bavail, bsize } = statfsSync(dirname(file));
    const pageSize = read('page_size');
    // The file grows by these when the log is written back.
    const inLogAlone = Math.max(0, read('page_count') * pageSize - statSync(file).size);
    const empty = read('freelist_count') * pageSize;
    // All that is added is in the log first, and stays there until it is in the file as well.
    const missing = keepFree + inLogAlone + written + Math.max(0, added - empty) - bavail * bsize;
    return missing <= 0 || (mayClear && pictures !== undefined && clearPictures(pictures, missing));
  };
  return new SqliteConnection(database, keepFree > 0 ? hasRoom : undefined);
}
