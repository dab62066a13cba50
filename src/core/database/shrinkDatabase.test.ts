import { expect, test } from 'vitest';
import { type SqlDatabase, sqlEngine } from '../../native/sqlEngine';
import { deleteRows, thinOutOnFullDisk } from './deleteRows';
import { shrinkDatabase, usedBytes } from './shrinkDatabase';

const MEGABYTE = 1_000_000;

async function openWithRows(name: string, settings = ''): Promise<SqlDatabase> {
  const db = await sqlEngine.open(name);
  await db.exec(`${settings}; PRAGMA journal_mode = WAL; CREATE TABLE t (owner TEXT, x TEXT);`);
  await db.run(
    `WITH RECURSIVE n(i) AS (SELECT 1 UNION ALL SELECT i + 1 FROM n WHERE i < 12000)
    INSERT INTO t SELECT iif(i % 4, 'a', 'b'), hex(zeroblob(500)) FROM n`,
  );
  return db;
}

const pages = async (db: SqlDatabase) =>
  (await db.first<{ page_count: number }>('PRAGMA page_count'))!.page_count;
const owners = (db: SqlDatabase) => db.all('SELECT owner, count(*) AS rows FROM t GROUP BY owner');
const ofA = { table: 't', condition: 'owner = ?', values: ['a'] };

test.each([
  ['that can shrink in steps', 'PRAGMA auto_vacuum = INCREMENTAL'],
  ['of an earlier version', 'PRAGMA auto_vacuum = NONE'],
])('a file %s has no empty pages when it has shrunk, and all that was left in it', async (name, settings) => {
  const db = await openWithRows(`${name}.db`, settings);
  await deleteRows(db, ofA);
  const before = await pages(db);
  let turns = 0;
  await shrinkDatabase(db, async (step) => {
    turns += 1;
    await step();
  });
  expect(turns).toBeGreaterThan(1);
  expect(await pages(db)).toBeLessThan(before / 2);
  expect(await db.first('PRAGMA freelist_count')).toEqual({ freelist_count: 0 });
  expect(await db.first('PRAGMA auto_vacuum')).toEqual({ auto_vacuum: 2 });
  expect(await owners(db)).toEqual([{ owner: 'b', rows: 3000 }]);
  await deleteRows(db, { ...ofA, values: ['b'] });
  await shrinkDatabase(db);
  expect(await usedBytes(db)).toBeLessThan(MEGABYTE / 10);
});

test('where the log has no room for all rows that go, they go a few at a time', async () => {
  const db = await openWithRows('thin.db');
  const most: number[] = [];
  const full = {
    ...db,
    hasRoom: async () => false,
    // What is behind the log is written back each time.
    async exec(script: string) {
      const [row] = await db.all<{ log: number; checkpointed: number }>('PRAGMA wal_checkpoint(PASSIVE)');
      most.push(row!.log);
      await db.exec(script);
    },
    exclusive: (work) => db.exclusive(work),
    close: () => db.close(),
  } as SqlDatabase;
  const before = await pages(db);
  await thinOutOnFullDisk(full, ofA);
  expect(await owners(db)).toEqual([{ owner: 'b', rows: 3000 }]);
  expect(most.length).toBeGreaterThan(1);
  expect(Math.max(...most)).toBeLessThan(before);
  // Nobody else uses the table: it can be emptied at once.
  const parts = most.length;
  await thinOutOnFullDisk(full, { ...ofA, values: ['b'] });
  expect([await owners(db), most.length]).toEqual([[], parts]);
});
