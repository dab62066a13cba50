import type { SqlDatabase } from '../../native/sqlEngine';
import { sectionOfKind } from '../keys/librarySection';
import type { LibraryKind } from '../libraryTypes';
import { listItemAliases, type PlaylistChange } from '../playlistChanges/PlaylistChange';
import { countProviderItems, type ProviderLibraryCounts } from './catalogueReads';
import { deleteSessionStagingRows } from './cleanupSessions';
import { DISPLAY_ORDER } from './displayOrder';
import { HIDDEN_FILM } from './findFilmsAmongChannels';
import { ProviderLibraryDestructiveSnapshotError, ProviderLibraryStaleGenerationError } from './importErrors';
import { type KeptItems, keepPublishedItems } from './keepPublishedItems';
import { LIBRARY_KINDS, LIBRARY_TABLES } from './libraryTables';
import { stagedM3UIdentities } from './m3uIdentityLists';
import { followMissingItems, rememberMissingItems } from './missingM3UItems';
import { persistM3UIdentityAliases } from './pendingM3UIdentityAliases';
import { requireRoomForKeptItems, requireRoomForSection } from './requireRoomForSection';
import { PROVIDER_LIBRARY_SCHEMA, PROVIDER_LIBRARY_SCHEMA_VERSION } from './schema';
import { isOlderProviderLibraryGeneration } from './sourceGeneration';

export interface ProviderLibraryCommitOptions {
  /** The one kind to publish; all three without it. */
  section?: LibraryKind;
  /** Names the load; an import of an earlier load than the published one is refused. */
  sourceGeneration?: string;
  sourceType?: string;
  updatedAt?: number;
  schemaVersion?: number;
  /** Asked when beginning and commit have their turn: by then the provider may have been changed or removed. */
  signal?: AbortSignal;
  expiresAt?: number;
  /** Recorded as pending in the same transaction that shows the new ids. */
  identityAliases?: readonly PlaylistChange[];
  /** The import has read only a part: what it says stays as it is published. */
  keeps?: KeptItems;
  /** The list has broken off: it takes nothing away unless it does so for hours. */
  isCutOff?: boolean;
  /** What has gone is in other sections now: that hardly anything is left is no reason to wait. */
  hasHandedOn?: boolean;
  /** Also replaces the identity index of the published sections by the staged entries. */
  m3uIdentityMigration?: boolean;
}

/** The published items of a playlist that are not found in the staged list. */
export type MissingItemIds = Map<LibraryKind, readonly string[]>;

export interface ImportIdentity {
  sourceId: string;
  sessionId: string;
}

const SMALLEST_GUARDED_SECTION = 100;
const LARGEST_SHRINK = 0.1;
/** People shorten their lists themselves, and want to see it. */
const SHRUNKEN_COUNTS_AFTER_MS = 300_000;
/** A provider that is out of order for an evening sends empty lists. */
const EMPTY_COUNTS_AFTER_MS = 6 * 3_600_000;

interface SectionState {
  active: number;
  staged: number;
  /** When this section was first refused, or now. */
  refusedAt: number;
  /** The rows that others have in the same two tables. */
  activeOfOthers: number;
  stagedByOthers: number;
}

function readSectionState(
  transaction: SqlDatabase,
  { sourceId, sessionId }: ImportIdentity,
  kind: LibraryKind,
  now: number,
): Promise<SectionState | null> {
  const { active, staging } = LIBRARY_TABLES[kind];
  return transaction.first<SectionState>(
    `SELECT *, (SELECT count(*) FROM ${active}) - active AS activeOfOthers,
       (SELECT count(*) FROM ${staging}) - staged AS stagedByOthers
     FROM (SELECT
       (SELECT count(*) FROM ${active} WHERE source_id = ?) AS active,
       (SELECT count(*) FROM ${staging} WHERE import_session_id = ? AND source_id = ?) AS staged,
       coalesce((SELECT updated_at FROM provider_section_health
         WHERE source_id = ? AND kind = ? AND warning_count > 0 AND updated_at <= ?), ?) AS refusedAt)`,
    [sourceId, sessionId, sourceId, sourceId, kind, now, now],
  );
}

