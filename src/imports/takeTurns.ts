import type { SqlDatabase, SqlEngine } from '../native/sqlEngine';

/**
 * Whoever writes more than one statement waits for the page, which writes into the same databases: SQLite alone gives up
 * on a locked file after some seconds, and a long list takes longer to publish.
 */
export function takeTurns(engine: SqlEngine, ask: (database: string, id: number) => void) {
  const waiting = new Map<number, () => Promise<void>>();
  let last = 0;

  function inTurn<T>(database: string, work: () => Promise<T>): Promise<T> {
    return new Promise((resolve, reject) => {
      const id = ++last;
      waiting.set(id, () => work().then(resolve, reject));
      ask(database, id);
    });
  }

  const engineInTurns: SqlEngine = {
    async open(name, options) {
      const db = await engine.open(name, options);
      const { exec, run, first, all, hasRoom } = db;
      return {
        ...{ exec, run, first, all, hasRoom },
        exclusive: (work: (db: SqlDatabase) => Promise<unknown>) => inTurn(name, () => db.exclusive(work)),
        close: () => db.close(),
      } as SqlDatabase;
    },
    deleteDatabase: engine.deleteDatabase,
  };

  return {
    engine: engineInTurns,
    async runTurn(id: number): Promise<void> {
      const work = waiting.get(id);
      waiting.delete(id);
      await work?.();
    },
  };
}
