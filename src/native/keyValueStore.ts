import { nativeModule } from './nativeModules';

/** The device's plain store of texts. Each batch is written whole or not at all. */
export interface KeyValueStore {
  getItem(key: string): Promise<string | null>;
  getMany(keys: string[]): Promise<Record<string, string | null>>;
  setItem(key: string, text: string): Promise<void>;
  setMany(entries: Record<string, string>): Promise<void>;
  removeItem(key: string): Promise<void>;
  removeMany(keys: string[]): Promise<void>;
  getAllKeys(): Promise<string[]>;
  clear(): Promise<void>;
  /** For texts of many megabytes, which would hold up the page if they were sent at once. */
  beginBatch(): Promise<BatchInPieces>;
}

/** Nothing of it can be read before `store`, which replaces the old texts. */
export interface BatchInPieces {
  append(key: string, piece: string): Promise<void>;
  store(): Promise<void>;
  /** Forgets the pieces. */
  close(): Promise<void>;
}

export const keyValueStore = nativeModule('keyValueStore');
