import { statfsSync, statSync } from 'node:fs';
import { dirname } from 'node:path';
import Database from 'better-sqlite3';
import { SqliteConnection } from './SqliteConnection';

export interface DatabaseToOpen {
  file: string;
  /** Bytes that stay free on the disk when the log has been written back. */
  keepFree: number;
}

export function openSqliteConnection({ file, keepFree }: DatabaseToOpen, timeout = 5_000): SqliteConnection {
  function hasRoom(): boolean {
    const { bavail, bsize } = statfsSync(dirname(file));
    const log = statSync(`${file}-wal`, { throwIfNoEntry: false });
    return bavail * bsize >= keepFree + (log?.size ?? 0);
  }
  return new SqliteConnection(new Database(file, { timeout }), keepFree > 0 ? hasRoom : undefined);
}
