import type { SqlDatabase } from '../../native/sqlEngine';
import type { LibraryKind } from '../libraryTypes';
import { DISPLAY_ORDER } from './displayOrder';
import { ITEM_COLUMNS, LIBRARY_TABLES } from './libraryTables';
import type { ImportIdentity } from './publishImport';
import { nameOr } from './storedValues';

export interface KeptCategory {
  categoryId: string;
  name: string;
  /** Its name in the published library. */
  formerName: string;
  /** Its items come after those that were staged with a lower order. */
  firstOrder: number;
}

export interface KeptItems {
  categories: readonly KeptCategory[];
  /** Why the section still counts as incomplete. */
  missing?: string;
}

const KEPT_VALUES: Record<string, string> = {
  sort_order: 'coalesce(own.first_order, lister.first_order) + item.sort_order',
  group_name: 'coalesce(lister.name, group_name)',
};

/**
 * Adds what is published of these categories to what the import has brought. An item is of the category that it names, and
 * of the one that listed it: that one gave it its group. Only where neither is kept has it gone.
 */
export async function keepPublishedItems(
  transaction: SqlDatabase,
  { sourceId, sessionId }: ImportIdentity,
  kind: LibraryKind,
  { categories }: KeptItems,
): Promise<void> {
  const { active, staging, columns } = LIBRARY_TABLES[kind];
  // Their groups are found by it the next time, and people read it.
  const named = categories.map((category) => ({
    ...category,
    name: nameOr(category.name, category.categoryId),
  }));
  const values = Object.keys(ITEM_COLUMNS[kind]).map((column) => KEPT_VALUES[column] ?? `item.${column}`);
  await transaction.run(
    `INSERT INTO ${staging} (import_session_id, source_id, ${columns})
     WITH own AS MATERIALIZED (
       SELECT value ->> 'categoryId' AS id, value ->> 'name' AS name, value ->> 'formerName' AS former_name,
         value ->> 'firstOrder' AS first_order FROM json_each(?)),
     lister AS MATERIALIZED (SELECT former_name, name, min(first_order) AS first_order FROM own GROUP BY former_name)
     SELECT ?, source_id, ${values.join(', ')} FROM ${active} AS item
     LEFT JOIN own ON own.id = item.category_id LEFT JOIN lister ON lister.former_name = item.group_name
     WHERE source_id = ? AND coalesce(own.id, lister.former_name) IS NOT NULL
       AND item.id NOT IN (SELECT id FROM ${staging} WHERE import_session_id = ?)`,
    [JSON.stringify(named), sessionId, sourceId, sessionId],
  );
  // Other providers count their items from 0, and all are shown in one list.
  await transaction.run(
    `UPDATE ${staging} SET sort_order = place FROM (
       SELECT rowid AS staged, row_number() OVER (ORDER BY ${DISPLAY_ORDER}) - 1 AS place
       FROM ${staging} WHERE import_session_id = ?)
     WHERE rowid = staged`,
    [sessionId],
  );
  // Items may name categories that the provider does not list: they stay behind the others, however many these are now.
  await transaction.run(
    `INSERT INTO provider_import_categories
       (import_session_id, source_id, kind, category_id, name, is_adult, sort_name, sort_order)
     SELECT ?, source_id, kind, category_id, name, 0, sort_name, sort_order + (
       SELECT coalesce(max(sort_order), 0) + 1 FROM provider_import_categories WHERE import_session_id = ? AND kind = ?)
     FROM (SELECT DISTINCT category_id FROM ${staging} WHERE import_session_id = ?)
     JOIN provider_categories USING (category_id) WHERE source_id = ? AND kind = ?
     ON CONFLICT DO NOTHING`,
    [sessionId, sessionId, kind, sessionId, sourceId, kind],
  );
}
