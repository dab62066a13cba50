import { mkdtempSync, readdirSync, rmSync, statSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { beforeEach, expect, test, vi } from 'vitest';
import { KEPT_FREE } from '../keptFree';
import { createReserve, RESERVED } from './createReserve';

let folder: string;
let disk: number;
const reserved = () => readdirSync(folder).reduce((sum, name) => sum + statSync(join(folder, name)).size, 0);

vi.mock('node:fs/promises', async (load) => ({
  ...(await load<typeof import('node:fs/promises')>()),
  statfs: async () => ({ bavail: disk - reserved(), bsize: 1 }),
}));

beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'velmora-reserve-'));
  return () => rmSync(folder, { recursive: true });
});

test('a disk that others have filled has room for a start', async () => {
  const reserve = createReserve(folder);
  disk = KEPT_FREE;
  await reserve.fill();
  expect(reserved()).toBe(0);

  disk = 2 * KEPT_FREE;
  await reserve.fill();
  await reserve.useOnFullDisk();
  expect(reserved()).toBe(RESERVED);

  disk = RESERVED;
  await createReserve(folder).useOnFullDisk();
  expect(reserved()).toBe(0);
  await reserve.fill();
  expect(reserved()).toBe(0);
});
