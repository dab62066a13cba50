import type { KeyValueStore } from '../src/native/keyValueStore';

/** The device's store for a test in the browser, which has no host. */
export function memoryKeyValueStore(stored: Record<string, string> = {}): KeyValueStore {
  const values = new Map(Object.entries(stored));
  return {
    getItem: async (key) => values.get(key) ?? null,
    getMany: async (keys) => Object.fromEntries(keys.map((key) => [key, values.get(key) ?? null])),
    setItem: async (key, text) => void values.set(key, text),
    async setMany(entries) {
      for (const [key, text] of Object.entries(entries)) values.set(key, text);
    },
    removeItem: async (key) => void values.delete(key),
    async removeMany(keys) {
      for (const key of keys) values.delete(key);
    },
    getAllKeys: async () => [...values.keys()],
    clear: async () => values.clear(),
    async beginBatch() {
      const texts = new Map<string, string>();
      return {
        append: async (key, piece) => void texts.set(key, (texts.get(key) ?? '') + piece),
        async store() {
          for (const [key, text] of texts) values.set(key, text);
        },
        close: async () => {},
      };
    },
  };
}
