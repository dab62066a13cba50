import { nativeModule } from './nativeModules';

/** Booleans are stored as 0 and 1, `undefined` as NULL. */
export type SqlValue = string | number | boolean | null | undefined;

export interface SqlEngine {
  /** One shared connection for each name; `newConnection` gives an independent one that its opener closes. */
  open(name: string, options?: { newConnection?: boolean }): Promise<SqlDatabase>;
  /** Deletes the file with its -wal and -shm files; a missing one is success. */
  deleteDatabase(name: string): Promise<void>;
}

export interface SqlDatabase {
  /** Runs several statements and stops at the first failure. */
  exec(script: string): Promise<void>;
  run(sql: string, values?: SqlValue[]): Promise<void>;
  first<T>(sql: string, values?: SqlValue[]): Promise<T | null>;
  all<T>(sql: string, values?: SqlValue[]): Promise<T[]>;
  /**
   * Whether so many bytes can be written without taking the room on the disk that settings and lists need. `added` is
   * what they take more than the rows that they replace. With `mayClear`, pictures make way for them.
   */
  hasRoom(written: number, added?: number, mayClear?: boolean): Promise<boolean>;
  /**
   * Runs `work` alone on this connection; calls on the outer object wait until it ends. A transaction that
   * `work` leaves open is rolled back.
   */
  exclusive<T>(work: (db: SqlDatabase) => Promise<T>): Promise<T>;
  close(): Promise<void>;
}

export const sqlEngine = nativeModule('sqlEngine');