function isDestructive(
  { active, staged, refusedAt }: SectionState,
  now: number,
  { isCutOff, hasHandedOn }: ProviderLibraryCommitOptions,
): boolean {
  if (active === 0) return false;
  if (staged === 0 || (isCutOff && staged < active)) return now - refusedAt < EMPTY_COUNTS_AFTER_MS;
  const isShrunken = !hasHandedOn && active >= SMALLEST_GUARDED_SECTION && staged < active * LARGEST_SHRINK;
  return isShrunken && now - refusedAt < SHRUNKEN_COUNTS_AFTER_MS;
}

/** A list of films alone, which an earlier version took for channels. One that also had channels is out of order. */
async function areAllHandedOn(
  transaction: SqlDatabase,
  sourceId: string,
  { isCutOff, hasHandedOn }: ProviderLibraryCommitOptions,
): Promise<boolean> {
  if (!hasHandedOn || isCutOff) return false;
  const channel = await transaction.first(
    `SELECT 1 FROM ${LIBRARY_TABLES.live.active} NOT INDEXED
     WHERE source_id = ? AND url NOT GLOB '${HIDDEN_FILM}' LIMIT 1`,
    [sourceId],
  );
  return !channel;
}

function writeHealth(
  transaction: SqlDatabase,
  sourceId: string,
  kind: LibraryKind,
  previous: number,
  warnings: 0 | 1,
  updatedAt: number,
): Promise<void> {
  return transaction.run(
    `INSERT OR REPLACE INTO provider_section_health (source_id, kind, previous_count, warning_count, updated_at)
     VALUES (?, ?, ?, ?, ?)`,
    [sourceId, kind, previous, warnings, updatedAt],
  );
}

/** Discards what the session staged and records how it ended. */
export async function endImportSession(
  transaction: SqlDatabase,
  sessionId: string,
  state: 'cancelled' | 'failed',
  error: string | null,
): Promise<void> {
  await deleteSessionStagingRows(transaction, sessionId);
  await transaction.run(
    'UPDATE provider_import_sessions SET state = ?, finished_at = ?, error = ? WHERE id = ?',
    [state, Date.now(), error, sessionId],
  );
}

/** Providers repeat ids. The item that arrived last counts, whatever its place in the order. */
async function dropRepeatedItems(
  transaction: SqlDatabase,
  sessionId: string,
  kind: LibraryKind,
): Promise<void> {
  const { staging } = LIBRARY_TABLES[kind];
  const perId = `FROM ${staging} WHERE import_session_id = ? GROUP BY id`;
  if (!(await transaction.first(`SELECT 1 ${perId} HAVING count(*) > 1 LIMIT 1`, [sessionId]))) return;
  await transaction.run(
    `DELETE FROM ${staging} WHERE import_session_id = ? AND rowid NOT IN (SELECT max(rowid) ${perId})`,
    [sessionId, sessionId],
  );
}

/** The rows of a table that an import may take away. */
interface OwnRows {
  table: string;
  condition: string;
  values: string[];
  ofOthers: number;
}

/** Without a condition a table is emptied at once, not row by row. */
function deleteRows(
  transaction: SqlDatabase,
  { table, condition, values, ofOthers }: OwnRows,
): Promise<void> {
  if (ofOthers === 0) return transaction.run(`DELETE FROM ${table}`);
  return transaction.run(`DELETE FROM ${table} WHERE ${condition}`, values);
}

/** Building an index anew takes about a quarter, for each row in it, of keeping it up to date. */
const REBUILD_SHARE = 1 / 4;

/** Puts what `insert` writes in the place of the rows. */
async function replaceRows(
  transaction: SqlDatabase,
  rows: OwnRows,
  indexes: readonly string[],
  { replaced, staged }: { replaced: number; staged: number },
  insert: () => Promise<void>,
): Promise<void> {
  const rebuildsIndexes = replaced + staged > (rows.ofOthers + staged) * REBUILD_SHARE;
  if (rebuildsIndexes) await transaction.exec(indexes.map((index) => `DROP INDEX ${index};`).join(''));
  await deleteRows(transaction, rows);
  await insert();
  if (rebuildsIndexes) await transaction.exec(PROVIDER_LIBRARY_SCHEMA);
}

