import type { SqlDatabase } from '../../native/sqlEngine';
import { sectionOfKind } from '../keys/librarySection';
import type { LibraryKind } from '../libraryTypes';
import type { CategoryFlow, CategorySizes } from '../playlistChanges/findCategoryMoves';
import type { KnownItemsByKind } from '../playlistChanges/findPlaylistChanges';
import { type KnownItem, KnownItems } from '../playlistChanges/KnownItems';
import { LIBRARY_KINDS, LIBRARY_TABLES } from './libraryTables';

/** The items of one kind: those that a provider has published, and those that a session has staged for it. */
export interface ListVersions {
  providerId: string;
  sessionId: string;
  kind: LibraryKind;
}

/** What a session has staged of a kind's identities: those of items stand in their own rows. The session is its value, twice. */
export const stagedM3UIdentities = (kind: LibraryKind): string => `
  SELECT 'item' AS identity_kind, id AS item_id, locator, metadata_signature, name, category_id
  FROM ${LIBRARY_TABLES[kind].staging} WHERE import_session_id = ? AND metadata_signature IS NOT NULL
  UNION ALL SELECT identity_kind, item_id, locator, metadata_signature, name, '' FROM provider_staged_m3u_identities
  WHERE import_session_id = ? AND section = '${sectionOfKind(kind)}'`;

/**
 * What earlier versions have published lacks the category, and the names of films: the items themselves have them. To be
 * called before these go.
 */
export async function completeM3UIdentities(db: SqlDatabase, providerId?: string): Promise<void> {
  for (const kind of LIBRARY_KINDS) {
    const published = (column: 'name' | 'category_id') =>
      `(SELECT ${column} FROM ${LIBRARY_TABLES[kind].active} WHERE source_id = entry.source_id AND id = entry.item_id)`;
    await db.run(
      `UPDATE provider_m3u_identity_index AS entry SET name = coalesce(nullif(name, ''), ${published('name')}, ''),
         category_id = coalesce(${published('category_id')}, '')
       WHERE category_id IS NULL AND identity_kind = 'item' AND section = ? AND source_id = coalesce(?, source_id)`,
      [sectionOfKind(kind), providerId],
    );
  }
}

const ROWS_AT_ONCE = 5_000;

/** Reads part by part: all at once, the rows of a long list would take hundreds of megabytes. */
async function addRows(
  items: KnownItemsByKind,
  db: SqlDatabase,
  sqlBehindRow: string,
  values: readonly string[],
): Promise<void> {
  let rows: (KnownItem & { row: number; identityKind: 'item' | 'episode' })[] = [];
  do {
    rows = await db.all(`${sqlBehindRow} LIMIT ${ROWS_AT_ONCE}`, [...values, rows.at(-1)?.row ?? 0]);
    for (const row of rows) items[row.identityKind].add(row);
  } while (rows.length === ROWS_AT_ONCE);
}

/** Most lists come again with nearly all of their items, so only what is known of those that are gone is looked for. */
export async function readGoneItems(
  db: SqlDatabase,
  { providerId, sessionId, kind }: ListVersions,
): Promise<KnownItemsByKind> {
  const items = { item: new KnownItems(), episode: new KnownItems() };
  await db.exec('DROP TABLE IF EXISTS temp.gone_identities');
  // "NOT IN" goes by one text: for a pair that is not there, SQLite looks through all others.
  await db.run(
    `CREATE TABLE temp.gone_identities AS SELECT rowid AS entry FROM provider_m3u_identity_index
     WHERE source_id = ? AND section = ? AND item_id <> '' AND identity_kind || item_id NOT IN (
       SELECT identity_kind || item_id FROM (${stagedM3UIdentities(kind)}))
     ORDER BY rowid`,
    [providerId, sectionOfKind(kind), sessionId, sessionId],
  );
  await addRows(
    items,
    db,
    `SELECT gone.rowid AS row, identity_kind AS identityKind, item_id AS itemId, locator,
       metadata_signature AS metadataSignature, name, category_id AS categoryId
     FROM temp.gone_identities AS gone CROSS JOIN provider_m3u_identity_index AS entry ON entry.rowid = gone.entry
     WHERE gone.rowid > ? ORDER BY gone.rowid`,
    [],
  );
  await db.exec('DROP TABLE temp.gone_identities');
  return items;
}

