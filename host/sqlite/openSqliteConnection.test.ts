import {
  mkdirSync,
  mkdtempSync,
  readdirSync,
  rmSync,
  truncateSync,
  utimesSync,
  writeFileSync,
} from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test, vi } from 'vitest';
import { openSqliteConnection } from './openSqliteConnection';

const MB = 1024 * 1024;
const disk = vi.hoisted(() => ({ free: (): number => 1e12 }));

vi.mock('node:fs', async (load) => ({
  ...(await load<typeof import('node:fs')>()),
  statfsSync: () => ({ bavail: disk.free(), bsize: 1 }),
}));

test('on a full disk nothing is added, however it is written, and everything can be removed', () => {
  const folder = mkdtempSync(join(tmpdir(), 'velmora-sqlite-'));
  onTestFinished(() => rmSync(folder, { recursive: true }));
  const file = join(folder, 'guide.db');
  const roomy = openSqliteConnection({ file, keepFree: 1 });
  roomy.exec('CREATE TABLE t (x); CREATE TABLE copy (x)');
  roomy.run("INSERT INTO t VALUES ('a'), ('b'), ('c')");
  expect([roomy.hasRoom(1_000_000), roomy.hasRoom(1e15), roomy.hasRoom(1, 1e15)]).toEqual([
    true,
    false,
    false,
  ]);
  roomy.close();

  const full = openSqliteConnection({ file, keepFree: 1e15 });
  for (const sql of [
    "INSERT INTO t VALUES ('d')",
    'INSERT INTO copy SELECT x FROM t',
    "WITH rows(x) AS (VALUES ('d')) INSERT INTO t SELECT x FROM rows",
    "  -- as a loader writes it\n INSERT OR REPLACE INTO t VALUES ('d')",
  ]) {
    expect(() => full.run(sql)).toThrow(expect.objectContaining({ code: 'SQLITE_FULL' }));
  }
  full.run("DELETE FROM t WHERE x = 'a'");
  full.run("UPDATE t SET x = 'kept' WHERE x = 'b'");
  full.run('DROP TABLE copy');
  expect(full.all('SELECT x FROM t')).toEqual([{ x: 'kept' }, { x: 'c' }]);
  full.close();
});

test('pictures make way for rows, the oldest first, unless all of them would not be enough', () => {
  const folder = mkdtempSync(join(tmpdir(), 'velmora-sqlite-'));
  onTestFinished(() => rmSync(folder, { recursive: true }));
  const pictures = join(folder, 'pictures');
  mkdirSync(pictures);
  for (const [age, name] of ['new', 'old', 'older', 'oldest'].entries()) {
    writeFileSync(join(pictures, name), '');
    truncateSync(join(pictures, name), 50 * MB);
    utimesSync(join(pictures, name), 1_000 - age, 1_000 - age);
  }
  const left = () => readdirSync(pictures).sort();
  disk.free = () => 300 * MB - 50 * MB * left().length;

  const database = openSqliteConnection({ file: join(folder, 'list.db'), keepFree: 100 * MB, pictures });
  database.exec('CREATE TABLE t (x)');
  expect([database.hasRoom(150 * MB), database.hasRoom(250 * MB, 0, true)]).toEqual([false, false]);
  expect(left()).toHaveLength(4);
  expect([database.hasRoom(10 * MB, 0, true), left()]).toEqual([true, ['new', 'old', 'older']]);
  disk.free = () => 90 * MB;
  database.run("INSERT INTO t VALUES ('a')");
  expect(left()).toEqual(['new', 'old']);
  database.close();
});
