import { join } from 'node:path';
import type { MessagePort } from 'node:worker_threads';
import { CallClient } from '../../src/native/host/CallClient';
import { createSqlEngine, type SqlConnection } from '../../src/native/host/createSqlEngine';
import { createDeviceFacts, type DeviceRecord } from '../../src/native/host/deviceRecord';
import type { StartScript } from '../../src/native/scriptThreads';
import { serveFromThread } from '../calls/serveFromThread';
import { createFileStore } from '../files/createFileStore';
import { gunzip } from '../files/gunzip';
import { createHttpClient } from '../http/createHttpClient';
import type { Turns } from '../http/Pace';
import { KEPT_FREE } from '../keptFree';
import { databaseFile } from '../sqlite/databaseFile';
import { openSqliteConnection } from '../sqlite/openSqliteConnection';

export interface ScriptToRun {
  /** Its address. */
  script: string;
  dataDirectory: string;
  device: DeviceRecord;
  /** Takes the names of damaged databases. */
  damage: MessagePort;
  /** Asks the host when the servers of providers may be asked: they count the questions of all threads. */
  turns: MessagePort;
}

/** A script waits for whoever writes: nobody else is held up by it. */
const LOCK_PATIENCE_MS = 600_000;

/** SQLite answers at once in its own thread. Without a pause a script of many statements hears nothing for seconds. */
const LONGEST_HOLD_MS = 16;
let heardAt = performance.now();

async function answer<T>(result: T): Promise<T> {
  if (performance.now() - heardAt >= LONGEST_HOLD_MS) {
    await new Promise(setImmediate);
    heardAt = performance.now();
  }
  return result;
}

const REFUSED = async () => {
  throw new Error('Only the page removes databases');
};

function connect(dataDirectory: string, name: string): SqlConnection {
  const database = {
    file: databaseFile(join(dataDirectory, 'databases'), name),
    keepFree: KEPT_FREE,
    pictures: join(dataDirectory, 'pictures'),
  };
  const connection = openSqliteConnection(database, LOCK_PATIENCE_MS);
  return {
    exec: async (script) => answer(connection.exec(script)),
    run: async (sql, values) => answer(connection.run(sql, values)),
    first: async <T>(sql: string, values?: Parameters<SqlConnection['first']>[1]) =>
      answer(connection.first(sql, values) as T | null),
    all: async <T>(sql: string, values?: Parameters<SqlConnection['all']>[1]) =>
      answer(connection.all(sql, values) as T[]),
    hasRoom: async (...question) => connection.hasRoom(...question),
    enterExclusive: async () => connection.enterExclusive(),
    leaveExclusive: async () => connection.leaveExclusive(),
    close: async () => connection.close(),
  };
}

function connectTurns(port: MessagePort): Turns {
  const client = new CallClient((frame) => port.postMessage(frame));
  port.on('message', (frame) => client.receive(frame));
  port.unref();
  return client.object<Turns>({ id: 1, methods: ['awaitTurn', 'noteAnswer'], members: {} });
}

serveFromThread(async ({ script, dataDirectory, device, damage, turns }: ScriptToRun) => {
  const httpClient = createHttpClient(connectTurns(turns));
  const { start } = (await import(/* @vite-ignore */ script)) as { start: StartScript };
  const served = await start({
    deviceFacts: createDeviceFacts(device),
    fileStore: createFileStore({
      cacheDirectory: join(dataDirectory, 'cache'),
      httpClient,
      pictures: join(dataDirectory, 'pictures'),
    }),
    gunzip,
    httpClient,
    sqlEngine: createSqlEngine({
      connect: async (name) => connect(dataDirectory, name),
      deleteDatabase: REFUSED,
      reportDamage: async (name) => damage.postMessage(name),
    }),
  });
  return {
    ...served,
    // Whatever it was doing: what is not committed does not count.
    close: () => void setImmediate(() => setImmediate(() => process.exit())),
  };
});
