import { rmSync } from 'node:fs';
import { join } from 'node:path';
import Database from 'better-sqlite3';
import type { WebSocket } from 'ws';
import type { Figure } from './Bench';
import { bestOf } from './bestOf';
import type { Measurements } from './hostPage/page';
import { INSERT, importedRows, TABLE } from './importedRows';
import { openHostPage } from './openHostPage';

const ROUND_TRIPS = 2_000;
const LONG_LIST = 60_000;

/** The host's speed as a page in Chromium sees it. */
export default async function measureHost(): Promise<Figure[]> {
  const { page, dataDirectory, close } = await openHostPage('hostPage', answerEchoes);
  const run = <K extends keyof Measurements>(name: K, count = 0) =>
    page.evaluate(`measurements.${name}(${count})`) as ReturnType<Measurements[K]>;
  try {
    const insert = await bestOf(3, {
      took: () => run('insertRows'),
      floor: () => insertDirectly(join(dataDirectory, 'floor.db')),
    });
    const read = await bestOf(5, {
      took: () => run('readRow', ROUND_TRIPS),
      floor: () => run('echo', ROUND_TRIPS),
    });
    const list = await run('readList', LONG_LIST);
    return [
      { what: 'read one row / bare echo', ...read, limit: 2 },
      { what: 'insert 300,000 rows / SQLite alone', ...insert, limit: 2.5 },
      { what: 'read 60,000 rows', took: list.took },
      { what: 'longest hold of the page meanwhile', took: list.longestHold },
    ];
  } finally {
    await close();
  }
}

/** Sends back "echo" before anything of the host looks at it. */
function answerEchoes(socket: WebSocket): void {
  const emit = socket.emit.bind(socket);
  socket.emit = (event: string | symbol, ...args: unknown[]) => {
    const [data] = args;
    if (event !== 'message' || !Buffer.isBuffer(data) || data[0] !== 0x65) return emit(event, ...args);
    socket.send(data, { binary: false });
    return true;
  };
}

function insertDirectly(file: string): number {
  rmSync(file, { force: true });
  const database = new Database(file);
  database.exec(`PRAGMA journal_mode = WAL; PRAGMA synchronous = NORMAL; ${TABLE}`);
  const statements = importedRows();
  const insert = database.prepare(INSERT);
  const start = performance.now();
  database.exec('BEGIN IMMEDIATE');
  for (const values of statements) insert.run(values);
  database.exec('COMMIT');
  const took = performance.now() - start;
  database.close();
  return took;
}
