import type { LibraryKind } from '../libraryTypes';

const NAMING = {
  id: 'TEXT NOT NULL',
  name: 'TEXT NOT NULL',
  sort_name: 'TEXT NOT NULL',
  search_name: 'TEXT NOT NULL',
  sort_order: 'INTEGER NOT NULL DEFAULT 0',
};
const DETAILS = {
  cover: 'TEXT',
  description: 'TEXT',
  rating: 'TEXT',
  vote_average: 'REAL',
  rating_5based: 'REAL',
};
const GROUPING = { group_name: 'TEXT NOT NULL', category_id: 'TEXT' };
const ADULT = { is_adult: 'INTEGER NOT NULL DEFAULT 0' };
const EXTRAS = { raw_json: 'TEXT' };

/** The columns of each kind's items with their types. Rows are written in this order. */
export const ITEM_COLUMNS: Record<LibraryKind, Record<string, string>> = {
  live: {
    ...NAMING,
    url: 'TEXT NOT NULL',
    logo: 'TEXT',
    ...GROUPING,
    tvg_id: 'TEXT',
    epg_channel_id: 'TEXT',
    stream_id: 'TEXT',
    container_extension: 'TEXT',
    ...ADULT,
    tv_archive: 'INTEGER',
    tv_archive_duration: 'INTEGER',
    ...EXTRAS,
  },
  movie: {
    ...NAMING,
    stream_url: 'TEXT NOT NULL',
    ...DETAILS,
    ...GROUPING,
    container_extension: 'TEXT',
    ...ADULT,
    ...EXTRAS,
  },
  series: { ...NAMING, ...DETAILS, ...GROUPING, season_count: 'INTEGER', ...ADULT, ...EXTRAS },
};

export interface KindTables {
  /** What readers see. */
  active: string;
  /** What imports fill. It has neither key nor index: each row is written once and read once. */
  staging: string;
  /** The column list of an item, without the ids in front. */
  columns: string;
  /** Serves the order within a category, and finds a provider's rows in nearly the order in which they lie. */
  categoryIndex: string;
  searchIndex: string;
}

function tablesOf(kind: LibraryKind, name: string): KindTables {
  return {
    active: `provider_${name}`,
    staging: `provider_staged_${name}`,
    columns: Object.keys(ITEM_COLUMNS[kind]).join(', '),
    categoryIndex: `idx_provider_${name}_category_sort`,
    searchIndex: `idx_provider_${name}_search`,
  };
}

export const LIBRARY_TABLES: Record<LibraryKind, KindTables> = {
  live: tablesOf('live', 'channels'),
  movie: tablesOf('movie', 'movies'),
  series: tablesOf('series', 'series'),
};

export const LIBRARY_KINDS: readonly LibraryKind[] = ['live', 'movie', 'series'];

/** Everything that an import session stages, in the order in which it is cleared. */
export const STAGING_TABLES: readonly string[] = [
  'provider_import_categories',
  ...LIBRARY_KINDS.map((kind) => LIBRARY_TABLES[kind].staging),
  'provider_staged_series_episodes',
  'provider_staged_m3u_identities',
];
