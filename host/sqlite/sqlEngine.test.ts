import { expect, test } from 'vitest';
import { sqlEngine } from '../../src/native/sqlEngine';

test('values come back as they went in', async () => {
  const db = await sqlEngine.open('values.db');
  await db.exec('CREATE TABLE t (whole INTEGER, label TEXT, share REAL, flag INTEGER, gap TEXT, end REAL)');
  const values = [2 ** 53, 5, 0.5, true, undefined, Number.POSITIVE_INFINITY];
  await db.run('INSERT INTO t VALUES (?, ?, ?, ?, ?, ?)', values);
  const sql = 'SELECT whole, label, share, flag, gap, end = 9e999 AS endless FROM t WHERE label = ?';
  const row = { whole: 2 ** 53, label: '5', share: 0.5, flag: 1, gap: null, endless: 1 };
  expect(await db.all(sql, ['5'])).toEqual([row]);
  expect(await db.first(sql, ['5.0'])).toBeNull();
});

test('a long list arrives whole and in order', async () => {
  const db = await sqlEngine.open('values.db');
  const count =
    'WITH RECURSIVE n(i) AS (SELECT 1 UNION ALL SELECT i + 1 FROM n WHERE i < 2500) SELECT i FROM n';
  expect(await db.all(count)).toEqual(Array.from({ length: 2500 }, (_, index) => ({ i: index + 1 })));
});

test('after a failure the transaction is still open, and its error names the cause', async () => {
  const db = await sqlEngine.open('failures.db', { newConnection: true });
  await db.exec('CREATE TABLE t (id INTEGER PRIMARY KEY); BEGIN; INSERT INTO t VALUES (1)');
  await expect(
    db.exec('INSERT INTO t VALUES (2); INSERT INTO t VALUES (1); INSERT INTO t VALUES (3)'),
  ).rejects.toMatchObject({
    code: 'SQLITE_CONSTRAINT_PRIMARYKEY',
  });
  expect(await db.all('SELECT id FROM t')).toEqual([{ id: 1 }, { id: 2 }]);
  await db.run('ROLLBACK');
  expect(await db.all('SELECT id FROM t')).toEqual([]);
  await expect(db.run('ROLLBACK')).rejects.toThrow('no transaction is active');
  await db.close();
});

test('exclusive work has its connection for itself, and what it leaves open is rolled back', async () => {
  const db = await sqlEngine.open('exclusive.db');
  await db.exec('PRAGMA journal_mode = WAL; CREATE TABLE t (who TEXT)');
  const reader = await sqlEngine.open('exclusive.db', { newConnection: true });
  const work = db.exclusive(async (inner) => {
    await inner.run('BEGIN IMMEDIATE TRANSACTION');
    await inner.run('INSERT INTO t VALUES (?)', ['left open']);
    expect(await reader.all('SELECT who FROM t')).toEqual([]);
    throw new Error('the work failed');
  });
  const second = db.exclusive((inner) => inner.run('INSERT INTO t VALUES (?)', ['second']));
  const outside = db.run('INSERT INTO t VALUES (?)', ['outside']);
  await expect(work).rejects.toThrow('the work failed');
  await Promise.all([second, outside]);
  expect(await reader.all('SELECT who FROM t')).toEqual([{ who: 'second' }, { who: 'outside' }]);
  await reader.close();
});

test('a name opens one shared connection, until it is closed or its file deleted', async () => {
  const [first, second] = await Promise.all([sqlEngine.open('shared.db'), sqlEngine.open('shared.db')]);
  expect(second).toBe(first);
  await first.exec('CREATE TABLE t (id)');
  await sqlEngine.deleteDatabase('shared.db');
  const fresh = await sqlEngine.open('shared.db');
  expect(await fresh.all('SELECT name FROM sqlite_master')).toEqual([]);
  await sqlEngine.deleteDatabase('never made.db');
  const late = [fresh.close(), fresh.all('SELECT 1')];
  await late[0];
  await expect(late[1]).rejects.toThrow();
  await expect(fresh.run('SELECT 1')).rejects.toThrow();
  await second.close();
});

test.each(['../outside.db', 'a/b.db', '..', ''])('the name %j leads nowhere', async (name) => {
  await expect(sqlEngine.open(name)).rejects.toThrow('no name for a database');
  await expect(sqlEngine.deleteDatabase(name)).rejects.toThrow('no name for a database');
});

test.each(["ATTACH 'other.db' AS o", "SELECT 1; VACUUM main INTO 'other.db'"])(
  '%s leads nowhere',
  async (sql) => {
    const db = await sqlEngine.open('values.db');
    await expect(db.exec(sql)).rejects.toThrow('one file alone');
    await expect(db.run(sql)).rejects.toThrow('one file alone');
  },
);
