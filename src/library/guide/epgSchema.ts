const INDEXES = {
  idx_epg_programs_lookup: 'provider_id, channel_key, start, end',
  idx_epg_programs_time: 'provider_id, start, end',
  idx_epg_programs_expiry: 'expires_at',
  idx_epg_programs_search: 'provider_id, search_title, start',
} as const;

export type EpgIndex = keyof typeof INDEXES;

export function createEpgIndexSql(name: EpgIndex): string {
  return `CREATE INDEX IF NOT EXISTS ${name} ON epg_programs (${INDEXES[name]});`;
}

/**
 * For a new file. Pages of this size write a long guide in a fifth less time, and with the other one the file can give
 * room back to the disk.
 */
export const EPG_FILE_FORMAT = `
PRAGMA page_size = 16384;
PRAGMA auto_vacuum = INCREMENTAL;
`;

/** Every open runs it; the file carries no version. */
export const EPG_SCHEMA = `
PRAGMA journal_mode = WAL;
PRAGMA synchronous = NORMAL;
CREATE TABLE IF NOT EXISTS epg_programs (
  provider_id TEXT NOT NULL,
  channel_key TEXT NOT NULL,
  start INTEGER NOT NULL,
  end INTEGER NOT NULL,
  program_id TEXT NOT NULL,
  title TEXT NOT NULL,
  search_title TEXT NOT NULL DEFAULT '',
  description TEXT,
  expires_at INTEGER NOT NULL DEFAULT 0,
  PRIMARY KEY (provider_id, channel_key, start, program_id)
);
CREATE TABLE IF NOT EXISTS epg_meta (
  provider_id TEXT PRIMARY KEY NOT NULL,
  updated_at INTEGER NOT NULL
);
CREATE TABLE IF NOT EXISTS epg_http_validators (
  provider_id TEXT PRIMARY KEY NOT NULL,
  etag TEXT,
  last_modified TEXT,
  revision TEXT NOT NULL
);
CREATE TABLE IF NOT EXISTS epg_publications (
  provider_id TEXT PRIMARY KEY NOT NULL,
  source_signature TEXT NOT NULL
);
${(Object.keys(INDEXES) as EpgIndex[]).map(createEpgIndexSql).join('\n')}
`;

/** Every table that holds rows of a profile or of one of its sources. */
export const EPG_TABLES = ['epg_programs', 'epg_meta', 'epg_http_validators', 'epg_publications'] as const;
