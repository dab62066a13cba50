import type { SqlDatabase } from '../../native/sqlEngine';
import type { LibraryKind } from '../libraryTypes';
import { ITEM_COLUMNS, LIBRARY_KINDS, LIBRARY_TABLES } from './libraryTables';

export const PROVIDER_LIBRARY_SCHEMA_VERSION = 6;

const OF_SESSION =
  'import_session_id TEXT NOT NULL REFERENCES provider_import_sessions (id) ON DELETE CASCADE';
const SECTION = "section TEXT NOT NULL CHECK (section IN ('live', 'vod', 'series'))";

const M3U_IDENTITY = `
  source_id TEXT NOT NULL,
  ${SECTION},
  identity_kind TEXT NOT NULL CHECK (identity_kind IN ('item', 'episode')),
  item_id TEXT NOT NULL,
  locator TEXT NOT NULL,
  metadata_signature TEXT NOT NULL`;

const CATEGORY = `
  source_id TEXT NOT NULL,
  kind TEXT NOT NULL,
  category_id TEXT NOT NULL,
  name TEXT NOT NULL,
  is_adult INTEGER NOT NULL DEFAULT 0,
  sort_name TEXT NOT NULL,
  sort_order INTEGER NOT NULL DEFAULT 0,
  read_count INTEGER`;

const EPISODE = `
  source_id TEXT NOT NULL,
  series_id TEXT NOT NULL,
  season_number INTEGER NOT NULL,
  id TEXT NOT NULL,
  name TEXT NOT NULL,
  stream_url TEXT NOT NULL,
  episode_number INTEGER NOT NULL,
  container_extension TEXT`;

function itemTables(kind: LibraryKind): string {
  const { active, staging } = LIBRARY_TABLES[kind];
  const columns = Object.entries(ITEM_COLUMNS[kind]).map((column) => column.join(' '));
  return `
CREATE TABLE IF NOT EXISTS ${active} (
  source_id TEXT NOT NULL, ${columns.join(', ')},
  PRIMARY KEY (source_id, id));
CREATE TABLE IF NOT EXISTS ${staging} (
  import_session_id TEXT NOT NULL, source_id TEXT NOT NULL, ${columns.join(', ')},
  locator TEXT, metadata_signature TEXT);`;
}

const TABLES = `
CREATE TABLE IF NOT EXISTS provider_sources (
  source_id TEXT PRIMARY KEY NOT NULL,
  source_type TEXT NOT NULL,
  updated_at INTEGER NOT NULL,
  schema_version INTEGER NOT NULL,
  channels_count INTEGER NOT NULL DEFAULT 0,
  movies_count INTEGER NOT NULL DEFAULT 0,
  series_count INTEGER NOT NULL DEFAULT 0,
  live_complete INTEGER,
  movie_complete INTEGER,
  series_complete INTEGER,
  expires_at INTEGER,
  source_generation TEXT);

CREATE TABLE IF NOT EXISTS provider_identity_aliases (
  provider_id TEXT NOT NULL,
  ${SECTION},
  old_item_id TEXT NOT NULL,
  new_item_id TEXT NOT NULL,
  source_generation TEXT,
  created_at INTEGER NOT NULL,
  PRIMARY KEY (provider_id, section, old_item_id, new_item_id));
CREATE INDEX IF NOT EXISTS idx_provider_identity_aliases_provider
  ON provider_identity_aliases (provider_id, created_at);

CREATE TABLE IF NOT EXISTS provider_m3u_identity_index (${M3U_IDENTITY}, name TEXT, category_id TEXT);
CREATE TABLE IF NOT EXISTS provider_staged_m3u_identities (
  import_session_id TEXT NOT NULL, ${M3U_IDENTITY}, name TEXT);
CREATE INDEX IF NOT EXISTS idx_provider_m3u_identity_item
  ON provider_m3u_identity_index (source_id, section, identity_kind, item_id);

CREATE TABLE IF NOT EXISTS provider_missing_m3u_items (
  source_id TEXT NOT NULL,
  ${SECTION},
  identity_kind TEXT NOT NULL,
  item_id TEXT NOT NULL,
  name TEXT NOT NULL,
  place TEXT NOT NULL,
  missing_since INTEGER NOT NULL);

CREATE TABLE IF NOT EXISTS provider_import_sessions (
  id TEXT PRIMARY KEY NOT NULL,
  source_id TEXT NOT NULL,
  state TEXT NOT NULL CHECK (state IN ('open', 'published', 'failed', 'cancelled')),
  started_at INTEGER NOT NULL,
  finished_at INTEGER,
  error TEXT,
  channels_count INTEGER NOT NULL DEFAULT 0,
  movies_count INTEGER NOT NULL DEFAULT 0,
  series_count INTEGER NOT NULL DEFAULT 0,
  section TEXT,
  source_generation TEXT);

CREATE TABLE IF NOT EXISTS provider_section_health (
  source_id TEXT NOT NULL,
  kind TEXT NOT NULL,
  previous_count INTEGER NOT NULL DEFAULT 0,
  warning_count INTEGER NOT NULL DEFAULT 0,
  updated_at INTEGER NOT NULL,
  PRIMARY KEY (source_id, kind));

CREATE TABLE IF NOT EXISTS provider_categories (${CATEGORY},
  PRIMARY KEY (source_id, kind, category_id));
CREATE TABLE IF NOT EXISTS provider_import_categories (
  ${OF_SESSION}, ${CATEGORY},
  PRIMARY KEY (import_session_id, kind, category_id));
${LIBRARY_KINDS.map(itemTables).join('\n')}

CREATE TABLE IF NOT EXISTS provider_series_episodes (${EPISODE},
  PRIMARY KEY (source_id, series_id, season_number, id));
CREATE TABLE IF NOT EXISTS provider_staged_series_episodes (import_session_id TEXT NOT NULL, ${EPISODE});`;

