import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { openSqliteConnection } from './openSqliteConnection';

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