/** Those that the provider has not published yet. */
export async function readNewItems(
  db: SqlDatabase,
  { providerId, sessionId, kind }: ListVersions,
): Promise<KnownItemsByKind> {
  const items = { item: new KnownItems(), episode: new KnownItems() };
  const section = sectionOfKind(kind);
  const rowsOf = (identityKind: string, itemId: string, categoryId: string, from: string) => `
    SELECT rowid AS row, ${identityKind} AS identityKind, ${itemId} AS itemId, locator,
      metadata_signature AS metadataSignature, name, ${categoryId} AS categoryId
    FROM ${from} AND metadata_signature IS NOT NULL AND ${itemId} <> '' AND NOT EXISTS (
      SELECT 1 FROM provider_m3u_identity_index AS entry WHERE entry.source_id = ? AND entry.section = ?
        AND entry.identity_kind = ${identityKind} AND entry.item_id = ${itemId})
      AND rowid > ? ORDER BY rowid`;
  const ofItems = `${LIBRARY_TABLES[kind].staging} AS staged WHERE import_session_id = ?`;
  const further = 'provider_staged_m3u_identities AS staged WHERE import_session_id = ? AND section = ?';
  await addRows(items, db, rowsOf("'item'", 'staged.id', 'category_id', ofItems), [
    sessionId,
    providerId,
    section,
  ]);
  await addRows(items, db, rowsOf('staged.identity_kind', 'staged.item_id', "''", further), [
    sessionId,
    section,
    providerId,
    section,
  ]);
  return items;
}

/** The number of items in each category: the published one, and the one that takes its place. */
export async function countByCategory(
  db: SqlDatabase,
  { providerId, sessionId, kind }: ListVersions,
): Promise<CategorySizes> {
  type Count = { id: string | null; items: number };
  const readFormer = () =>
    db.all<Count>(
      `SELECT category_id AS id, count(*) AS items FROM provider_m3u_identity_index
       WHERE source_id = ? AND section = ? AND identity_kind = 'item' AND category_id IS NOT '' GROUP BY 1`,
      [providerId, sectionOfKind(kind)],
    );
  let former = await readFormer();
  if (former.some(({ id }) => id === null)) {
    await completeM3UIdentities(db, providerId);
    former = await readFormer();
  }
  const latter = await db.all<Count>(
    `SELECT category_id AS id, count(*) AS items FROM ${LIBRARY_TABLES[kind].staging}
     WHERE import_session_id = ? GROUP BY 1`,
    [sessionId],
  );
  const sizes = (counts: Count[]) => new Map(counts.map(({ id, items }) => [id ?? '', items]));
  return { former: sizes(former), latter: sizes(latter) };
}

/** Items keep their ids where only the capitals of their category's name have changed. */
export function countLastingItems(
  db: SqlDatabase,
  { providerId, sessionId, kind }: ListVersions,
): Promise<CategoryFlow[]> {
  return db.all<CategoryFlow>(
    `SELECT entry.category_id AS former, staged.category_id AS latter, count(*) AS items
     FROM ${LIBRARY_TABLES[kind].staging} AS staged CROSS JOIN provider_m3u_identity_index AS entry
       ON entry.source_id = ? AND entry.section = ? AND entry.identity_kind = 'item' AND entry.item_id = staged.id
     WHERE staged.import_session_id = ? AND entry.category_id <> '' GROUP BY 1, 2`,
    [providerId, sectionOfKind(kind), sessionId],
  );
}

/** The items of such a flow, which have kept their ids. */
export async function listLastingItems(
  db: SqlDatabase,
  { providerId, sessionId, kind }: ListVersions,
  { former, latter }: CategoryFlow,
): Promise<string[]> {
  const rows = await db.all<{ id: string }>(
    `SELECT staged.id FROM ${LIBRARY_TABLES[kind].staging} AS staged CROSS JOIN provider_m3u_identity_index AS entry
       ON entry.source_id = ? AND entry.section = ? AND entry.identity_kind = 'item' AND entry.item_id = staged.id
     WHERE staged.import_session_id = ? AND entry.category_id = ? AND staged.category_id = ?`,
    [providerId, sectionOfKind(kind), sessionId, former, latter],
  );
  return rows.map(({ id }) => id);
}
