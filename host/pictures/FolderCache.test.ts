import { mkdirSync, mkdtempSync, readdirSync, rmSync, statSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { beforeEach, expect, test, vi } from 'vitest';
import { FolderCache } from './FolderCache';

const KB = 1024;
const PICTURE = Buffer.alloc(10 * KB);

let folder: string;
/** What all others have on a disk of 100 KB. */
let others: number;
const sizeOfFolder = () =>
  readdirSync(folder).reduce((sum, name) => sum + statSync(join(folder, name)).size, 0);
const free = () => 100 * KB - others - sizeOfFolder();

vi.mock('node:fs/promises', async (load) => ({
  ...(await load<typeof import('node:fs/promises')>()),
  statfs: async () => ({ bavail: free() / KB, bsize: KB }),
}));

beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'velmora-folder-'));
  others = 0;
  return () => rmSync(folder, { recursive: true });
});

test('pictures leave room on the disk, and the oldest go when others need more of it', async () => {
  const cache = new FolderCache(folder, { maxBytes: 80 * KB, keepFree: 40 * KB });
  for (let number = 0; number < 20; number++) {
    await cache.write(String(number), PICTURE);
    expect(free()).toBeGreaterThanOrEqual(40 * KB);
    // Their ages are told apart by milliseconds.
    await vi.waitUntil(() => cache.read(String(number)));
  }
  expect(await cache.read('19')).toEqual(PICTURE);

  others = 30 * KB;
  expect(await new FolderCache(folder, { maxBytes: 80 * KB, keepFree: 40 * KB }).makeRoom()).toBe(true);
  expect(free()).toBeGreaterThanOrEqual(40 * KB);
  expect(await cache.read('19')).toEqual(PICTURE);

  others = 90 * KB;
  await cache.write('20', PICTURE);
  expect(readdirSync(folder)).toEqual([]);
});

test('a write that fails leaves no part of itself', async () => {
  const cache = new FolderCache(folder, { maxBytes: 80 * KB, keepFree: 0 });
  await cache.write('1', PICTURE);
  const [name = ''] = readdirSync(folder);
  rmSync(join(folder, name));
  mkdirSync(join(folder, name, 'in the way'), { recursive: true });
  await expect(cache.write('1', PICTURE)).rejects.toThrow();
  expect(readdirSync(folder)).toEqual([name]);
});
