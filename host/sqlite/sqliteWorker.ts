import { statfsSync } from 'node:fs';
import { dirname } from 'node:path';
import Database from 'better-sqlite3';
import { serveFromThread } from '../calls/serveFromThread';
import { SqliteConnection } from './SqliteConnection';

export interface DatabaseToOpen {
  file: string;
  /** Bytes that stay free on the disk. */
  keepFree: number;
}

serveFromThread(({ file, keepFree }: DatabaseToOpen) => {
  function hasRoom(): boolean {
    const { bavail, bsize } = statfsSync(dirname(file));
    return bavail * bsize >= keepFree;
  }
  return new SqliteConnection(new Database(file, { timeout: 5_000 }), keepFree > 0 ? hasRoom : undefined);
});
