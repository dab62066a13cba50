/*
 * Wraps the native key-value store so that reads, writes and removals run through one queue, in
 * the order in which they were called. Reads also move values from older key names to the current
 * ones, and removals take both names. After a successful write or removal the listeners get the
 * keys. Long texts go to the native side in pieces and take effect with a single store call.
 * Functions that run inside a queued operation use keyValueStore directly: waiting there for
 * AsyncStorage would mean waiting for a turn that cannot come.
 */
import { keyValueStore } from '../../native/keyValueStore';
import { logger } from '../logging/logger';
import { createAsyncMutationQueue } from '../timing/createAsyncMutationQueue';
import { jsonPieces } from './jsonPieces';
import { LEGACY_PROVIDER_STORAGE_KEY_BY_CURRENT } from './storageKeys';

type StorageRecord = Record<string, string | null>;
type MutationListener = (keys: readonly string[]) => void;

const runStorageOperation = createAsyncMutationQueue();
const mutationListeners = new Set<MutationListener>();

/**
 * Writes the new entry before it removes the old one, so a failure in between leaves two copies
 * rather than none. The value read is returned even if the move fails.
 */
async function moveLegacyValue(key: string, legacyKey: string): Promise<string | null> {
  const value = await keyValueStore.getItem(legacyKey);
  if (value === null) return null;
  try {
    await keyValueStore.setItem(key, value);
    await keyValueStore.removeItem(legacyKey);
  } catch {
    // The next read tries again.
  }
  return value;
}

async function readMany(keys: readonly string[]): Promise<StorageRecord> {
  const stored = await keyValueStore.getMany([...keys]);
  // Without a prototype, a key such as 'constructor' that was not read gives undefined and not an
  // inherited member.
  const values: StorageRecord = Object.create(null);
  // Each key once: `stored` was fetched before the moves, so a second round for a moved key would
  // look for the older entry, find it gone and overwrite the value with null.
  for (const key of new Set(keys)) {
    const legacyKey = LEGACY_PROVIDER_STORAGE_KEY_BY_CURRENT.get(key);
    // Only null or undefined leads to the older name; an empty text is a value and stays.
    values[key] = stored[key] ?? (legacyKey ? await moveLegacyValue(key, legacyKey) : null);
  }
  return values;
}

/** A value left under the older name would come back with the next read. */
function withLegacyKeys(keys: readonly string[]): string[] {
  return keys.flatMap((key) => {
    const legacyKey = LEGACY_PROVIDER_STORAGE_KEY_BY_CURRENT.get(key);
    return legacyKey ? [legacyKey, key] : [key];
  });
}

/**
 * Runs after the store has changed, so a listener that throws is only logged: it neither keeps the
 * others from hearing nor makes the finished write look failed.
 */
function publishMutations(keys: readonly string[]): void {
  for (const listener of mutationListeners) {
    try {
      listener(keys);
    } catch (error) {
      logger.error('[Storage] A listener failed', error);
    }
  }
}

/** Each answer to a piece lets keys and drawing run before the next one. */
async function writeJson(key: string, value: unknown, beforeStore: () => void): Promise<void> {
  const pieces = jsonPieces(value);
  // Two pieces are drawn ahead to see whether there is more than one. A short value then needs
  // just one plain setItem and no batch.
  const first = pieces.next().value;
  const second = pieces.next();
  if (second.done) {
    beforeStore();
    return keyValueStore.setItem(key, first);
  }
  const batch = await keyValueStore.beginBatch();
  try {
    await batch.append(key, first + second.value);
    // Goes on with the same generator, so it starts at the third piece.
    for (const piece of pieces) await batch.append(key, piece);
    // As late as possible: if this throws, nothing has been stored and the earlier value stays,
    // while the finally block still closes the batch.
    beforeStore();
    await batch.store();
  } finally {
    await batch.close();
  }
}

const PIECE_LENGTH = 262_144;

/**
 * One text above the limit sends all entries through the batch, so they are still stored together.
 * A text of 600,000 characters goes as three pieces, starting at 0, 262,144 and 524,288.
 */
async function writeMany(entries: Readonly<Record<string, string>>): Promise<void> {
  if (Object.values(entries).every(({ length }) => length <= PIECE_LENGTH))
    return keyValueStore.setMany(entries);
  const batch = await keyValueStore.beginBatch();
  try {
    for (const [key, text] of Object.entries(entries)) {
      let start = 0;
      // The body runs once even for an empty text; with a plain while loop its key would never
      // reach the batch.
      do {
        await batch.append(key, text.slice(start, start + PIECE_LENGTH));
        start += PIECE_LENGTH;
      } while (start < text.length);
    }
    await batch.store();
  } finally {
    await batch.close();
  }
}

