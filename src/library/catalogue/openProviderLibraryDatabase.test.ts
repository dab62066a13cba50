import { expect, test } from 'vitest';
import { sqlEngine } from '../../native/sqlEngine';
import {
  initializeProviderLibraryDatabase,
  openProviderLibraryDatabase,
  PROVIDER_LIBRARY_DATABASE_NAME,
} from './providerLibraryDatabase';
import { getProviderLibrarySectionCompletion } from './sectionCompletion';

const HOUR = 3_600_000;
const DAY = 24 * HOUR;

test('a file of an earlier version is brought up to date, without its abandoned imports', async () => {
  const file = await sqlEngine.open(PROVIDER_LIBRARY_DATABASE_NAME, { newConnection: true });
  await file.exec(`
    CREATE TABLE provider_sources (source_id TEXT PRIMARY KEY NOT NULL, source_type TEXT NOT NULL,
      updated_at INTEGER NOT NULL, schema_version INTEGER NOT NULL, channels_count INTEGER NOT NULL DEFAULT 0,
      movies_count INTEGER NOT NULL DEFAULT 0, series_count INTEGER NOT NULL DEFAULT 0, expires_at INTEGER);
    INSERT INTO provider_sources (source_id, source_type, updated_at, schema_version) VALUES ('p', 'm3u', 1, 5);
    CREATE TABLE provider_import_channels (import_session_id TEXT NOT NULL, PRIMARY KEY (import_session_id));
    CREATE TABLE provider_import_m3u_identity_index (import_session_id TEXT NOT NULL);
    CREATE TABLE provider_staged_series (import_session_id TEXT NOT NULL, source_id TEXT NOT NULL);
    CREATE TABLE provider_m3u_identity_index (source_id TEXT NOT NULL, section TEXT NOT NULL,
      identity_kind TEXT NOT NULL, item_id TEXT NOT NULL, locator TEXT NOT NULL, metadata_signature TEXT NOT NULL,
      PRIMARY KEY (source_id, section, identity_kind, item_id, locator, metadata_signature));
    CREATE INDEX idx_provider_m3u_identity_locator
      ON provider_m3u_identity_index (source_id, section, identity_kind, locator);
    INSERT INTO provider_m3u_identity_index VALUES ('p', 'live', 'item', 'one', 'http://tv.example/1', 'live|one|');`);
  await file.close();

  const [db, same] = await Promise.all([
    initializeProviderLibraryDatabase(),
    initializeProviderLibraryDatabase(),
  ]);
  expect(same).toBe(db);
  const objects = await db.all(
    `SELECT type, count(*) AS count FROM sqlite_master WHERE name NOT LIKE 'sqlite%' GROUP BY type ORDER BY type`,
  );
  expect(objects).toEqual([
    { type: 'index', count: 11 },
    { type: 'table', count: 17 },
  ]);
  expect(await db.first('PRAGMA user_version')).toEqual({ user_version: 6 });
  expect(await db.all('SELECT locator, metadata_signature FROM provider_staged_series')).toEqual([]);
  // Favourites follow their channels by these.
  expect(await db.all('SELECT item_id AS id, locator FROM provider_m3u_identity_index')).toEqual([
    { id: 'one', locator: 'http://tv.example/1' },
  ]);
  const keys = "SELECT 1 FROM sqlite_master WHERE name LIKE 'sqlite_autoindex_provider_m3u_identity_index%'";
  expect(await db.all(keys)).toEqual([]);
  // Such a library was always published as a whole.
  const complete = { live: true, movie: true, series: true };
  expect(await getProviderLibrarySectionCompletion('p')).toEqual(complete);
  expect(await getProviderLibrarySectionCompletion('p')).toEqual(complete);

  const now = Date.now();
  const sessions: [id: string, state: string, startedAt: number, finishedAt: number | null][] = [
    ['abandoned', 'open', now - 6 * HOUR, null],
    ['running', 'open', now - 6 * HOUR + 60_000, null],
    ['old', 'published', 0, now - 7 * DAY],
    ['recent', 'failed', 0, now - 7 * DAY + 60_000],
  ];
  for (const [id, ...rest] of sessions) {
    await db.run(
      `INSERT INTO provider_import_sessions (id, source_id, state, started_at, finished_at) VALUES (?, 'p', ?, ?, ?)`,
      [id, ...rest],
    );
    await db.run(
      `INSERT INTO provider_import_categories (import_session_id, source_id, kind, category_id, name, sort_name)
       VALUES (?, 'p', 'live', 'c', 'C', 'c')`,
      [id],
    );
  }
  await openProviderLibraryDatabase(sqlEngine);
  expect(await db.all('SELECT id, state, error FROM provider_import_sessions ORDER BY id')).toEqual([
    { id: 'abandoned', state: 'cancelled', error: 'expired open import session' },
    { id: 'recent', state: 'failed', error: null },
    { id: 'running', state: 'open', error: null },
  ]);
  const staged = await db.all('SELECT import_session_id AS id FROM provider_import_categories ORDER BY id');
  expect(staged).toEqual([{ id: 'recent' }, { id: 'running' }]);
});

test('a library opens also on a full disk, which takes no changes', async () => {
  const db = await initializeProviderLibraryDatabase();
  const other = await sqlEngine.open(PROVIDER_LIBRARY_DATABASE_NAME, { newConnection: true });
  await openProviderLibraryDatabase(sqlEngine);
  const version = await other.first('PRAGMA data_version');
  await openProviderLibraryDatabase(sqlEngine);
  expect(await other.first('PRAGMA data_version')).toEqual(version);

  await db.exec(`
    INSERT INTO provider_import_sessions (id, source_id, state, started_at) VALUES ('left', 'p', 'open', 0);
    CREATE TEMP TRIGGER full BEFORE UPDATE ON provider_import_sessions BEGIN SELECT RAISE(ABORT, 'full'); END;`);
  expect(await openProviderLibraryDatabase(sqlEngine)).toBe(db);
  await db.exec('DROP TRIGGER full');
});