async function replaceItems(
  transaction: SqlDatabase,
  { sourceId, sessionId }: ImportIdentity,
  kind: LibraryKind,
  { active: replaced, staged, activeOfOthers, stagedByOthers }: SectionState,
): Promise<void> {
  const { active, staging, columns, categoryIndex, searchIndex } = LIBRARY_TABLES[kind];
  await replaceRows(
    transaction,
    { table: active, condition: 'source_id = ?', values: [sourceId], ofOthers: activeOfOthers },
    [categoryIndex, searchIndex],
    { replaced, staged },
    // Sorting the numbers of the rows takes half the time of sorting the rows; without the limit SQLite would leave
    // the order out.
    () =>
      transaction.run(
        `INSERT INTO ${active} (source_id, ${columns}) SELECT source_id, ${columns}
         FROM (SELECT rowid AS staged FROM ${staging} WHERE import_session_id = ? ORDER BY ${DISPLAY_ORDER} LIMIT -1)
         CROSS JOIN ${staging} WHERE rowid = staged`,
        [sessionId],
      ),
  );
  await deleteRows(transaction, {
    table: staging,
    condition: 'import_session_id = ?',
    values: [sessionId],
    ofOthers: stagedByOthers,
  });
}

const CATEGORY_COLUMNS = 'source_id, kind, category_id, name, is_adult, sort_name, sort_order, read_count';
const EPISODE_COLUMNS =
  'source_id, series_id, season_number, id, name, stream_url, episode_number, container_extension';
const M3U_IDENTITY_INDEXES = ['idx_provider_m3u_identity_item'];

/**
 * A category is adult when its provider says so, or when most of its items are: providers forget to mark some. Where only a
 * few are, 2 notes that there is something to protect. Readers, also those of earlier versions, hide it for 1 alone.
 */
async function markCategoriesOfAdultItems(
  transaction: SqlDatabase,
  { sessionId }: ImportIdentity,
  kind: LibraryKind,
) {
  const named = `SELECT category_id FROM ${LIBRARY_TABLES[kind].staging} WHERE import_session_id = ? AND is_adult`;
  await transaction.run(
    `UPDATE provider_import_categories SET is_adult = mark FROM (
       SELECT category_id AS id, iif(avg(is_adult) > 0.5, 1, 2) AS mark FROM ${LIBRARY_TABLES[kind].staging}
       WHERE import_session_id = ? AND category_id IN (${named} = 1) GROUP BY 1)
     WHERE import_session_id = ? AND kind = ? AND is_adult = 0 AND category_id = id`,
    [sessionId, sessionId, sessionId, kind],
  );
}

async function replaceCategories(
  transaction: SqlDatabase,
  { sourceId, sessionId }: ImportIdentity,
  kind: string,
) {
  await transaction.run('DELETE FROM provider_categories WHERE source_id = ? AND kind = ?', [sourceId, kind]);
  await transaction.run(
    `INSERT INTO provider_categories (${CATEGORY_COLUMNS}) SELECT ${CATEGORY_COLUMNS}
     FROM provider_import_categories WHERE import_session_id = ? AND kind = ?`,
    [sessionId, kind],
  );
}

async function replaceEpisodes(transaction: SqlDatabase, { sourceId, sessionId }: ImportIdentity) {
  await transaction.run('DELETE FROM provider_series_episodes WHERE source_id = ?', [sourceId]);
  // As with items, the one that arrived last counts.
  await transaction.run(
    `INSERT OR REPLACE INTO provider_series_episodes (${EPISODE_COLUMNS}) SELECT ${EPISODE_COLUMNS}
     FROM provider_staged_series_episodes WHERE import_session_id = ? ORDER BY rowid`,
    [sessionId],
  );
  await transaction.run('DELETE FROM provider_staged_series_episodes WHERE import_session_id = ?', [
    sessionId,
  ]);
}

/**
 * To be called while the items are still staged: they hold what they are known by. A provider that has moved leaves
 * hardly more than the news of it at its old address, and people need days to type the new one: so long the former
 * identities stay, as only they lead from what people made of its items to the new ones.
 */
