import { connectToHost } from '../../../src/native/host/connectToHost';
import { INSERT, importedRows, TABLE } from '../importedRows';

const socket = new WebSocket(`ws://${location.host}/`);
const connection = await connectToHost(socket);
const sqlEngine = connection?.modules.sqlEngine;
if (!sqlEngine) throw new Error('The host does not answer');
const db = await sqlEngine.open('bench.db');
await db.exec(`PRAGMA journal_mode = WAL; PRAGMA synchronous = NORMAL; ${TABLE}`);

/** The page's side of the measurements, called from the bench. */
const measurements = {
  /** The time of one round trip; the host sends back what it gets. */
  async echo(count: number): Promise<number> {
    const { onmessage } = socket;
    let answered = () => {};
    socket.onmessage = () => answered();
    const start = performance.now();
    for (let index = 0; index < count; index++) {
      await new Promise<void>((resolve) => {
        answered = resolve;
        socket.send('echo');
      });
    }
    const took = performance.now() - start;
    socket.onmessage = onmessage;
    return took / count;
  },

  async readRow(count: number): Promise<number> {
    const start = performance.now();
    for (let index = 0; index < count; index++) {
      const row = await db.first('SELECT * FROM items WHERE id = ?', [index + 1]);
      if (!row) throw new Error('The row is missing');
    }
    return (performance.now() - start) / count;
  },

  async insertRows(): Promise<number> {
    const statements = importedRows();
    await db.exec(`DROP TABLE items; ${TABLE}`);
    const start = performance.now();
    await db.exclusive(async (inner) => {
      await inner.run('BEGIN IMMEDIATE');
      // As imports do it: the next statement is on its way while the last one is written.
      let writing = Promise.resolve();
      for (const values of statements) {
        const next = inner.run(INSERT, values);
        await writing;
        writing = next;
      }
      await inner.run('COMMIT');
    });
    return performance.now() - start;
  },

  /** The longest time for which the page could do nothing else while it read that many rows. */
  async readList(count: number): Promise<{ took: number; longestHold: number }> {
    let last = performance.now();
    let longestHold = 0;
    const watch = setInterval(() => {
      const now = performance.now();
      longestHold = Math.max(longestHold, now - last);
      last = now;
    });
    const start = performance.now();
    const rows = await db.all('SELECT * FROM items LIMIT ?', [count]);
    const took = performance.now() - start;
    clearInterval(watch);
    if (rows.length !== count) throw new Error('Rows are missing');
    return { took, longestHold };
  },
};

export type Measurements = typeof measurements;
Object.assign(window, { measurements });
