import { inWriteTransaction } from '../../core/database/inWriteTransaction';
import { getPersistedProviderSeriesDetails } from '../../library/playback/providerPlaybackLocator';
import { type SqlDatabase, sqlEngine } from '../../native/sqlEngine';
import type { SeriesDetails } from './seriesDetails';

export const PROVIDER_SERIES_METADATA_DATABASE_NAME = 'velmora_series_details_v3.db';

const SCHEMA = `
CREATE TABLE IF NOT EXISTS provider_series_metadata (
  source_id TEXT NOT NULL,
  source_item_id TEXT NOT NULL,
  payload_json TEXT NOT NULL,
  fetched_at INTEGER NOT NULL,
  PRIMARY KEY (source_id, source_item_id)
);
CREATE INDEX IF NOT EXISTS idx_provider_series_metadata_fetched ON provider_series_metadata (fetched_at);
`;

interface Row {
  payload_json: string;
  fetched_at: number;
}

const SELECT_ROW =
  'SELECT payload_json, fetched_at FROM provider_series_metadata WHERE source_id = ? AND source_item_id = ?';
const DELETE_ROW = 'DELETE FROM provider_series_metadata WHERE source_id = ? AND source_item_id = ?';
const INSERT_ROW =
  'INSERT INTO provider_series_metadata (source_id, source_item_id, payload_json, fetched_at) VALUES (?, ?, ?, ?)';

let opening: Promise<SqlDatabase> | undefined;

async function openDatabase(): Promise<SqlDatabase> {
  const database = await sqlEngine.open(PROVIDER_SERIES_METADATA_DATABASE_NAME);
  await database.exec(SCHEMA);
  return database;
}

/** One connection for the life of the process. */
export function getProviderSeriesMetadataDatabase(): Promise<SqlDatabase> {
  opening ??= openDatabase();
  return opening;
}

/** Text that is no JSON counts as a missing row. */
export async function getProviderSeriesMetadata(
  database: SqlDatabase,
  sourceId: string,
  sourceItemId: string,
): Promise<{ payload: unknown; fetchedAt: number } | null> {
  const row = await database.first<Row>(SELECT_ROW, [sourceId, sourceItemId]);
  if (!row) return null;
  try {
    return { payload: JSON.parse(row.payload_json), fetchedAt: row.fetched_at };
  } catch {
    return null;
  }
}

/** The ids of the series that have a row. */
export async function listProviderSeriesMetadata(database: SqlDatabase, sourceId: string): Promise<string[]> {
  const rows = await database.all<{ id: string }>(
    'SELECT source_item_id AS id FROM provider_series_metadata WHERE source_id = ?',
    [sourceId],
  );
  return rows.map(({ id }) => id);
}

export function upsertProviderSeriesMetadata(
  database: SqlDatabase,
  sourceId: string,
  sourceItemId: string,
  details: SeriesDetails,
  fetchedAt: number,
): Promise<void> {
  const payload = JSON.stringify({ ...getPersistedProviderSeriesDetails(details), stale: false });
  return database.run(
    `${INSERT_ROW} ON CONFLICT (source_id, source_item_id)
     DO UPDATE SET payload_json = excluded.payload_json, fetched_at = excluded.fetched_at`,
    [sourceId, sourceItemId, payload, fetchedAt],
  );
}

export function deleteProviderSeriesMetadataBefore(database: SqlDatabase, fetchedAt: number): Promise<void> {
  return database.run('DELETE FROM provider_series_metadata WHERE fetched_at < ?', [fetchedAt]);
}

export function clearProviderSeriesMetadata(database: SqlDatabase, sourceId?: string): Promise<void> {
  return sourceId
    ? database.run('DELETE FROM provider_series_metadata WHERE source_id = ?', [sourceId])
    : database.run('DELETE FROM provider_series_metadata');
}

/** An old id with two different new ones belongs to neither. */
function readMoves(pairs: readonly (readonly [string, string])[]): Map<string, string> {
  const moves = new Map<string, string>();
  const ambiguous = new Set<string>();
  for (const [oldId, newId] of pairs) {
    if (!oldId || !newId || oldId === newId || ambiguous.has(oldId)) continue;
    const known = moves.get(oldId);
    if (known === undefined) moves.set(oldId, newId);
    else if (known !== newId) {
      moves.delete(oldId);
      ambiguous.add(oldId);
    }
  }
  return moves;
}

/** Moves rows to new item ids; a row that stands under the new id already wins. */
export async function migrateProviderSeriesMetadata(
  database: SqlDatabase,
  sourceId: string,
  pairs: readonly (readonly [string, string])[],
): Promise<void> {
  const moves = readMoves(pairs);
  if (moves.size === 0) return;
  await inWriteTransaction(database, async (transaction) => {
    for (const [oldId, newId] of moves) {
      const row = await transaction.first<Row>(SELECT_ROW, [sourceId, oldId]);
      if (!row) continue;
      if (!(await transaction.first(SELECT_ROW, [sourceId, newId]))) {
        await transaction.run(INSERT_ROW, [sourceId, newId, row.payload_json, row.fetched_at]);
      }
      await transaction.run(DELETE_ROW, [sourceId, oldId]);
    }
  });
}
