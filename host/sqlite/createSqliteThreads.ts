import { mkdir, rename, rm } from 'node:fs/promises';
import { join } from 'node:path';
import { ThreadObject } from '../calls/ThreadObject';
import sqliteWorker from './sqliteWorker.ts?thread';

export interface SqliteThreads {
  connect(name: string): Promise<ThreadObject>;
  deleteDatabase(name: string): Promise<void>;
  renameDatabase(name: string, newName: string): Promise<void>;
  close(): Promise<void>;
}

// A database in WAL mode is made of three files. The log goes first: left alone, it would be taken for that of
// the next database of this name.
const SUFFIXES = ['-wal', '-shm', ''];

/**
 * Connections to the database files of one folder, each with a thread of its own: a waiting writer must not
 * hold up the very transaction that it waits for.
 */
export function createSqliteThreads(folder: string): SqliteThreads {
  const open = new Set<ThreadObject>();

  function fileOf(name: string): string {
    // A name from the page must not lead out of the folder.
    if (!/^[\w-][\w. -]*$/.test(name)) throw new Error(`"${name}" is no name for a database`);
    return join(folder, name);
  }

  return {
    async connect(name) {
      const file = fileOf(name);
      await mkdir(folder, { recursive: true, mode: 0o700 });
      const thread = await ThreadObject.start(sqliteWorker, file);
      open.add(thread);
      thread.ended.then(() => open.delete(thread));
      return thread;
    },
    async deleteDatabase(name) {
      const file = fileOf(name);
      for (const suffix of SUFFIXES) await rm(file + suffix, { force: true });
    },
    async renameDatabase(name, newName) {
      const [from, to] = [fileOf(name), fileOf(newName)];
      for (const suffix of SUFFIXES) {
        await rename(from + suffix, to + suffix).catch((error: NodeJS.ErrnoException) => {
          if (error.code !== 'ENOENT') throw error;
        });
      }
    },
    async close() {
      await Promise.all([...open].map((thread) => thread.close()));
    },
  };
}
