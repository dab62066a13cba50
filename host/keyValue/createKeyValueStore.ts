import type { KeyValueStore } from '../../src/native/keyValueStore';
import type { SqlDatabase } from '../../src/native/sqlEngine';

/** The store over the database that `open` prepares; calls wait for it and run in call order. */
export function createKeyValueStore(opening: Promise<SqlDatabase>): KeyValueStore {
  // Whoever calls learns of a failure; until then nobody listens.
  opening.catch(() => {});

  async function getItem(key: string): Promise<string | null> {
    const row = await (await opening).first<{ value: string }>('SELECT value FROM items WHERE key = ?', [
      key,
    ]);
    return row ? row.value : null;
  }

  /** All of the changes or none: what did not reach its COMMIT is rolled back. */
  async function change(sql: string, rows: string[][]): Promise<void> {
    await (await opening).exclusive(async (db) => {
      await db.run('BEGIN IMMEDIATE');
      await Promise.all(rows.map((row) => db.run(sql, row)));
      await db.run('COMMIT');
    });
  }

  const setMany = (entries: Record<string, string>) =>
    change('INSERT OR REPLACE INTO items (key, value) VALUES (?, ?)', Object.entries(entries));
  const removeMany = (keys: string[]) =>
    change(
      'DELETE FROM items WHERE key = ?',
      keys.map((key) => [key]),
    );

  const setItem = (key: string, text: string) => setMany({ [key]: text });

  return {
    getItem,
    async getMany(keys) {
      // The reads are under way together, so no write comes between them.
      const texts = await Promise.all(keys.map(getItem));
      const found: Record<string, string | null> = Object.create(null);
      keys.forEach((key, index) => {
        found[key] = texts[index] ?? null;
      });
      return found;
    },
    setItem,
    setMany,
    removeItem: (key) => removeMany([key]),
    removeMany,
    async getAllKeys() {
      const rows = await (await opening).all<{ key: string }>('SELECT key FROM items');
      return rows.map(({ key }) => key);
    },
    async clear() {
      await (await opening).run('DELETE FROM items');
    },
    async beginBatch() {
      const texts = new Map<string, string>();
      return {
        async append(key, piece) {
          texts.set(key, (texts.get(key) ?? '') + piece);
        },
        store: () => setMany(Object.fromEntries(texts)),
        close: async () => texts.clear(),
      };
    },
  };
}
