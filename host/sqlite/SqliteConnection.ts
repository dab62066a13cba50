import type Database from 'better-sqlite3';
import type { SqlValue } from '../../src/native/sqlEngine';

// Imports use a handful of long statements again and again; one of 500 rows takes some 100 KB when prepared.
const STATEMENTS_KEPT = 100;
const LARGEST_INTEGER = 2 ** 53;

/**
 * @param added what remains of the bytes when the rows that they replace have made room
 * @param mayClear pictures make way for them
 */
export type HasRoom = (written: number, added: number, mayClear: boolean) => boolean;

const ADDS_ROWS = /\bINSERT\b/i;

type Bound = string | number | bigint | null;

/** The calls on one connection. It runs in the connection's own thread, so each call may block. */
export class SqliteConnection {
  readonly #database: Database.Database;
  readonly #hasRoom: HasRoom;
  readonly #statements = new Map<string, Database.Statement>();
  /** For each exclusive section that runs: whether a transaction was open before it. */
  readonly #sections: boolean[] = [];

  /** @param hasRoom asked before rows are added; removing them needs some room as well, and must always work */
  constructor(database: Database.Database, hasRoom: HasRoom = () => true) {
    this.#database = database;
    this.#hasRoom = hasRoom;
  }

  exec(script: string): void {
    refuseOtherFiles(script);
    this.#database.exec(script);
  }

  run(sql: string, values?: SqlValue[]): void {
    if (ADDS_ROWS.test(sql) && !this.hasRoom(0, 0, true)) {
      throw Object.assign(new Error('The disk is full'), { code: 'SQLITE_FULL' });
    }
    const statement = this.#prepare(sql);
    // A statement that returns rows, such as a PRAGMA, can only be read.
    if (statement.reader) statement.all(bind(values));
    else statement.run(bind(values));
  }

  first(sql: string, values?: SqlValue[]): unknown {
    const statement = this.#prepare(sql);
    if (statement.reader) return statement.get(bind(values)) ?? null;
    statement.run(bind(values));
    return null;
  }

  all(sql: string, values?: SqlValue[]): unknown[] {
    const statement = this.#prepare(sql);
    if (statement.reader) return statement.all(bind(values));
    statement.run(bind(values));
    return [];
  }

  hasRoom(written: number, added = written, mayClear = false): boolean {
    return this.#hasRoom(written, added, mayClear);
  }

  enterExclusive(): void {
    this.#sections.push(this.#database.inTransaction);
  }

  leaveExclusive(): void {
    const wasOpen = this.#sections.pop();
    if (!wasOpen && this.#database.inTransaction) this.#database.exec('ROLLBACK');
  }

  /** SQLite rolls back what is still open. */
  close(): void {
    this.#statements.clear();
    this.#database.close();
  }

  #prepare(sql: string): Database.Statement {
    const known = this.#statements.get(sql);
    if (!known) refuseOtherFiles(sql);
    const statement = known ?? this.#database.prepare(sql);
    // The one used last stands last, so the first is the one to drop.
    if (known) this.#statements.delete(sql);
    else if (this.#statements.size >= STATEMENTS_KEPT) {
      this.#statements.delete(this.#statements.keys().next().value as string);
    }
    this.#statements.set(sql, statement);
    return statement;
  }
}

/** A connection is for the one file that it was opened for; these two reach any file of the computer. */
function refuseOtherFiles(sql: string): void {
  if (/\battach\b|\bvacuum\b[^;]*\binto\b/i.test(sql)) throw new Error('A connection serves one file alone');
}

/** A plain number would be bound as a real: 5 becomes "5.0" in a text column and finds no "5" there. */
function bind(values: SqlValue[] = []): Bound[] {
  const bound = new Array<Bound>(values.length);
  for (let index = 0; index < values.length; index++) {
    const value = values[index];
    if (typeof value === 'number') {
      bound[index] = Number.isInteger(value) && Math.abs(value) <= LARGEST_INTEGER ? BigInt(value) : value;
    } else if (typeof value === 'boolean') bound[index] = value ? 1n : 0n;
    else bound[index] = value ?? null;
  }
  return bound;
}