const INDEXES = `
${LIBRARY_KINDS.map((kind) => LIBRARY_TABLES[kind])
  .map(
    ({ active, categoryIndex, searchIndex }) => `
CREATE INDEX IF NOT EXISTS ${categoryIndex} ON ${active} (source_id, category_id, sort_order, sort_name);
CREATE INDEX IF NOT EXISTS ${searchIndex} ON ${active} (source_id, search_name);`,
  )
  .join('')}
CREATE INDEX IF NOT EXISTS idx_provider_categories_kind_sort
  ON provider_categories (source_id, kind, sort_order, sort_name);
CREATE INDEX IF NOT EXISTS idx_provider_import_sessions_source_state
  ON provider_import_sessions (source_id, state, started_at);
CREATE INDEX IF NOT EXISTS idx_provider_series_episodes_lookup
  ON provider_series_episodes (source_id, series_id, season_number, episode_number);`;

export const PROVIDER_LIBRARY_SCHEMA = TABLES + INDEXES;

/** Columns that files from before them lack. */
const LATER_COLUMNS: readonly [table: string, column: string, type: string][] = [
  ['provider_sources', 'source_generation', 'TEXT'],
  ['provider_sources', 'live_complete', 'INTEGER'],
  ['provider_sources', 'movie_complete', 'INTEGER'],
  ['provider_sources', 'series_complete', 'INTEGER'],
  ['provider_import_sessions', 'section', 'TEXT'],
  ['provider_import_sessions', 'source_generation', 'TEXT'],
  ['provider_categories', 'read_count', 'INTEGER'],
  ['provider_import_categories', 'read_count', 'INTEGER'],
  ['provider_m3u_identity_index', 'name', 'TEXT'],
  ['provider_m3u_identity_index', 'category_id', 'TEXT'],
  ['provider_staged_m3u_identities', 'name', 'TEXT'],
  ...LIBRARY_KINDS.flatMap((kind): [string, string, string][] => [
    [LIBRARY_TABLES[kind].staging, 'locator', 'TEXT'],
    [LIBRARY_TABLES[kind].staging, 'metadata_signature', 'TEXT'],
  ]),
];

async function migrateProviderLibrarySchema(db: SqlDatabase): Promise<void> {
  for (const [table, column, type] of LATER_COLUMNS) {
    const columns = await db.all<{ name: string }>(`PRAGMA table_info(${table})`);
    if (!columns.some(({ name }) => name === column)) {
      await db.exec(`ALTER TABLE ${table} ADD COLUMN ${column} ${type}`);
    }
  }
}

/** Imports filled these before they had tables without keys. What an ended process left in them is of no use. */
const FORMER_TABLES = [
  'provider_import_channels',
  'provider_import_movies',
  'provider_import_series',
  'provider_import_series_episodes',
  'provider_import_m3u_identity_index',
];

/** They were built anew with each playlist, for a search that now reads only what has changed. */
const FORMER_INDEXES = ['idx_provider_m3u_identity_locator', 'idx_provider_m3u_identity_metadata'];

/** A key inside the table cannot be left out while a long list is written. */
async function freeM3UIdentitiesOfKey(db: SqlDatabase): Promise<void> {
  const keyed = await db.first(
    "SELECT 1 FROM sqlite_master WHERE name = 'provider_m3u_identity_index' AND sql LIKE '%PRIMARY KEY%'",
  );
  if (!keyed) return;
  await db.exec(`
    CREATE TABLE keyless_m3u_identities (${M3U_IDENTITY});
    INSERT INTO keyless_m3u_identities SELECT * FROM provider_m3u_identity_index;
    DROP TABLE provider_m3u_identity_index;
    ALTER TABLE keyless_m3u_identities RENAME TO provider_m3u_identity_index;`);
}

/** Brings any file, new or old, to the present form. */
export async function applyProviderLibrarySchema(db: SqlDatabase): Promise<void> {
  await db.exec(FORMER_TABLES.map((table) => `DROP TABLE IF EXISTS ${table};`).join(''));
  await db.exec(FORMER_INDEXES.map((index) => `DROP INDEX IF EXISTS ${index};`).join(''));
  await freeM3UIdentitiesOfKey(db);
  await db.exec(PROVIDER_LIBRARY_SCHEMA);
  await migrateProviderLibrarySchema(db);
  const version = await db.first<{ user_version: number }>('PRAGMA user_version');
  // A full disk has no room for a write that changes nothing, and the library must open there, too.
  if (version?.user_version !== PROVIDER_LIBRARY_SCHEMA_VERSION) {
    await db.exec(`PRAGMA user_version = ${PROVIDER_LIBRARY_SCHEMA_VERSION}`);
  }
}
