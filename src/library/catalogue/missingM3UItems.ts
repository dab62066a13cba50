import type { SqlDatabase } from '../../native/sqlEngine';
import { sectionOfKind } from '../keys/librarySection';
import type { LibraryKind } from '../libraryTypes';
import type { ReturnedItem } from '../playlistChanges/findPlaylistChanges';
import { NAMELESS } from '../playlistChanges/KnownItems';
import { isCategoryMove, type PlaylistChange } from '../playlistChanges/PlaylistChange';
import { type ListVersions, stagedM3UIdentities } from './m3uIdentityLists';

/** Longer than a provider needs to put a title right. After that, one of its name may well be another one. */
const REMEMBERED_FOR_MS = 28 * 24 * 3_600_000;
/** Of a section: another playlist at the same address must not leave its whole former list on a small disk. */
export const MOST_REMEMBERED = 50_000;
/** With long names. */
export const BYTES_PER_REMEMBERED = 300;

/** An item stands in its category. The signature of an episode has that of its series. */
const PLACE = "iif(identity_kind = 'item', coalesce(category_id, ''), metadata_signature) AS place";
const OWN = 'source_id = ? AND section = ?';

/**
 * The items that come back after lists that lacked them, mostly under another id. They must be surely the same: the only
 * missing one and the only new one that are called so, in one place or anywhere, and the published list has none of that
 * name.
 */
export async function findReturnedItems(
  db: SqlDatabase,
  { providerId, sessionId, kind }: ListVersions,
): Promise<ReturnedItem[]> {
  const own = [providerId, sectionOfKind(kind)];
  if (!(await db.first(`SELECT 1 FROM provider_missing_m3u_items WHERE ${OWN} LIMIT 1`, own))) return [];
  const isSure = 'HAVING count(DISTINCT old_id) = 1 AND count(DISTINCT new_id) = 1 AND max(is_published) = 0';
  const pair = `SELECT max(old_id) AS oldItemId, max(new_id) AS newItemId,
    max(iif(old_id IS NULL, NULL, place)) AS former, max(iif(new_id IS NULL, NULL, place)) AS latter,
    identity_kind AS identityKind FROM namesakes`;
  return db.all<ReturnedItem>(
    `WITH missing AS MATERIALIZED (
       SELECT identity_kind, item_id, name, place FROM provider_missing_m3u_items WHERE ${OWN}),
     namesakes AS MATERIALIZED (
       SELECT identity_kind, name, place, item_id AS old_id, NULL AS new_id, 0 AS is_published FROM missing
       UNION ALL SELECT identity_kind, name, ${PLACE}, NULL, item_id, 0 FROM (${stagedM3UIdentities(kind)})
       WHERE name IN (SELECT name FROM missing)
       UNION ALL SELECT identity_kind, name, ${PLACE}, NULL, NULL, 1 FROM provider_m3u_identity_index NOT INDEXED
       WHERE ${OWN} AND name IN (SELECT name FROM missing))
     SELECT * FROM (
       ${pair} GROUP BY identity_kind, name, place ${isSure} UNION ${pair} GROUP BY identity_kind, name ${isSure})
     WHERE NOT EXISTS (
       SELECT 1 FROM provider_m3u_identity_index WHERE ${OWN} AND identity_kind = identityKind AND item_id = newItemId)`,
    [...own, sessionId, sessionId, ...own, ...own],
  );
}

/** To be called while the published identities are still there. */
export async function rememberMissingItems(
  transaction: SqlDatabase,
  sourceId: string,
  kind: LibraryKind,
  itemIds: readonly string[],
): Promise<void> {
  if (itemIds.length === 0) return;
  await transaction.run(
    `INSERT INTO provider_missing_m3u_items (source_id, section, identity_kind, item_id, name, place, missing_since)
     SELECT DISTINCT source_id, section, identity_kind, item_id, name, ${PLACE}, ?
     FROM json_each(?) CROSS JOIN provider_m3u_identity_index
     WHERE ${OWN} AND identity_kind IN ('item', 'episode') AND item_id = value AND name NOT IN ('', '${NAMELESS}')`,
    [Date.now(), JSON.stringify(itemIds.slice(0, MOST_REMEMBERED)), sourceId, sectionOfKind(kind)],
  );
}

/**
 * To be called when the next list is published with its changes: missing items go where their categories went, and those that
 * are back, or do not come back, are forgotten.
 */
export async function followMissingItems(
  transaction: SqlDatabase,
  sourceId: string,
  kind: LibraryKind,
  changes: readonly PlaylistChange[],
): Promise<void> {
  const own = [sourceId, sectionOfKind(kind)];
  const table = 'provider_missing_m3u_items';
  if (!(await transaction.first(`SELECT 1 FROM ${table} WHERE ${OWN} LIMIT 1`, own))) return;
  const heirs = changes
    .filter(isCategoryMove)
    .flatMap(({ section, categoryId, heirs: [heir] }) =>
      section === own[1] && heir !== undefined ? [[categoryId, heir]] : [],
    );
  await transaction.run(
    `UPDATE ${table} SET place = value ->> 1 FROM json_each(?)
     WHERE ${OWN} AND identity_kind = 'item' AND place = value ->> 0`,
    [JSON.stringify(heirs), ...own],
  );
  // Whatever the clock says, the list that comes after a long pause has been compared with them by now.
  await transaction.run(
    `DELETE FROM ${table} AS missing WHERE ${OWN} AND (missing_since < ?
       OR rowid <= (SELECT rowid FROM ${table} WHERE ${OWN} ORDER BY rowid DESC LIMIT 1 OFFSET ${MOST_REMEMBERED})
       OR EXISTS (SELECT 1 FROM provider_m3u_identity_index AS entry WHERE entry.source_id = missing.source_id
         AND entry.section = missing.section AND entry.identity_kind = missing.identity_kind
         AND entry.item_id = missing.item_id)
       OR EXISTS (SELECT 1 FROM provider_identity_aliases AS alias WHERE alias.provider_id = missing.source_id
         AND alias.section = missing.section AND alias.old_item_id = missing.item_id))`,
    [...own, Date.now() - REMEMBERED_FOR_MS, ...own],
  );
}
