import type { SqlDatabase } from '../../native/sqlEngine';
import type { LibraryItemFacts } from '../libraryReads';
import type { LibraryCategory, LibraryChannel, LibraryKind, LibrarySeries } from '../libraryTypes';
import {
  buildProviderLibraryQuery,
  normalizeQueryOptions,
  type ProviderLibraryQueryOptions,
} from './buildProviderLibraryQuery';
import { DISPLAY_ORDER, DisplayOrders, type ItemRow } from './displayOrder';
import { LIBRARY_TABLES } from './libraryTables';
import { getProviderLibraryReader } from './providerLibraryDatabase';
import { addEpisodesToSeries, channelRowToChannel, movieRowToMovie, seriesRowToSeries } from './rowMapping';

export interface ProviderLibraryCounts {
  channels: number;
  movies: number;
  series: number;
}

const displayOrders = new DisplayOrders();

/** Up to here the index on categories counts off the rows faster than their order could be laid out. */
const SHALLOW_OFFSET = 1_000;

async function queryRows(
  kind: LibraryKind,
  providerId: string,
  options: ProviderLibraryQueryOptions,
): Promise<ItemRow[]> {
  const db = await getProviderLibraryReader();
  const { categoryId, searchKey, includeAdult, limit, offset } = normalizeQueryOptions(options);
  if (searchKey || (categoryId && offset <= SHALLOW_OFFSET)) {
    const { sql, valuesFor } = buildProviderLibraryQuery(kind, options);
    return db.all(sql, valuesFor(providerId));
  }
  return displayOrders.readPage(db, { kind, providerId, categoryId, includeAdult }, limit, offset);
}

/** A page of items in the provider's order. */
function listQuery<T>(kind: LibraryKind, read: (row: ItemRow) => T) {
  return async (providerId: string, options: ProviderLibraryQueryOptions = {}): Promise<T[]> =>
    (await queryRows(kind, providerId, options)).map(read);
}

export const queryChannels = listQuery('live', channelRowToChannel);
export const queryMovies = listQuery('movie', movieRowToMovie);
/** Their seasons are those that came with the series; `getSeriesById` also reads the episodes on record. */
export const querySeries = listQuery('series', seriesRowToSeries);

/** The items with these ids in the order of the ids, without those that are gone. */
function byIdsQuery<T extends { id: string }>(kind: LibraryKind, read: (row: ItemRow) => T) {
  const { active, columns } = LIBRARY_TABLES[kind];
  const sql = `SELECT source_id, ${columns} FROM ${active}
    WHERE source_id = ? AND id IN (SELECT value FROM json_each(?))`;
  return async (providerId: string, ids: readonly string[]): Promise<T[]> => {
    const db = await getProviderLibraryReader();
    const rows = await db.all<ItemRow>(sql, [providerId, JSON.stringify(ids)]);
    const found = new Map(rows.map(read).map((item) => [item.id, item]));
    return ids.flatMap((id) => found.get(id) ?? []);
  };
}

export const getChannelsByIds = byIdsQuery('live', channelRowToChannel);
export const getMoviesByIds = byIdsQuery('movie', movieRowToMovie);
export const getSeriesByIds = byIdsQuery('series', seriesRowToSeries);

function buildProviderLibraryByIdQuery(kind: LibraryKind): string {
  const { active, columns } = LIBRARY_TABLES[kind];
  return `SELECT source_id, ${columns} FROM ${active} WHERE source_id = ? AND id = ? LIMIT 1`;
}

function byIdQuery<T>(kind: LibraryKind, read: (row: ItemRow) => T) {
  const sql = buildProviderLibraryByIdQuery(kind);
  return async (providerId: string, itemId: string): Promise<T | null> => {
    const db = await getProviderLibraryReader();
    const row = await db.first<ItemRow>(sql, [providerId, itemId]);
    return row && read(row);
  };
}

export const getChannelById = byIdQuery('live', channelRowToChannel);
export const getMovieById = byIdQuery('movie', movieRowToMovie);
const getSeriesRecordById = byIdQuery('series', seriesRowToSeries);

export async function getSeriesById(providerId: string, itemId: string): Promise<LibrarySeries | null> {
  const db = await getProviderLibraryReader();
  const [series, episodes] = await Promise.all([
    getSeriesRecordById(providerId, itemId),
    db.all<ItemRow>(
      `SELECT season_number, id, name, stream_url, episode_number, container_extension
       FROM provider_series_episodes WHERE source_id = ? AND series_id = ?
       ORDER BY season_number, episode_number, id`,
      [providerId, itemId],
    ),
  ]);
  return series && addEpisodesToSeries(series, episodes);
}

