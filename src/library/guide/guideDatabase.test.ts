/*
 * Runs imports, publications, deletions and opens against one shared guide database, with one
 * connection that mostly reads and another that writes. An import opens a session, inserts batches
 * and commits; the rows of a source then stay in a table of their own until a publication joins
 * such tables into the guide of a profile. Results are checked mainly through `titles`, which
 * looks in both places. Both connections outlive a test, so a setting made on one of them lasts
 * until something changes it.
 */
import { beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { hasRoomForCopy } from '../../core/database/requireRoom';
import { type SqlDatabase, sqlEngine } from '../../native/sqlEngine';
import type { EpgProgram } from '../epgTypes';
import { beginProviderEpgImport, type ProviderEpgImportOptions } from './beginProviderEpgImport';
import { changeManyEpgPrograms } from './changeManyEpgPrograms';
import { clearEpgDatabase, deleteProviderEpg } from './deleteEpg';
import { EPG_DATABASE_NAME, getEpgDatabase, getEpgWriteDatabase, openEpgDatabase } from './epgDatabase';
import { getEpgSourceCache, getProviderEpgUpdatedAt } from './epgFreshness';
import { EPG_SCHEMA } from './epgSchema';
import { areProviderEpgSourcesPublished, publishProviderEpgSources } from './epgSourcePublication';
import { listSourceTables } from './epgSourceTables';
import { getEpgInsertRowsPerStatement } from './insertEpgPrograms';
import { queryProviderEpgWindow } from './queryProviderEpgWindow';

// With `spy` the module keeps its real behaviour, and a test can still replace a single answer of
// `hasRoomForCopy`.
vi.mock('../../core/database/requireRoom', { spy: true });

const HOUR = 3_600_000;
const DAY = 24 * HOUR;
const NOON = Math.floor(Date.now() / DAY) * DAY + 12 * HOUR;

let reader: SqlDatabase;
let writer: SqlDatabase;

beforeAll(async () => {
  reader = await getEpgDatabase();
  writer = await getEpgWriteDatabase();
});
beforeEach(() => clearEpgDatabase(reader));

/**
 * The id is built from channel and start, so two programmes of a channel with one start share it.
 * By default a programme lasts an hour, so starts an hour apart touch without overlapping.
 */
function program(title: string, start = NOON, end = start + HOUR, channelId = 'one'): EpgProgram {
  return { id: `${channelId}_${start}`, channelId, title, start, end };
}

async function importGuide(id: string, programs: EpgProgram[], options?: ProviderEpgImportOptions) {
  const session = await beginProviderEpgImport(writer, id, options);
  const stored = await session.insertBatch(programs);
  await session.commit();
  return stored;
}

/**
 * The copy of a source stays in the import table that its revision names, so that table is read as
 * well as `epg_programs`. The sorting holds within one table only, and expired rows are not left
 * out.
 */
async function titles(id: string): Promise<string[]> {
  const sourceTables = await listSourceTables(reader, 'provider_id = ?', [id]);
  const found: string[] = [];
  for (const table of ['epg_programs', ...sourceTables]) {
    const rows = await reader.all<{ title: string }>(
      `SELECT title FROM ${table} WHERE provider_id IN ('', ?) ORDER BY channel_key, start, program_id`,
      [id],
    );
    found.push(...rows.map((row) => row.title));
  }
  return found;
}

async function stagingTables(): Promise<unknown[]> {
  return reader.all("SELECT name FROM sqlite_master WHERE name GLOB 'epg_import_*'");
}

test('only programmes whose times make sense are stored, with their texts trimmed and cut', async () => {
  const at = (hours: number) => NOON + hours * HOUR;
  // Four of the seven go: no length, an end before the start, an end that is no number, and one
  // millisecond beyond fourteen days. Exactly fourteen days is still allowed.
  const stored = await importGuide('p', [
    program('no length', at(0), at(0)),
    program('backwards', at(1), at(0)),
    program('no end', at(0), Number.NaN),
    program('two weeks', at(0), at(0) + 14 * DAY),
    program('too long', at(1), at(1) + 14 * DAY + 1),
    program('  ', at(2)),
    { ...program('x'.repeat(300), at(3)), description: ` ${'d'.repeat(5000)}` },
  ]);
  expect(stored).toBe(3);
  const { one } = await queryProviderEpgWindow(reader, 'p', ['one'], at(0), at(4));
  // The leading space is trimmed before the cut: cutting to 4096 first would leave only 4095
  // letters.
  expect(one?.map(({ title, description }) => [title, description])).toEqual([
    ['two weeks', ''],
    ['Unknown Title', ''],
    ['x'.repeat(256), 'd'.repeat(4096)],
  ]);
});

test('readers see the old guide until the new one is whole', async () => {
  await importGuide('p', [program('old'), program('old too', NOON + HOUR)]);
  const session = await beginProviderEpgImport(writer, 'p');
  // `getEpgInsertRowsPerStatement` gives 500 at most, so 1201 rows cannot go in with one statement
  // of that size.
  await session.insertBatch(Array.from({ length: 1201 }, (_, i) => program(`new ${i}`, NOON + i * HOUR)));
  expect(await titles('p')).toEqual(['old', 'old too']);
  await session.commit(5);
  expect(await titles('p')).toHaveLength(1201);
  expect(await getProviderEpgUpdatedAt(reader, 'p')).toBe(5);
  expect(await stagingTables()).toEqual([]);

  // After a commit the session refuses even an empty batch. A rollback then resolves without
  // touching what is published.
  await expect(session.commit()).rejects.toThrow('EPG import session is closed');
  await expect(session.insertBatch([])).rejects.toThrow('EPG import session is closed');
  await session.rollback();
  expect(await titles('p')).toHaveLength(1201);
});

test('an import that adds keeps the other programmes and the time stamp', async () => {
  await importGuide('p', [program('kept'), program('replaced', NOON + HOUR)]);
  const updatedAt = await getProviderEpgUpdatedAt(reader, 'p');
  // 'replacing' has the channel and start of 'replaced' and takes its place. The validators are
  // stored although the time stamp stays.
  await importGuide('p', [program('replacing', NOON + HOUR), program('added', NOON + 2 * HOUR)], {
    clearExisting: false,
    updateFreshness: false,
    validators: { etag: 'batch' },
  });
  expect(await titles('p')).toEqual(['kept', 'replacing', 'added']);
  expect(await getProviderEpgUpdatedAt(reader, 'p')).toBe(updatedAt);
  expect(await getEpgSourceCache(reader, 'p')).toEqual({ etag: 'batch', lastModified: null, usable: true });
});

test('an import that fails or is no longer wanted leaves the old guide, and can be tried again', async () => {
  await importGuide('p', [program('old')]);
  let wanted = true;
  // The session asks again at later calls, so changing `wanted` cancels it and afterwards revives
  // it.
  const session = await beginProviderEpgImport(writer, 'p', { shouldContinue: () => wanted });
  await session.insertBatch([program('new')]);
  await expect(session.commit(Number.NaN)).rejects.toThrow('Invalid EPG publication timestamp');

  // Another connection takes the write lock, and a patience of ten milliseconds makes the commit
  // fail soon. Closing that connection ends its open transaction and frees the lock.
  const otherWriter = await getEpgWriteDatabase();
  await otherWriter.exec('BEGIN IMMEDIATE');
  await writer.exec('PRAGMA busy_timeout = 10');
  await expect(session.commit()).rejects.toThrow('database is locked');
  await otherWriter.close();

  wanted = false;
  const cancelled = { name: 'XmltvImportCancelledError', message: 'EPG import publication cancelled' };
  await expect(session.commit()).rejects.toMatchObject(cancelled);
  await expect(session.insertBatch([program('late')])).rejects.toMatchObject(cancelled);
  await expect(beginProviderEpgImport(writer, 'p', { shouldContinue: () => false })).rejects.toMatchObject(
    cancelled,
  );
  expect(await titles('p')).toEqual(['old']);

  // 'late' has the channel and start of 'new', and would have replaced it had its batch been
  // stored.
  wanted = true;
  await session.commit();
  expect(await titles('p')).toEqual(['new']);
});

test('writers wait for a long publication, however little patience their connections have', async () => {
  const source = 'xmltv-source:p:a';
  await importGuide('old', [program('old')]);
  await importGuide(
    source,
    Array.from({ length: 20_000 }, (_, i) => program(`${i}`, NOON + i * HOUR)),
  );
  const other = await getEpgWriteDatabase();
  // After a millisecond SQLite would report a locked file, so the waiting has to come from the
  // writers taking turns.
  for (const db of [reader, other]) await db.exec('PRAGMA busy_timeout = 1');
  // Not awaited, so that the import for 'q' has to begin beside a publication; the second one is
  // due when its next batch comes.
  const publishing = publishProviderEpgSources(writer, 'p', [source]);
  const session = await beginProviderEpgImport(other, 'q');
  await session.insertBatch([program('new')]);
  const publishingAgain = publishProviderEpgSources(writer, 'p', [source]);
  await Promise.all([
    publishing,
    publishingAgain,
    session.insertBatch([program('new too', NOON + HOUR)]),
    deleteProviderEpg(reader, 'old'),
  ]);
  await session.commit();
  await other.close();
  await reader.exec('PRAGMA busy_timeout = 5000');
  // Publishing the same source twice replaces its rows: 20,000, not 40,000.
  expect(await titles('p')).toHaveLength(20_000);
  expect(await Promise.all(['old', 'q'].map(titles))).toEqual([[], ['new', 'new too']]);
});

test('a change of very many rows ends with the indexes that it began with', async () => {
  // Indexes that SQLite makes by itself for keys and unique columns have no `sql` and are left
  // out. Comparing the text shows that a rebuilt index has its old definition, not just its name.
  const indexes = () =>
    reader.all("SELECT name, sql FROM sqlite_master WHERE type = 'index' AND sql NOT NULL ORDER BY name");
  const before = await indexes();
  const during: unknown[] = [];
  await changeManyEpgPrograms(writer, 1_000_000, async () => void during.push(...(await indexes())));
  expect(during.length).toBeLessThan(before.length);
  expect(await indexes()).toEqual(before);
});

test('a publication joins the sources in order and drops those no longer listed', async () => {
  // 'pp' begins with 'p', so a match on the bare start of the profile id would sweep up the
  // foreign source.
  const [a, b, foreign] = ['xmltv-source:p:a', 'xmltv-source:p:b', 'xmltv-source:pp:a'] as const;
  const published = (ids: string[]) => areProviderEpgSourcesPublished(reader, 'p', ids);
  expect(await published([])).toBe(true);
  await importGuide(a, [program('a1'), program('a2', NOON + HOUR)]);
  await importGuide(b, [program('b2', NOON + HOUR), program('b3', NOON + 2 * HOUR)]);
  await importGuide(foreign, [program('foreign')]);
  await publishProviderEpgSources(writer, 'p', [a, b], 7);
  // 'a2' and 'b2' start together on one channel, and the source listed later wins.
  expect(await titles('p')).toEqual(['a1', 'b2', 'b3']);
  expect(await getProviderEpgUpdatedAt(reader, 'p')).toBe(7);
  expect([await published([a, b]), await published([b, a]), await published([])]).toEqual([
    true,
    false,
    false,
  ]);

  // Importing a source anew gives its copy another revision, so the same list no longer counts as
  // published.
  await importGuide(a, [program('a1 again')]);
  expect(await published([a, b])).toBe(false);
  await publishProviderEpgSources(writer, 'p', [a]);
  expect(await titles('p')).toEqual(['a1 again']);
  expect([await titles(a), await titles(b), await titles(foreign)]).toEqual([['a1 again'], [], ['foreign']]);
  expect(await getEpgSourceCache(reader, b)).toBeNull();

  await expect(publishProviderEpgSources(writer, 'p', [b], 1, () => false)).rejects.toMatchObject({
    name: 'XmltvImportCancelledError',
  });
  await expect(publishProviderEpgSources(writer, 'p', [])).rejects.toThrow('Invalid EPG publication');
  expect(await titles('p')).toEqual(['a1 again']);
});

test('on a small disk a guide takes the place of its copies, and one that is cut short counts as none', async () => {
  const [a, b] = ['xmltv-source:p:a', 'xmltv-source:p:b'] as const;
  // More than the 10,000 rows that `moveGuideInParts` takes at once, so this source needs two
  // parts, of 10,000 and 2,000.
  const many = Array.from({ length: 12_000 }, (_, i) => program(`${i}`.padStart(5, '0'), NOON + i * HOUR));
  const importAgain = async () => {
    await importGuide(a, many, { validators: { etag: 'a' } });
    await importGuide(b, [program('later', NOON + HOUR)], { validators: { etag: 'b' } });
  };
  await importGuide('q', [program('of another provider')]);
  await importGuide('p', [program('old')]);
  await importAgain();
  // One refusal sends the next publication down the path for a small disk. That uses up the
  // copies, which is why they are imported again below.
  vi.mocked(hasRoomForCopy).mockResolvedValueOnce(false);
  await publishProviderEpgSources(writer, 'p', [a, b], 7);
  // The one programme of b starts at NOON + HOUR, as does number 1 of a, and replaces it; the
  // count stays 12,000.
  const expected = many.map(({ title }) => title).with(1, 'later');
  expect(await titles('p')).toEqual(expected);
  expect(await titles('q')).toEqual(['of another provider']);
  expect(await areProviderEpgSourcesPublished(reader, 'p', [a, b])).toBe(true);
  expect([await stagingTables(), (await getEpgSourceCache(reader, a))?.usable]).toEqual([[], false]);

  await importAgain();
  vi.mocked(hasRoomForCopy).mockResolvedValueOnce(false);
  let questions = 0;
  // Four questions are answered yes and the fifth no, which stops the move with the guide
  // incomplete. The time stamp and etags are cleared before the first row goes, so a partial guide
  // cannot pass for a whole one.
  const publishing = publishProviderEpgSources(writer, 'p', [a, b], 8, () => ++questions < 5);
  await expect(publishing).rejects.toMatchObject({ name: 'XmltvImportCancelledError' });
  expect((await titles('p')).length).toBeLessThan(expected.length);
  expect(await getProviderEpgUpdatedAt(reader, 'p')).toBeNull();
  expect(await getEpgSourceCache(reader, a)).toMatchObject({ etag: null });
});

test('a copy from before copies had tables of their own is read anew, and goes then', async () => {
  const source = 'xmltv-source:p:a';
  await writer.run(
    `INSERT INTO epg_programs (provider_id, channel_key, start, end, program_id, title, expires_at)
     VALUES (?, 'one', ?, ?, 'x', 'former', ?)`,
    [source, NOON, NOON + HOUR, Date.now() + DAY],
  );
  // The revision names a table that does not exist, so the copy is not usable though its etag is
  // known.
  await writer.run("INSERT INTO epg_http_validators VALUES (?, 'etag', NULL, 'epg_import_gone')", [source]);
  expect(await getEpgSourceCache(reader, source)).toMatchObject({ etag: 'etag', usable: false });
  await importGuide(source, [program('new')], { validators: { etag: 'next' } });
  expect(await titles(source)).toEqual(['new']);
  expect(await getEpgSourceCache(reader, source)).toMatchObject({ etag: 'next', usable: true });
});

test('deleting a profile takes its sources along and nothing of a profile with a longer id', async () => {
  // Each guide holds one programme named after its id, so the titles tell which guides survive.
  // Both ids with 'pq' would be lost to a match on 'p' as a mere prefix.
  const ids = ['p', 'xmltv-source:p:a', 'xmltv-source:pq:a', 'pq'];
  for (const id of ids) await importGuide(id, [program(id)]);
  await deleteProviderEpg(reader, 'p');
  expect(await Promise.all(ids.map(titles))).toEqual([[], [], ['xmltv-source:pq:a'], ['pq']]);
  expect(await getProviderEpgUpdatedAt(reader, 'p')).toBeNull();
});

test('a deletion that fails half-way leaves the guide and its time stamp together', async () => {
  await importGuide('p', [program('old')]);
  // The trigger fires for each row to be deleted, so it needs the entry that the import has made.
  // It must be dropped before the next test, whose clearing would fail on it too.
  await writer.exec(
    "CREATE TRIGGER stop BEFORE DELETE ON epg_http_validators BEGIN SELECT RAISE(ABORT, 'disk full'); END",
  );
  await expect(deleteProviderEpg(reader, 'p')).rejects.toThrow('disk full');
  await expect(clearEpgDatabase(reader)).rejects.toThrow('disk full');
  await writer.exec('DROP TRIGGER stop');
  expect(await titles('p')).toEqual(['old']);
  expect(await getProviderEpgUpdatedAt(reader, 'p')).not.toBeNull();
});

test('an open drops what an ended process and the time have left over', async () => {
  await importGuide('p', [program('expired')], { expiresAt: Date.now() - 1 });
  await importGuide('q', [program('current')]);
  await importGuide('xmltv-source:p:a', [program('expired copy')], { expiresAt: Date.now() - 1 });
  await importGuide('xmltv-source:q:a', [program('current copy')]);
  // This session is neither committed nor rolled back, like one whose process has ended. The
  // capital letter in the next table's name does not match `IMPORT_TABLE`, so an open must leave
  // that table alone.
  await beginProviderEpgImport(writer, 'p');
  await writer.exec('CREATE TABLE epg_import_Mine (x)');
  await (await sqlEngine.open('velmora_epg.db')).exec('CREATE TABLE old (x)');
  expect(await titles('p')).toEqual(['expired']);

  await openEpgDatabase(sqlEngine);
  expect(await titles('p')).toEqual([]);
  expect(await titles('q')).toEqual(['current']);
  expect(await titles('xmltv-source:q:a')).toEqual(['current copy']);
  expect(await stagingTables()).toEqual([{ name: expect.any(String) }, { name: 'epg_import_Mine' }]);
  expect(await (await sqlEngine.open('velmora_epg.db')).all('SELECT name FROM sqlite_master')).toEqual([]);
  expect(await sqlEngine.open(EPG_DATABASE_NAME)).toBe(reader);
});

test.each([
  ['goes where it takes the last room', false, 0],
  ['stays where there is enough', true, 1],
])('a guide from before files could shrink %s', async (name, hasRoom, programmes) => {
  const file = `${name}.db`;
  const former = await sqlEngine.open(file);
  await former.exec(EPG_SCHEMA);
  const rows = 'SELECT title FROM epg_programs';
  await former.run(
    `INSERT INTO epg_programs (provider_id, channel_key, start, end, program_id, title, expires_at)
     VALUES ('p', 'one', 0, 1, 'x', 'former', ?)`,
    [Date.now() + DAY],
  );
  // This engine leads each open to the test's own file and ignores the deletion of other names, so
  // the shared guide is not touched.
  const opened = await openEpgDatabase({
    deleteDatabase: async (deleted) => {
      if (deleted === EPG_DATABASE_NAME) await sqlEngine.deleteDatabase(file);
    },
    async open() {
      const db = await sqlEngine.open(file);
      vi.spyOn(db, 'hasRoom').mockResolvedValue(hasRoom);
      return db;
    },
  });
  expect(await opened.all(rows)).toHaveLength(programmes);
  expect(await opened.first('PRAGMA auto_vacuum')).toEqual({ auto_vacuum: hasRoom ? 0 : 2 });
});

test('the guide opens while an ended process still holds the file', async () => {
  await importGuide('p', [program('expired')], { expiresAt: Date.now() - 1 });
  const ending = await getEpgWriteDatabase();
  await ending.exec('BEGIN IMMEDIATE');
  await reader.exec('PRAGMA busy_timeout = 10');
  // The expired rows cannot be removed while the lock is held; the open succeeds all the same and
  // leaves them to a later one.
  expect(await openEpgDatabase(sqlEngine)).toBe(reader);
  await ending.close();
  await openEpgDatabase(sqlEngine);
  expect(await titles('p')).toEqual([]);
});

// Below 2000 values, or with no known limit, the fixed 100 holds. 2000 values over 9 columns give
// 222 rows; 250,000 would give 27,777 but are capped at 500.
test.each([
  [undefined, 100],
  [1999, 100],
  [2000, 222],
  [250_000, 500],
])('an engine that binds %s values takes %d rows at once', (variables, rows) => {
  expect(getEpgInsertRowsPerStatement(variables)).toBe(rows);
});
