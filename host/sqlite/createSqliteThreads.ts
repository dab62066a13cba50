import { existsSync, readdirSync, renameSync, rmSync } from 'node:fs';
import { mkdir, rename, rm } from 'node:fs/promises';
import { join } from 'node:path';
import { Worker } from 'node:worker_threads';
import { ThreadObject } from '../calls/ThreadObject';
import { databaseFile } from './databaseFile';
import type { DatabaseToOpen } from './openSqliteConnection';
import sqliteWorker from './sqliteWorker.ts?thread';

export interface SqliteThreads {
  connect(name: string): Promise<ThreadObject>;
  deleteDatabase(name: string): Promise<void>;
  renameDatabase(name: string, newName: string): Promise<void>;
  /** The file has damage. It is set aside when it is opened next, and an empty one takes its place. */
  reportDamage(name: string): Promise<void>;
  /** Completes when all connections that are open or asked for now have ended. */
  whenEnded(): Promise<void>;
  close(): Promise<void>;
}

interface SqliteThreadsOptions {
  /** How many wait for their file: a thread takes some 50 ms to start, and the first screen needs several, one after the other. */
  readyThreads?: number;
  /** No rows are added when the disk has fewer free bytes. */
  keepFree?: number;
  /** The folder of pictures, which make way for rows. */
  pictures?: string;
}

// A database in WAL mode is made of three files. The log goes first: left alone, it would be taken for that of
// the next database of this name.
const SUFFIXES = ['-wal', '-shm', ''];

/**
 * Connections to the database files of one folder, each with a thread of its own: a waiting writer must not
 * hold up the very transaction that it waits for.
 */
export function createSqliteThreads(
  folder: string,
  { readyThreads = 0, keepFree = 0, pictures }: SqliteThreadsOptions = {},
): SqliteThreads {
  const opening = new Set<Promise<ThreadObject>>();
  const open = new Set<ThreadObject>();
  const ready = new Set<Worker>();
  const damaged = new Set<string>();
  let isClosed = false;

  function startThread(): Worker {
    const worker = new Worker(new URL(sqliteWorker));
    // One that fails while it waits is not there to be taken; with nobody listening, it would take the host along.
    worker.on('error', () => ready.delete(worker));
    return worker;
  }

  function refill(): void {
    while (!isClosed && open.size + ready.size < readyThreads) ready.add(startThread());
  }

  function takeThread(): Worker {
    const [worker = startThread()] = ready;
    ready.delete(worker);
    return worker;
  }

  const fileOf = (name: string) => databaseFile(folder, name);

  /** At one go: nobody may open the file half way. Of each database the newest damaged copy stays. */
  function setAside(name: string): void {
    const isFormer = (entry: string) => entry.startsWith('damaged ') && entry.includes(` ${name}`);
    for (const former of readdirSync(folder).filter(isFormer)) rmSync(join(folder, former));
    const newName = `damaged ${new Date().toISOString().replaceAll(':', '-')} ${name}`;
    for (const suffix of SUFFIXES) {
      if (existsSync(fileOf(name) + suffix)) renameSync(fileOf(name) + suffix, fileOf(newName) + suffix);
    }
    damaged.delete(name);
  }

  async function openThread(name: string): Promise<ThreadObject> {
    const file = fileOf(name);
    if (isClosed) throw new Error('The databases are closed');
    await mkdir(folder, { recursive: true, mode: 0o700 });
    if (damaged.has(name)) setAside(name);
    const thread = await ThreadObject.start(takeThread(), {
      file,
      keepFree,
      pictures,
    } satisfies DatabaseToOpen);
    open.add(thread);
    // The next page opens the same databases as the one that has gone.
    thread.ended.then(() => {
      open.delete(thread);
      refill();
    });
    return thread;
  }

  refill();
  return {
    connect(name) {
      const thread = openThread(name);
      opening.add(thread);
      const forget = () => opening.delete(thread);
      thread.then(forget, forget);
      return thread;
    },
    async deleteDatabase(name) {
      const file = fileOf(name);
      damaged.delete(name);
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
    async reportDamage(name) {
      fileOf(name);
      damaged.add(name);
    },
    async whenEnded() {
      await Promise.allSettled(opening);
      await Promise.all([...open].map((thread) => thread.ended));
    },
    async close() {
      isClosed = true;
      await Promise.allSettled(opening);
      await Promise.all([
        ...[...open].map((thread) => thread.close()),
        ...[...ready].map((worker) => worker.terminate()),
      ]);
    },
  };
}
