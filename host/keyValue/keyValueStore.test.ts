import { mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { beforeEach, expect, test, vi } from 'vitest';
import { createHostModules } from '../../tests/createHostModules';

let dataDirectory: string;

beforeEach(() => {
  dataDirectory = mkdtempSync(join(tmpdir(), 'velmora-store-'));
  return () => rmSync(dataDirectory, { recursive: true });
});

test('what was written is there after a restart', async () => {
  const { keyValueStore: store, close } = createHostModules({ dataDirectory });
  const long = 'ä'.repeat(3_000_000);
  store.setMany({ a: 'old', empty: '', constructor: 'own', long });
  store.setItem('a', 'new');
  store.setItem('gone', 'x');
  store.removeMany(['gone', 'gone', 'never there']);
  await Promise.all([store.setMany({}), store.removeMany([])]);
  await close();

  const { keyValueStore: restarted, close: closeAgain } = createHostModules({ dataDirectory });
  const keys = ['a', 'a', 'empty', 'constructor', 'long', 'gone', 'toString'];
  expect({ ...(await restarted.getMany(keys)) }).toEqual({
    a: 'new',
    empty: '',
    constructor: 'own',
    long,
    gone: null,
    toString: null,
  });
  expect((await restarted.getAllKeys()).sort()).toEqual(['a', 'constructor', 'empty', 'long']);
  await restarted.clear();
  expect(await restarted.getAllKeys()).toEqual([]);
  await closeAgain();
});

test('a text in pieces replaces the old one as a whole, or not at all', async () => {
  const { keyValueStore: store, close } = createHostModules({ dataDirectory });
  await store.setItem('a', 'old');
  const batch = await store.beginBatch();
  for (const piece of ['new ', 'text']) await batch.append('a', piece);
  await batch.append('b', 'more');
  expect(await store.getItem('a')).toBe('old');
  await batch.store();
  await batch.close();
  const abandoned = await store.beginBatch();
  await abandoned.append('a', 'half');
  await abandoned.close();
  expect({ ...(await store.getMany(['a', 'b'])) }).toEqual({ a: 'new text', b: 'more' });
  await close();
});

test('a batch that fails leaves every old value', async () => {
  const { keyValueStore: store, close } = createHostModules({ dataDirectory });
  await store.setMany({ a: '1', b: '1' });
  await expect(store.setMany({ a: '2', b: null as unknown as string })).rejects.toThrow('NOT NULL');
  expect({ ...(await store.getMany(['a', 'b'])) }).toEqual({ a: '1', b: '1' });
  await close();
});

test('a damaged file is set aside under a name that is told, and the store starts empty', async () => {
  const damaged = 'SQLite format 3\0 and then nothing that makes sense'.repeat(100);
  writeFileSync(join(dataDirectory, 'velmora.db'), damaged);
  const warn = vi.fn();
  const { keyValueStore: store, close } = createHostModules({ dataDirectory, warn });
  await store.setItem('a', '1');
  expect(await store.getAllKeys()).toEqual(['a']);
  await close();
  const [setAside = ''] = readdirSync(dataDirectory).filter((name) => name.startsWith('damaged'));
  expect(readFileSync(join(dataDirectory, setAside), 'utf8')).toBe(damaged);
  expect(warn).toHaveBeenCalledExactlyOnceWith(expect.stringContaining(setAside));
});
