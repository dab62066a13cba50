import type { SqlDatabase, SqlEngine, SqlValue } from '../sqlEngine';

/** One connection of the host: its calls run in the order in which they came. */
export interface SqlConnection extends Omit<SqlDatabase, 'exclusive'> {
  /** Between these two a transaction that was not open before is nobody else's; it is rolled back at the end. */
  enterExclusive(): Promise<void>;
  leaveExclusive(): Promise<void>;
}

export interface SqlConnections {
  connect(name: string): Promise<SqlConnection>;
  deleteDatabase(name: string): Promise<void>;
}

/** Shares connections by name and keeps exclusive work apart, on the side where that work runs. */
export function createSqlEngine(connections: SqlConnections): SqlEngine {
  const shared = new Map<string, Promise<SqlDatabase>>();

  function openShared(name: string): Promise<SqlDatabase> {
    const known = shared.get(name);
    if (known) return known;
    const forget = () => {
      if (shared.get(name) === opening) shared.delete(name);
    };
    const opening = connections
      .connect(name)
      .then((connection) => new TurnTakingDatabase(connection, forget));
    shared.set(name, opening);
    opening.catch(forget);
    return opening;
  }

  return {
    open(name, options) {
      if (!options?.newConnection) return openShared(name);
      return connections.connect(name).then((connection) => new TurnTakingDatabase(connection));
    },
    async deleteDatabase(name) {
      // Whoever opens the name next must not get the connection to the deleted file.
      const open = await shared.get(name)?.catch(() => null);
      await open?.close();
      await connections.deleteDatabase(name);
    },
  };
}

class TurnTakingDatabase implements SqlDatabase {
  readonly #connection: SqlConnection;
  readonly #onClose: (() => void) | undefined;
  /** Ends with the exclusive work that was asked for last; null while there is none. */
  #busy: Promise<unknown> | null = null;
  #closing: Promise<void> | null = null;

  constructor(connection: SqlConnection, onClose?: () => void) {
    this.#connection = connection;
    this.#onClose = onClose;
  }

  exec = (script: string) => this.#inTurn(() => this.#connection.exec(script));
  run = (sql: string, values?: SqlValue[]) => this.#inTurn(() => this.#connection.run(sql, values));
  first = <T>(sql: string, values?: SqlValue[]) => this.#inTurn(() => this.#connection.first<T>(sql, values));
  all = <T>(sql: string, values?: SqlValue[]) => this.#inTurn(() => this.#connection.all<T>(sql, values));

  exclusive<T>(work: (db: SqlDatabase) => Promise<T>): Promise<T> {
    const result = this.#inTurn(() => this.#runAlone(work));
    const end = result.then(
      () => {},
      () => {},
    );
    this.#busy = end;
    // Asked for before any call can wait for the end, so it runs before them and none is overtaken.
    end.then(() => {
      if (this.#busy === end) this.#busy = null;
    });
    return result;
  }

  /** Each holder of a shared connection may close it. */
  close(): Promise<void> {
    this.#onClose?.();
    this.#closing ??= this.#inTurn(() => this.#connection.close());
    return this.#closing;
  }

  // Calls run in call order: those that came during exclusive work start together when it ends.
  #inTurn<T>(call: () => Promise<T>): Promise<T> {
    return this.#busy ? this.#busy.then(call) : call();
  }

  async #runAlone<T>(work: (db: SqlDatabase) => Promise<T>): Promise<T> {
    const inner = new TurnTakingDatabase(this.#connection);
    const entered = this.#connection.enterExclusive();
    try {
      const [result] = await Promise.all([work(inner), entered]);
      return result;
    } finally {
      await this.#connection.leaveExclusive();
    }
  }
}
