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
  /** Whoever opens the name next gets an empty database. */
  reportDamage(name: string): Promise<void>;
}

const DAMAGE = /^SQLITE_(NOTADB|CORRUPT)/;

/**
 * Shares connections by name and keeps exclusive work apart, on the side where that work runs.
 * @param onDamage a file cannot be read, and is out of the way as soon as all its connections are closed
 */
export function createSqlEngine(connections: SqlConnections, onDamage?: () => void): SqlEngine {
  const shared = new Map<string, Promise<SqlDatabase>>();
  const reported = new Set<string>();

  async function connect(name: string, onClose?: () => void): Promise<SqlDatabase> {
    const connection = await connections.connect(name);
    return new TurnTakingDatabase(connection, onClose, (error) => {
      if (!DAMAGE.test(String((error as { code?: unknown }).code)) || reported.has(name)) return;
      reported.add(name);
      connections.reportDamage(name).then(onDamage, () => {});
    });
  }

  function openShared(name: string): Promise<SqlDatabase> {
    const known = shared.get(name);
    if (known) return known;
    const forget = () => {
      if (shared.get(name) === opening) shared.delete(name);
    };
    const opening = connect(name, forget);
    shared.set(name, opening);
    opening.catch(forget);
    return opening;
  }

  return {
    open(name, options) {
      return options?.newConnection ? connect(name) : openShared(name);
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
  readonly #onError: ((error: unknown) => void) | undefined;
  /** Ends with the exclusive work that was asked for last; null while there is none. */
  #busy: Promise<unknown> | null = null;
  #closing: Promise<void> | null = null;

  constructor(connection: SqlConnection, onClose?: () => void, onError?: (error: unknown) => void) {
    this.#connection = connection;
    this.#onClose = onClose;
    this.#onError = onError;
  }

  exec = (script: string) => this.#inTurn(() => this.#connection.exec(script));
  run = (sql: string, values?: SqlValue[]) => this.#inTurn(() => this.#connection.run(sql, values));
  first = <T>(sql: string, values?: SqlValue[]) => this.#inTurn(() => this.#connection.first<T>(sql, values));
  all = <T>(sql: string, values?: SqlValue[]) => this.#inTurn(() => this.#connection.all<T>(sql, values));
  hasRoom = (...question: Parameters<SqlDatabase['hasRoom']>) =>
    this.#inTurn(() => this.#connection.hasRoom(...question));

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
    const result = this.#busy ? this.#busy.then(call) : call();
    if (this.#onError) result.catch(this.#onError);
    return result;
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
