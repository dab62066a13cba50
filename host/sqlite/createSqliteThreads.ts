import { mkdir, rm } from 'node:fs/promises';
import { join } from 'node:path';
import { SqliteThread } from './SqliteThread';

export interface SqliteThreads {
  connect(name: string): Promise<SqliteThread>;
  deleteDatabase(name: string): Promise<void>;
}

/** Connections to the database files of one folder. */
export function createSqliteThreads(folder: string): SqliteThreads {
  function fileOf(name: string): string {
    // A name from the page must not lead out of the folder.
    if (!/^[\w-][\w. -]*$/.test(name)) throw new Error(`"${name}" is no name for a database`);
    return join(folder, name);
  }

  return {
    async connect(name) {
      const file = fileOf(name);
      await mkdir(folder, { recursive: true, mode: 0o700 });
      return SqliteThread.open(file);
    },
    async deleteDatabase(name) {
      const file = fileOf(name);
      for (const suffix of ['-wal', '-shm', '']) await rm(file + suffix, { force: true });
    },
  };
}
