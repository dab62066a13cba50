import type { LibraryKind } from '../libraryTypes';
import { ITEM_COLUMNS, LIBRARY_TABLES } from './libraryTables';

/** `rowCount` groups of `width` placeholders. */
export function placeholderRows(rowCount: number, width: number): string {
  const row = `(${Array(width).fill('?').join(', ')})`;
  return Array(rowCount).fill(row).join(', ');
}

/** Its values are the two ids, once, and the rows. */
export function buildProviderLibraryInsertSql(kind: LibraryKind, rowCount: number): string {
  const { staging, columns } = LIBRARY_TABLES[kind];
  const width = Object.keys(ITEM_COLUMNS[kind]).length + 2;
  return `INSERT INTO ${staging} (import_session_id, source_id, ${columns}, locator, metadata_signature)
    SELECT ?, ?, * FROM (VALUES ${placeholderRows(rowCount, width)})`;
}

/** The name that came first stays: loaders stage the provider's own list before the items that name its categories. */
export function buildProviderCategoryInsertSql(rowCount: number): string {
  return `INSERT INTO provider_import_categories
      (import_session_id, source_id, kind, category_id, name, is_adult, sort_name, sort_order, read_count)
    VALUES ${placeholderRows(rowCount, 9)}
    ON CONFLICT (import_session_id, kind, category_id) DO UPDATE SET
      is_adult = max(is_adult, excluded.is_adult), sort_order = min(sort_order, excluded.sort_order),
      read_count = coalesce(excluded.read_count, read_count)`;
}

export function buildEpisodeInsertSql(rowCount: number): string {
  return `INSERT INTO provider_staged_series_episodes
      (import_session_id, source_id, series_id, season_number, id, name, stream_url, episode_number, container_extension)
    VALUES ${placeholderRows(rowCount, 9)}`;
}

export function buildM3UIdentityInsertSql(rowCount: number): string {
  return `INSERT INTO provider_staged_m3u_identities
      (import_session_id, source_id, section, identity_kind, item_id, locator, metadata_signature, name)
    SELECT ?, ?, * FROM (VALUES ${placeholderRows(rowCount, 6)})`;
}
