import type { SqlDatabase, SqlValue } from '../../native/sqlEngine';
import type { LibraryKind } from '../libraryTypes';
import { LIBRARY_TABLES } from './libraryTables';

/** A list of which pages are read. */
export interface LibraryView {
  kind: LibraryKind;
  providerId: string;
  categoryId?: string;
  includeAdult: boolean;
}

export const DISPLAY_ORDER = 'sort_order, sort_name, id';

/**
 * Changes with each publish of a kind's items, so a page can tell in its own statement whether the order by which
 * it was read still holds.
 */
const PUBLICATION = `SELECT sum(finished_at) AS publication FROM provider_import_sessions
  WHERE source_id = ? AND state = 'published' AND (section IS NULL OR section = ?)`;
type Publication = number | null;

/** The rows of a view by position: as an import has written them, or as a temporary table lists them. */
type DisplayOrder = { publication: Publication } & (
  | { firstRow: number; count: number }
  | { table: string; dropped: boolean }
);

export type ItemRow = Record<string, SqlValue>;

// Several accounts with three kinds each are in use at the same time.
const MOST_ORDERS_KEPT = 32;

const keyOf = ({ kind, providerId, categoryId, includeAdult }: LibraryView) =>
  JSON.stringify([kind, providerId, categoryId, includeAdult]);

/**
 * Finds pages at any depth of a view at once. No index serves an order over all categories, and an offset is
 * counted row by row: without this the last page of a large library would sort all of it.
 */
export class DisplayOrders {
  readonly #orders = new Map<string, Promise<DisplayOrder>>();
  #tables = 0;

  async readPage(db: SqlDatabase, view: LibraryView, limit: number, offset: number): Promise<ItemRow[]> {
    const key = keyOf(view);
    for (;;) {
      const pending = this.#orders.get(key) ?? this.#renew(db, view);
      const order = await pending;
      if ('table' in order && order.dropped) continue;
      const rows = await readRows(db, view, order, limit, offset);
      const publication = rows[0] ? rows[0].publication : await readPublication(db, view);
      if (publication === order.publication) return rows;
      // Another page may have found it outdated first.
      if (this.#orders.get(key) === pending) this.#renew(db, view);
    }
  }

  #renew(db: SqlDatabase, view: LibraryView): Promise<DisplayOrder> {
    const key = keyOf(view);
    const order = readWrittenOrder(db, view).then((written) => written ?? this.#sort(db, view));
    this.#forget(db, key);
    this.#orders.set(key, order);
    order.catch(() => {
      if (this.#orders.get(key) === order) this.#orders.delete(key);
    });
    if (this.#orders.size > MOST_ORDERS_KEPT) this.#forget(db, this.#orders.keys().next().value as string);
    return order;
  }

  async #sort(db: SqlDatabase, view: LibraryView): Promise<DisplayOrder> {
    const { active, categoryIndex } = LIBRARY_TABLES[view.kind];
    const table = `display_order_${++this.#tables}`;
    const conditions = ['source_id = ?'];
    if (view.categoryId !== undefined) conditions.push('category_id = ?');
    if (!view.includeAdult) conditions.push('is_adult = 0');
    // The publication is read first: if another one comes in between, the first page finds the order outdated.
    const [publication] = await Promise.all([
      readPublication(db, view),
      db.run(`CREATE TEMPORARY TABLE ${table} (position INTEGER PRIMARY KEY, item INTEGER NOT NULL)`),
      db.run(
        `INSERT INTO ${table} (item) SELECT rowid FROM ${active} INDEXED BY ${categoryIndex}
         WHERE ${conditions.join(' AND ')} ORDER BY ${DISPLAY_ORDER}`,
        view.categoryId === undefined ? [view.providerId] : [view.providerId, view.categoryId],
      ),
    ]);
    return { publication, table, dropped: false };
  }

  #forget(db: SqlDatabase, key: string): void {
    const order = this.#orders.get(key);
    this.#orders.delete(key);
    order?.then(
      (known) => {
        if (!('table' in known)) return;
        // Pages that were asked for by now are read first; those that only now get the order see the mark.
        known.dropped = true;
        db.run(`DROP TABLE ${known.table}`).catch(() => {});
      },
      () => {},
    );
  }
}

/**
 * An import writes its rows in display order, one after another. So they need no sorting where all of a provider or of
 * a category show; `null` for other views.
 */
async function readWrittenOrder(db: SqlDatabase, view: LibraryView): Promise<DisplayOrder | null> {
  const { kind, providerId, categoryId, includeAdult } = view;
  if (!includeAdult) return null;
  const [inCategory, values] = categoryId === undefined ? ['', []] : ['AND category_id = ?', [categoryId]];
  const written = await db.first<{ publication: Publication; firstRow: number | null; count: number }>(
    `SELECT (${PUBLICATION}) AS publication, min(rowid) AS firstRow, count(*) AS count
     FROM ${LIBRARY_TABLES[kind].active} WHERE source_id = ? ${inCategory}`,
    [providerId, kind, providerId, ...values],
  );
  return written && { ...written, firstRow: written.firstRow ?? 0 };
}

async function readPublication(db: SqlDatabase, { providerId, kind }: LibraryView): Promise<Publication> {
  const row = await db.first<{ publication: Publication }>(PUBLICATION, [providerId, kind]);
  return row?.publication ?? null;
}

async function readRows(
  db: SqlDatabase,
  { kind, providerId, categoryId }: LibraryView,
  order: DisplayOrder,
  limit: number,
  offset: number,
): Promise<ItemRow[]> {
  const { active, categoryIndex, columns } = LIBRARY_TABLES[kind];
  const selection = `SELECT (${PUBLICATION}) AS publication, ${columns}`;
  if ('table' in order) {
    return db.all(
      `${selection} FROM ${order.table} CROSS JOIN ${active} AS item ON item.rowid = ${order.table}.item
       WHERE position > ? AND position <= ? AND source_id = ? ORDER BY position`,
      [providerId, kind, offset, offset + limit, providerId],
    );
  }
  if (categoryId !== undefined) {
    const size = Math.max(0, Math.min(limit, order.count - offset));
    const behind = order.count - offset - size;
    // The index counts off what lies before a page row by row, so it begins at the nearer end.
    const isFromEnd = behind < offset;
    const direction = isFromEnd ? 'DESC' : 'ASC';
    // Rows that the index does not tell apart lie in display order as well.
    const rows = await db.all<ItemRow>(
      `${selection} FROM ${active} INDEXED BY ${categoryIndex} WHERE source_id = ? AND category_id = ?
       ORDER BY sort_order ${direction}, sort_name ${direction}, rowid ${direction} LIMIT ? OFFSET ?`,
      [providerId, kind, providerId, categoryId, size, isFromEnd ? behind : offset],
    );
    return isFromEnd ? rows.reverse() : rows;
  }
  const from = order.firstRow + offset;
  const end = Math.min(from + limit, order.firstRow + order.count);
  return db.all(
    `${selection} FROM ${active} NOT INDEXED WHERE rowid >= ? AND rowid < ? AND source_id = ? ORDER BY rowid`,
    [providerId, kind, from, end, providerId],
  );
}