async function replaceM3UIdentities(
  transaction: SqlDatabase,
  { sourceId, sessionId }: ImportIdentity,
  kind: LibraryKind,
  { identityAliases: changes = [], hasHandedOn }: ProviderLibraryCommitOptions,
  missingItemIds: readonly string[],
): Promise<void> {
  const table = 'provider_m3u_identity_index';
  const section = sectionOfKind(kind);
  const stagedIdentities = stagedM3UIdentities(kind);
  const counts = await transaction.first<{ replaced: number; ofOthers: number; staged: number }>(
    `SELECT *, (SELECT count(*) FROM ${table}) - replaced AS ofOthers
     FROM (SELECT (SELECT count(*) FROM ${table} WHERE source_id = ? AND section = ?) AS replaced,
       (SELECT count(*) FROM (${stagedIdentities})) AS staged)`,
    [sourceId, section, sessionId, sessionId],
  );
  const { replaced, ofOthers, staged } = counts ?? { replaced: 0, ofOthers: 0, staged: 0 };
  const own = { table, condition: 'source_id = ? AND section = ?', values: [sourceId, section], ofOthers };
  const isRemnant = !hasHandedOn && staged < replaced * LARGEST_SHRINK;
  if (!isRemnant) await rememberMissingItems(transaction, sourceId, kind, missingItemIds);
  // The marks have gone on to the new ids: with the whole list, they must find back.
  const formerIds = isRemnant ? listItemAliases(changes).map(({ oldItemId }) => oldItemId) : [];
  const renewed = {
    ...own,
    condition: `${own.condition} AND item_id IN (
      SELECT item_id FROM (${stagedIdentities}) UNION ALL SELECT value FROM json_each(?))`,
    values: [...own.values, sessionId, sessionId, JSON.stringify(formerIds)],
    ofOthers: ofOthers + replaced,
  };
  await replaceRows(
    transaction,
    isRemnant ? renewed : own,
    M3U_IDENTITY_INDEXES,
    { replaced: isRemnant ? 0 : replaced, staged },
    () =>
      transaction.run(
        `INSERT INTO ${table} (source_id, section, identity_kind, item_id, locator, metadata_signature, name, category_id)
         SELECT ?, ?, * FROM (${stagedIdentities})`,
        [sourceId, section, sessionId, sessionId],
      ),
  );
  await transaction.run(
    'DELETE FROM provider_staged_m3u_identities WHERE import_session_id = ? AND section = ?',
    [sessionId, section],
  );
}

function writeSource(
  transaction: SqlDatabase,
  sourceId: string,
  options: ProviderLibraryCommitOptions,
  isWhole: boolean,
  { channels, movies, series }: ProviderLibraryCounts,
): Promise<void> {
  const { section, sourceType = 'unknown', updatedAt = Date.now(), expiresAt, sourceGeneration } = options;
  const markers = LIBRARY_KINDS.map((kind) =>
    isWhole && (section === undefined || section === kind) ? 1 : null,
  );
  return transaction.run(
    `INSERT INTO provider_sources (source_id, source_type, updated_at, schema_version, channels_count, movies_count,
       series_count, live_complete, movie_complete, series_complete, expires_at, source_generation)
     VALUES (?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?)
     ON CONFLICT (source_id) DO UPDATE SET
       source_type = excluded.source_type, updated_at = excluded.updated_at, schema_version = excluded.schema_version,
       channels_count = excluded.channels_count, movies_count = excluded.movies_count,
       series_count = excluded.series_count, expires_at = excluded.expires_at,
       live_complete = coalesce(excluded.live_complete, live_complete),
       movie_complete = coalesce(excluded.movie_complete, movie_complete),
       series_complete = coalesce(excluded.series_complete, series_complete),
       source_generation = coalesce(excluded.source_generation, source_generation)`,
    [
      sourceId,
      sourceType,
      updatedAt,
      options.schemaVersion ?? PROVIDER_LIBRARY_SCHEMA_VERSION,
      channels,
      movies,
      series,
      ...markers,
      expiresAt,
      sourceGeneration || null,
    ],
  );
}

