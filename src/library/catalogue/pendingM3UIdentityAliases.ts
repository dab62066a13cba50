import { chunkValues } from '../../core/database/chunkValues';
import { inWriteTransaction } from '../../core/database/inWriteTransaction';
import { createAsyncMutationQueue } from '../../core/timing/createAsyncMutationQueue';
import type { SqlDatabase } from '../../native/sqlEngine';
import type { LibrarySection, M3UIdentityAlias } from '../libraryTypes';
import { CategoryMoves } from '../playlistChanges/CategoryMoves';
import { isCategoryMove, type PlaylistChange } from '../playlistChanges/PlaylistChange';
import { getProviderLibraryReader, initializeProviderLibraryDatabase } from './providerLibraryDatabase';
import { placeholderRows } from './stagingStatements';

const ROWS_AT_ONCE = 2_000;

/** What is read in parts must not go meanwhile: half of what has become of a category would lock others. */
const inOrder = createAsyncMutationQueue();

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

/** What is known of a category so far, with one more row of it. */
function addCategoryRow(moves: CategoryMoves, row: M3UIdentityAlias): void {
  const { oldItemId, newItemId } = row;
  const move = moves.of(row, oldItemId.slice(CATEGORY.length));
  const [list, form] = NEW_ID_FORMS.find(([, form]) => newItemId.startsWith(form))!;
  if (newItemId === OUTDATED) move.isOutdated = true;
  else if (newItemId === OF_CHANNELS) move.wasOfChannels = true;
  else move[list].push(newItemId.slice(form.length));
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

/**
 * What published imports have changed and nobody has carried out yet, oldest first. A provider that has moved leaves a row
 * for each of its items: all at once, they would hold up keys, drawing and whoever else reads.
 */
export async function getPendingM3UIdentityAliases(): Promise<PlaylistChange[]> {
  const db = await getProviderLibraryReader();
  return inOrder(async () => {
    const changes: PlaylistChange[] = [];
    const moves = new CategoryMoves();
    // Later rows have higher numbers: of what is published meanwhile, none is read.
    const written = await db.first<{ first: number; last: number }>(
      `SELECT coalesce((SELECT min(rowid) FROM provider_identity_aliases), 1) AS first,
         coalesce((SELECT max(rowid) FROM provider_identity_aliases), 0) AS last`,
    );
    const { first, last } = written!;
    for (let next = first; next <= last; next += ROWS_AT_ONCE) {
      const part = await db.all<M3UIdentityAlias>(
        `SELECT provider_id AS providerId, section, old_item_id AS oldItemId, new_item_id AS newItemId
         FROM provider_identity_aliases WHERE rowid BETWEEN ? AND ?
         ORDER BY created_at, provider_id, section, old_item_id, new_item_id`,
        [next, Math.min(next + ROWS_AT_ONCE - 1, last)],
      );
      for (const row of part) {
        if (row.oldItemId.startsWith(CATEGORY)) addCategoryRow(moves, row);
        else changes.push(row);
      }
    }
    for (const move of moves.list()) changes.push(move);
    return changes;
  });
}

export async function clearPendingM3UIdentityAliases(changes: readonly PlaylistChange[]): Promise<void> {
  if (changes.length === 0) return;
  const db = await initializeProviderLibraryDatabase();
  const clear = async (transaction: SqlDatabase) => {
    for (const some of chunkValues(changes, ROWS_AT_ONCE)) {
      // One category can have as many as the whole list.
      for (const chunk of chunkValues(rowsOf(some), ROWS_AT_ONCE)) {
        await transaction.run(
          `DELETE FROM provider_identity_aliases WHERE rowid IN (
            SELECT alias.rowid FROM json_each(?) AS cleared CROSS JOIN provider_identity_aliases AS alias
              ON alias.provider_id = cleared.value ->> 0 AND alias.section = cleared.value ->> 1
              AND alias.old_item_id = cleared.value ->> 2 AND alias.new_item_id = cleared.value ->> 3)`,
          [JSON.stringify(chunk)],
        );
      }
    }
  };
  await db.exclusive((alone) => inOrder(() => inWriteTransaction(alone, clear)));
}