/** The one door to the device's plain store: operations run one at a time, in the order of the calls. */
export const AsyncStorage = {
  getItem: (key: string): Promise<string | null> =>
    runStorageOperation(async () => (await readMany([key]))[key] ?? null),

  getMany: (keys: readonly string[]): Promise<StorageRecord> => runStorageOperation(() => readMany(keys)),

  setItem: (key: string, text: string): Promise<void> =>
    runStorageOperation(async () => {
      await keyValueStore.setItem(key, text);
      // Reached only if the write succeeded; otherwise the error goes to the caller and no
      // listener hears of it.
      publishMutations([key]);
    }),

  /**
   * For a value whose text may have many megabytes: it holds up nothing but the store. The value must not change
   * meanwhile; `beforeStore` can still stop the write by throwing.
   */
  setJson: (key: string, value: unknown, beforeStore: () => void = () => {}): Promise<void> =>
    runStorageOperation(async () => {
      await writeJson(key, value, beforeStore);
      publishMutations([key]);
    }),

  setMany: (entries: Record<string, string>): Promise<void> =>
    runStorageOperation(async () => {
      await writeMany(entries);
      publishMutations(Object.keys(entries));
    }),

  removeItem: (key: string): Promise<void> => AsyncStorage.removeMany([key]),

  removeMany: (keys: readonly string[]): Promise<void> =>
    runStorageOperation(async () => {
      await keyValueStore.removeMany(withLegacyKeys(keys));
      // Listeners get the keys as the caller named them, without the older names removed along
      // with them.
      publishMutations(keys);
    }),

  getAllKeys: (): Promise<string[]> => runStorageOperation(() => keyValueStore.getAllKeys()),

  clear: (): Promise<void> => runStorageOperation(() => keyValueStore.clear()),

  // Answers in the order asked, repeats included, with null for a missing key. The queueing
  // happens in getMany.
  multiGet: async (keys: readonly string[]): Promise<[string, string | null][]> => {
    const values = await AsyncStorage.getMany(keys);
    return keys.map((key) => [key, values[key] ?? null]);
  },

  // If a key occurs twice, the later pair wins.
  multiSet: (pairs: readonly (readonly [string, string])[]): Promise<void> =>
    AsyncStorage.setMany(Object.fromEntries(pairs)),

  multiRemove: (keys: readonly string[]): Promise<void> => AsyncStorage.removeMany(keys),
};

export async function getStorageMap(keys: readonly string[]): Promise<Map<string, string | null>> {
  return new Map(await AsyncStorage.multiGet(keys));
}

export function setStorageEntries(pairs: readonly (readonly [string, string])[]): Promise<void> {
  return AsyncStorage.multiSet(pairs);
}

export function removeStorageKeys(keys: Iterable<string>): Promise<void> {
  return AsyncStorage.removeMany([...keys]);
}

/** Text that is no JSON gives the fallback and stays stored. */
export async function getJsonItem<T>(key: string, fallback: T): Promise<T>;
export async function getJsonItem<T>(key: string): Promise<T | null>;
/**
 * The fallback stands for a missing or unreadable text only: a stored 'null' gives null. The cast
 * checks nothing, so callers must test the shape themselves.
 */
export async function getJsonItem<T>(key: string, fallback: T | null = null): Promise<T | null> {
  const text = await AsyncStorage.getItem(key);
  if (text === null) return fallback;
  try {
    return JSON.parse(text) as T;
  } catch {
    return fallback;
  }
}

/**
 * The text is made at once, before the write waits its turn, so later changes to the value do no
 * harm, unlike with setJson.
 */
export function setJsonItem(key: string, value: unknown): Promise<void> {
  return AsyncStorage.setItem(key, JSON.stringify(value));
}

export function removeJsonItem(key: string): Promise<void> {
  return AsyncStorage.removeItem(key);
}

/** Tells which keys were written or removed; a clear tells nothing. */
export function subscribeStorageMutations(listener: MutationListener): () => void {
  // A set holds a listener once, so subscribing the same function twice gives one call per change,
  // and either returned function ends it.
  mutationListeners.add(listener);
  return () => {
    mutationListeners.delete(listener);
  };
}
