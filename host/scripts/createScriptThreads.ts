import { join } from 'node:path';
import { pathToFileURL } from 'node:url';
import { MessageChannel, Worker } from 'node:worker_threads';
import type { DeviceRecord } from '../../src/native/host/deviceRecord';
import type { Off } from '../../src/native/off';
import { CallServer } from '../calls/CallServer';
import { ThreadObject } from '../calls/ThreadObject';
import type { Turns } from '../http/Pace';
import type { SqliteThreads } from '../sqlite/createSqliteThreads';
import type { ScriptToRun } from './scriptWorker';
import scriptWorker from './scriptWorker.ts?thread';

/** Several times what the largest imports need. Without a limit the heap grows to three times as much. */
const MOST_HEAP_MB = 512;

const startWorker = () =>
  new Worker(new URL(scriptWorker), { resourceLimits: { maxOldGenerationSizeMb: MOST_HEAP_MB } });

export interface ScriptThreadsOptions {
  dataDirectory: string;
  device: DeviceRecord;
  /** The folder with the scripts of the page that is served. */
  scriptDirectory(): string;
  databases: Pick<SqliteThreads, 'reportDamage'>;
  turns: Turns;
}

export type ScriptThreads = ReturnType<typeof createScriptThreads>;

/** Answers a thread by an object of this one, until it is closed. */
function answerThread(object: object) {
  const { port1, port2 } = new MessageChannel();
  const server = new CallServer((frame) => port1.postMessage(frame), object);
  port1.on('message', (frame) => server.receive(frame));
  port1.unref();
  const close = () => {
    void server.close();
    port1.close();
  };
  return { port: port2, close };
}

/** Runs scripts of the page in threads of their own, with the device's modules and the databases in the same thread. */
export function createScriptThreads(options: ScriptThreadsOptions) {
  const { dataDirectory, device, scriptDirectory, databases, turns } = options;
  const open = new Set<ThreadObject>();
  const starting = new Set<Promise<ThreadObject>>();
  const listeners = new Set<() => void>();

  async function reportDamage(database: string): Promise<void> {
    await databases.reportDamage(database);
    for (const run of listeners) run();
  }

  async function startThread(name: string): Promise<ThreadObject> {
    // A name from the page must not lead out of the folder.
    if (!/^[a-z]+$/i.test(name)) throw new Error(`"${name}" is no name for a script`);
    const { port1, port2: damage } = new MessageChannel();
    port1.on('message', (database) => void reportDamage(database).catch(() => {}));
    port1.unref();
    const script = pathToFileURL(join(scriptDirectory(), `${name}.js`)).href;
    const sharedTurns = answerThread(turns);
    const data: ScriptToRun = { script, dataDirectory, device, damage, turns: sharedTurns.port };
    const thread = await ThreadObject.start(startWorker(), data, [damage, sharedTurns.port]);
    open.add(thread);
    thread.ended.then(() => {
      open.delete(thread);
      port1.close();
      sharedTurns.close();
    });
    return thread;
  }

  return {
    start(name: string): Promise<ThreadObject> {
      const thread = startThread(name);
      starting.add(thread);
      const forget = () => starting.delete(thread);
      thread.then(forget, forget);
      return thread;
    },
    /** Tells when a script has met a damaged database. */
    subscribe(run: () => void): Off {
      listeners.add(run);
      return () => listeners.delete(run);
    },
    /** Completes when all threads that run or start now have ended. */
    async whenEnded(): Promise<void> {
      await Promise.allSettled(starting);
      await Promise.all([...open].map((thread) => thread.ended));
    },
    async close(): Promise<void> {
      await Promise.allSettled(starting);
      await Promise.all([...open].map((thread) => thread.close()));
    },
  };
}
