import { measureRows, type RowsToMeasure } from '../../core/database/measureRows';
import { hasRoomForCopy, requireRoom } from '../../core/database/requireRoom';
import { usedBytes } from '../../core/database/shrinkDatabase';
import type { SqlDatabase } from '../../native/sqlEngine';
import type { LibraryKind } from '../libraryTypes';
import { ITEM_COLUMNS, LIBRARY_TABLES } from './libraryTables';
import { stagedM3UIdentities } from './m3uIdentityLists';
import { BYTES_PER_REMEMBERED, MOST_REMEMBERED } from './missingM3UItems';

const BYTES_PER_ROW = 100;
const IDENTITY = ['item_id', 'item_id', 'locator', 'metadata_signature', 'name', 'category_id'];

/** What an import has staged of a kind, with the texts that its tables and their indexes will hold. */
function stagedRows(kind: LibraryKind, sourceId: string, sessionId: string): RowsToMeasure[] {
  const bytesPerRow = BYTES_PER_ROW + 4 * sourceId.length;
  const values = [sessionId];
  const items = {
    from: `${LIBRARY_TABLES[kind].staging} WHERE import_session_id = ?`,
    values,
    texts: [...Object.keys(ITEM_COLUMNS[kind]), 'id', 'category_id', 'sort_name', 'search_name'],
    bytesPerRow,
  };
  const identities = {
    from: `(${stagedM3UIdentities(kind)})`,
    values: [sessionId, sessionId],
    texts: IDENTITY,
    bytesPerRow,
  };
  const episodes = {
    from: 'provider_staged_series_episodes WHERE import_session_id = ?',
    values,
    texts: ['series_id', 'series_id', 'series_id', 'id', 'id', 'name', 'stream_url'],
    bytesPerRow,
  };
  return kind === 'series' ? [items, identities, episodes] : [items, identities];
}

/** Looks for the room that another copy of the published items takes. */
export async function requireRoomForKeptItems(
  transaction: SqlDatabase,
  kind: LibraryKind,
  sourceId: string,
): Promise<void> {
  const { count, bytes } = await measureRows(transaction, {
    from: `${LIBRARY_TABLES[kind].active} WHERE source_id = ?`,
    values: [sourceId],
    texts: Object.keys(ITEM_COLUMNS[kind]),
    bytesPerRow: BYTES_PER_ROW,
  });
  await requireRoom(transaction, { bytes, count, replaced: 0, ofOthers: 0 });
}

/** The staged rows are part of the file, and even the shortest ones grow to less than that. */
export async function hasRoomForAnySection(db: SqlDatabase): Promise<boolean> {
  return db.hasRoom(5 * (await usedBytes(db)));
}

/**
 * Looks for the room that the staged rows of a kind take once they are published. Tells whether there is some for what is
 * missing from them, too.
 */
export async function requireRoomForSection(
  transaction: SqlDatabase,
  kind: LibraryKind,
  { sourceId, sessionId }: { sourceId: string; sessionId: string },
  { active, staged, activeOfOthers }: { active: number; staged: number; activeOfOthers: number },
  missing: number,
): Promise<boolean> {
  if (await hasRoomForAnySection(transaction)) return true;
  let bytes = 0;
  for (const rows of stagedRows(kind, sourceId, sessionId))
    bytes += (await measureRows(transaction, rows)).bytes;
  const copy = { bytes, count: staged, replaced: active, ofOthers: activeOfOthers };
  await requireRoom(transaction, copy);
  const remembered = Math.min(missing, MOST_REMEMBERED);
  return hasRoomForCopy(transaction, {
    ...copy,
    bytes: bytes + remembered * BYTES_PER_REMEMBERED,
    count: staged + remembered,
  });
}