async function findRefusal(
  transaction: SqlDatabase,
  identity: ImportIdentity,
  options: ProviderLibraryCommitOptions,
  states: ReadonlyMap<LibraryKind, SectionState>,
  now: number,
): Promise<Error | null> {
  const { sourceId, sessionId } = identity;
  const source = await transaction.first<{ generation: string | null }>(
    'SELECT source_generation AS generation FROM provider_sources WHERE source_id = ?',
    [sourceId],
  );
  if (isOlderProviderLibraryGeneration(options.sourceGeneration, source?.generation)) {
    await endImportSession(transaction, sessionId, 'cancelled', 'obsolete source generation');
    return new ProviderLibraryStaleGenerationError();
  }
  for (const [kind, state] of states) {
    if (!isDestructive(state, now, options) || (await areAllHandedOn(transaction, sourceId, options)))
      continue;
    await writeHealth(transaction, sourceId, kind, state.active, 1, state.refusedAt);
    await endImportSession(transaction, sessionId, 'failed', 'destructive snapshot requires confirmation');
    return new ProviderLibraryDestructiveSnapshotError(kind);
  }
  return null;
}

/**
 * Shows the staged rows in place of the visible ones. A refusal is a result, not a failure: what it records must be
 * committed. All kinds are judged before the first is touched.
 */
export async function publishImport(
  transaction: SqlDatabase,
  identity: ImportIdentity,
  options: ProviderLibraryCommitOptions,
  missingItemIds: MissingItemIds = new Map(),
): Promise<ProviderLibraryCounts | Error> {
  const { sourceId, sessionId } = identity;
  const { section, sourceGeneration, keeps } = options;
  const now = Date.now();
  const states = new Map<LibraryKind, SectionState>();
  for (const kind of section ? [section] : LIBRARY_KINDS) {
    if (keeps) {
      await requireRoomForKeptItems(transaction, kind, identity.sourceId);
      await keepPublishedItems(transaction, identity, kind, keeps);
    }
    await dropRepeatedItems(transaction, sessionId, kind);
    const state = await readSectionState(transaction, identity, kind, now);
    if (state) states.set(kind, state);
  }
  const refusal = await findRefusal(transaction, identity, options, states, now);
  if (refusal) return refusal;

  for (const [kind, state] of states) {
    const missing = missingItemIds.get(kind) ?? [];
    const hasRoomForMissing = await requireRoomForSection(transaction, kind, identity, state, missing.length);
    await writeHealth(transaction, sourceId, kind, state.staged, 0, now);
    if (options.m3uIdentityMigration) {
      await replaceM3UIdentities(transaction, identity, kind, options, hasRoomForMissing ? missing : []);
    }
    await markCategoriesOfAdultItems(transaction, identity, kind);
    await replaceItems(transaction, identity, kind, state);
    await replaceCategories(transaction, identity, kind);
    if (kind === 'series') await replaceEpisodes(transaction, identity);
  }
  await transaction.run('DELETE FROM provider_import_categories WHERE import_session_id = ?', [sessionId]);

  const counts = await countProviderItems(transaction, sourceId);
  // What ends as it did the last time was not cut off: its last line is odd.
  const isCutOff = options.isCutOff && [...states.values()].some(({ active, staged }) => active !== staged);
  const missing = isCutOff ? 'the list breaks off' : keeps?.missing;
  await writeSource(transaction, sourceId, options, !missing, counts);
  await persistM3UIdentityAliases(transaction, options.identityAliases ?? [], sourceGeneration);
  for (const kind of missingItemIds.keys()) {
    await followMissingItems(transaction, sourceId, kind, options.identityAliases ?? []);
  }
  await transaction.run(
    `UPDATE provider_import_sessions SET state = 'published', finished_at = ?, error = ?, channels_count = ?,
       movies_count = ?, series_count = ?, section = ?, source_generation = ? WHERE id = ?`,
    [
      ...[Date.now(), missing, counts.channels, counts.movies, counts.series],
      ...[section, sourceGeneration, sessionId],
    ],
  );
  return counts;
}