/** The channels that guides know by one of these ids, in the provider's order. */
export async function findChannelsByGuideId(
  providerId: string,
  guideIds: readonly string[],
): Promise<LibraryChannel[]> {
  const { active, columns } = LIBRARY_TABLES.live;
  const db = await getProviderLibraryReader();
  const rows = await db.all<ItemRow>(
    `WITH wanted AS MATERIALIZED (SELECT value FROM json_each(?))
     SELECT source_id, ${columns} FROM ${active} WHERE source_id = ?
       AND (epg_channel_id IN wanted OR tvg_id IN wanted OR stream_id IN wanted OR id IN wanted)
     ORDER BY ${DISPLAY_ORDER}`,
    [JSON.stringify(guideIds), providerId],
  );
  return rows.map(channelRowToChannel);
}

/** All items of a category, in one statement: a page each would lay the same order out again and again. */
export async function listCategoryItems(
  providerId: string,
  kind: LibraryKind,
  categoryId: string,
): Promise<LibraryItemFacts[]> {
  const { active, categoryIndex } = LIBRARY_TABLES[kind];
  const db = await getProviderLibraryReader();
  // Rows that the index does not tell apart lie in display order.
  return db.all(
    `SELECT id, name, is_adult AS isAdult FROM ${active} INDEXED BY ${categoryIndex}
     WHERE source_id = ? AND category_id = ? ORDER BY sort_order, sort_name, rowid`,
    [providerId, categoryId],
  );
}

export interface PlaceInCategory {
  before: number;
  /** All items of the category. */
  count: number;
}

export async function getPlaceInCategory(
  providerId: string,
  kind: LibraryKind,
  itemId: string,
): Promise<PlaceInCategory> {
  const { active, categoryIndex } = LIBRARY_TABLES[kind];
  const db = await getProviderLibraryReader();
  const place = await db.first<PlaceInCategory>(
    `SELECT count(*) AS count, count(*) FILTER (WHERE other.sort_order < item.sort_order) AS before
     FROM ${active} AS item CROSS JOIN ${active} AS other INDEXED BY ${categoryIndex}
     WHERE item.source_id = ? AND item.id = ?
       AND other.source_id = item.source_id AND other.category_id = item.category_id`,
    [providerId, itemId],
  );
  return place ?? { before: 0, count: 0 };
}

/** All categories of a kind with the number of their items, empty ones included. */
export async function listCategories(providerId: string, kind: LibraryKind): Promise<LibraryCategory[]> {
  const { active, categoryIndex } = LIBRARY_TABLES[kind];
  const db = await getProviderLibraryReader();
  const rows = await db.all<Omit<LibraryCategory, 'isAdult'> & { isAdult: number }>(
    `SELECT source_id AS providerId, kind, category_id AS categoryId, name, is_adult AS isAdult,
       sort_order AS sortOrder,
       (SELECT count(*) FROM ${active} AS item INDEXED BY ${categoryIndex}
        WHERE item.source_id = category.source_id AND item.category_id = category.category_id) AS count
     FROM provider_categories AS category WHERE source_id = ? AND kind = ?
     ORDER BY sort_order, category_id`,
    [providerId, kind],
  );
  return rows.map((row) => ({ ...row, isAdult: row.isAdult === 1 }));
}

export interface CategoryReading {
  categoryId: string;
  name: string;
  readCount: number | null;
}

/** What the loads of a provider have noted of its categories. */
export async function listCategoryReadings(
  providerId: string,
  kind: LibraryKind,
): Promise<CategoryReading[]> {
  const db = await getProviderLibraryReader();
  return db.all(
    `SELECT category_id AS categoryId, name, read_count AS readCount
     FROM provider_categories WHERE source_id = ? AND kind = ?`,
    [providerId, kind],
  );
}

/** One with a few adult items counts, too. Without reading items, which takes long in a large library. */
export async function hasAdultCategory(providerId: string): Promise<boolean> {
  const db = await getProviderLibraryReader();
  const sql = 'SELECT 1 FROM provider_categories WHERE source_id = ? AND is_adult <> 0 LIMIT 1';
  return (await db.first(sql, [providerId])) !== null;
}

export async function countProviderItems(
  db: SqlDatabase,
  providerId: string,
): Promise<ProviderLibraryCounts> {
  const count = (kind: LibraryKind) =>
    `(SELECT count(*) FROM ${LIBRARY_TABLES[kind].active} WHERE source_id = ?)`;
  const counts = await db.first<ProviderLibraryCounts>(
    `SELECT ${count('live')} AS channels, ${count('movie')} AS movies, ${count('series')} AS series`,
    [providerId, providerId, providerId],
  );
  return counts ?? { channels: 0, movies: 0, series: 0 };
}

export async function getProviderLibraryCounts(providerId: string): Promise<ProviderLibraryCounts> {
  return countProviderItems(await getProviderLibraryReader(), providerId);
}

/** Names the load that was published last. */
export async function getProviderLibrarySourceGeneration(providerId: string): Promise<string | undefined> {
  const db = await getProviderLibraryReader();
  const source = await db.first<{ generation: string | null }>(
    'SELECT source_generation AS generation FROM provider_sources WHERE source_id = ?',
    [providerId],
  );
  return source?.generation ?? undefined;
}
