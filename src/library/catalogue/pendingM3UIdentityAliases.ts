import { chunkValues } from '../../core/database/chunkValues';
import { inWriteTransaction } from '../../core/database/inWriteTransaction';
import type { SqlDatabase } from '../../native/sqlEngine';
import type { LibrarySection, M3UIdentityAlias } from '../libraryTypes';
import { CategoryMoves } from '../playlistChanges/CategoryMoves';
import { isCategoryMove, type PlaylistChange } from '../playlistChanges/PlaylistChange';
import { getProviderLibraryReader, initializeProviderLibraryDatabase } from './providerLibraryDatabase';
import { placeholderRows } from './stagingStatements';

type Row = [providerId: string, section: LibrarySection, oldItemId: string, newItemId: string];

// The table knows two ids of an item. What has become of a category stands in as many rows as it takes, under ids that no
// item has. Earlier versions of the app wrote them so, and carry them out when they come back on the device.
const CATEGORY = 'category:';
const OUTDATED = 'outdated:';
const OF_CHANNELS = 'channels:';
const NEW_ID_FORMS = [
  ['heirs', CATEGORY],
  ['partedCategoryIds', 'lock:'],
  ['strangeItemIds', 'open:'],
  ['leftItemIds', ''],
] as const;

function rowsOf(changes: readonly PlaylistChange[]): Row[] {
  const rows: Row[] = [];
  for (const change of changes) {
    const { providerId, section } = change;
    if (!isCategoryMove(change)) {
      rows.push([providerId, section, change.oldItemId, change.newItemId]);
      continue;
    }
    const oldId = CATEGORY + change.categoryId;
    for (const [list, form] of NEW_ID_FORMS)
      for (const id of change[list]) rows.push([providerId, section, oldId, form + id]);
    if (change.isOutdated) rows.push([providerId, section, oldId, OUTDATED]);
    if (change.wasOfChannels) rows.push([providerId, section, oldId, OF_CHANNELS]);
  }
  return rows;
}

function changesIn(rows: readonly M3UIdentityAlias[]): PlaylistChange[] {
  const aliases: M3UIdentityAlias[] = [];
  const moves = new CategoryMoves();
  for (const row of rows) {
    const { oldItemId, newItemId } = row;
    if (!oldItemId.startsWith(CATEGORY)) {
      aliases.push(row);
      continue;
    }
    const move = moves.of(row, oldItemId.slice(CATEGORY.length));
    const [list, form] = NEW_ID_FORMS.find(([, form]) => newItemId.startsWith(form))!;
    if (newItemId === OUTDATED) move.isOutdated = true;
    else if (newItemId === OF_CHANNELS) move.wasOfChannels = true;
    else move[list].push(newItemId.slice(form.length));
  }
  return [...aliases, ...moves.list()];
}

/** Keeps the changes until they are carried out. One that waits already stays as it is. */
export async function persistM3UIdentityAliases(
  transaction: SqlDatabase,
  changes: readonly PlaylistChange[],
  sourceGeneration: string | undefined,
): Promise<void> {
  for (const chunk of chunkValues(rowsOf(changes), 100)) {
    await transaction.run(
      `INSERT OR IGNORE INTO provider_identity_aliases
        (provider_id, section, old_item_id, new_item_id, source_generation, created_at)
       VALUES ${placeholderRows(chunk.length, 6)}`,
      chunk.flatMap((row) => [...row, sourceGeneration, Date.now()]),
    );
  }
}

/** What published imports have changed and nobody has carried out yet, oldest first. */
export async function getPendingM3UIdentityAliases(): Promise<PlaylistChange[]> {
  const db = await getProviderLibraryReader();
  const rows = await db.all<M3UIdentityAlias>(
    `SELECT provider_id AS providerId, section, old_item_id AS oldItemId, new_item_id AS newItemId
     FROM provider_identity_aliases ORDER BY created_at, provider_id, section, old_item_id, new_item_id`,
  );
  return changesIn(rows);
}

/** A renamed playlist has one for each of its items. */
export async function clearPendingM3UIdentityAliases(changes: readonly PlaylistChange[]): Promise<void> {
  if (changes.length === 0) return;
  await inWriteTransaction(await initializeProviderLibraryDatabase(), async (transaction) => {
    for (const chunk of chunkValues(rowsOf(changes), 10_000)) {
      await transaction.run(
        `DELETE FROM provider_identity_aliases WHERE rowid IN (
          SELECT alias.rowid FROM json_each(?) AS cleared CROSS JOIN provider_identity_aliases AS alias
            ON alias.provider_id = cleared.value ->> 0 AND alias.section = cleared.value ->> 1
            AND alias.old_item_id = cleared.value ->> 2 AND alias.new_item_id = cleared.value ->> 3)`,
        [JSON.stringify(chunk)],
      );
    }
  });
}
