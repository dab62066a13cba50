import type { SqlValue } from '../../native/sqlEngine';
import type { LibraryKind } from '../libraryTypes';
import { normalizeProviderLibrarySearchText } from '../normalizeProviderLibrarySearchText';
import { DISPLAY_ORDER } from './displayOrder';
import { type KindTables, LIBRARY_TABLES } from './libraryTables';

export interface ProviderLibraryQueryOptions {
  categoryId?: string | number;
  /** Found anywhere in the name, without regard to case and accents; "%" and "_" are wildcards. */
  search?: string | number;
  /** Adult items are left out unless this is `true`. */
  includeAdult?: boolean;
  limit?: number;
  offset?: number;
}

const PROVIDER_LIBRARY_DEFAULT_QUERY_LIMIT = 100;
const PROVIDER_LIBRARY_MAX_QUERY_LIMIT = 60_000;

/** The options in their final form: filters that filter nothing are gone, limit and offset are in their bounds. */
export function normalizeQueryOptions({
  categoryId,
  search,
  includeAdult,
  limit,
  offset,
}: ProviderLibraryQueryOptions) {
  const category = typeof categoryId === 'string' || typeof categoryId === 'number' ? String(categoryId) : '';
  const wholeOr = (value: unknown, fallback: number) =>
    typeof value === 'number' && Number.isFinite(value) ? Math.trunc(value) : fallback;
  const wantedLimit = wholeOr(limit, PROVIDER_LIBRARY_DEFAULT_QUERY_LIMIT);
  return {
    categoryId: category.trim() || undefined,
    searchKey: normalizeProviderLibrarySearchText(search),
    includeAdult: includeAdult === true,
    limit: Math.min(Math.max(wantedLimit, 1), PROVIDER_LIBRARY_MAX_QUERY_LIMIT),
    offset: Math.max(wholeOr(offset, 0), 0),
  };
}

/**
 * The rows of a provider lie in display order, one after another. A short text is in the names of thousands, and its
 * first hits are found there without the others.
 */
const SHORTEST_RARE_TEXT = 3;

const rowsOfProvider = ({
  active,
}: KindTables) => `rowid >= (SELECT min(rowid) FROM ${active} WHERE source_id = ?)
  AND rowid <= (SELECT max(rowid) FROM ${active} WHERE source_id = ?)`;

/** For longer texts the index on names has less to read. */
const rowsWithName = ({ active, searchIndex }: KindTables) => `rowid IN (
  SELECT rowid FROM ${active} INDEXED BY ${searchIndex} WHERE source_id = ? AND search_name LIKE ?)`;

/** The statement of a list query, and its values for a provider. */
export function buildProviderLibraryQuery(kind: LibraryKind, options: ProviderLibraryQueryOptions) {
  const { active, columns } = LIBRARY_TABLES[kind];
  const { categoryId, searchKey, includeAdult, limit, offset } = normalizeQueryOptions(options);
  const conditions = ['source_id = ?'];
  const filters: SqlValue[] = [];
  if (categoryId) {
    conditions.push('category_id = ?');
    filters.push(categoryId);
  }
  if (searchKey) {
    conditions.push('search_name LIKE ?');
    filters.push(`%${searchKey}%`);
  }
  if (!includeAdult) conditions.push('is_adult = 0');
  if (searchKey && !categoryId) {
    const isShort = searchKey.length < SHORTEST_RARE_TEXT;
    return {
      sql: `SELECT source_id, ${columns} FROM ${active} NOT INDEXED
        WHERE ${(isShort ? rowsOfProvider : rowsWithName)(LIBRARY_TABLES[kind])} AND ${conditions.join(' AND ')}
        ORDER BY rowid LIMIT ? OFFSET ?`,
      valuesFor: (providerId: string): SqlValue[] => [
        ...[providerId, isShort ? providerId : `%${searchKey}%`],
        ...[providerId, ...filters, limit, offset],
      ],
    };
  }
  return {
    sql: `SELECT source_id, ${columns} FROM ${active} WHERE ${conditions.join(' AND ')}
      ORDER BY ${DISPLAY_ORDER} LIMIT ? OFFSET ?`,
    valuesFor: (providerId: string): SqlValue[] => [providerId, ...filters, limit, offset],
  };
}
