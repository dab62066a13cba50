import { chunkValues } from '../../core/database/chunkValues';
import { inWriteTransaction } from '../../core/database/inWriteTransaction';
import { shrinkDatabase } from '../../core/database/shrinkDatabase';
import { logger } from '../../core/logging/logger';
import { clock } from '../../native/clock';
import type { SqlDatabase } from '../../native/sqlEngine';
import type { LibraryEpisode, LibraryKind } from '../libraryTypes';
import type { M3UIdentityEntry } from '../playlistChanges/m3uIdentityAliases';
import type { PlaylistChange } from '../playlistChanges/PlaylistChange';
import type { ProviderLibraryCounts } from './catalogueReads';
import {
  buildProviderCategoryInsertParams,
  type CategoryToStage,
  deriveCategoriesForKind,
} from './categoryRows';
import { redactImportError } from './importErrors';
import { buildStagedItemRows, type ItemToStage } from './itemRows';
import { LIBRARY_KINDS } from './libraryTables';
import {
  closeImportSession,
  IMPORT_SESSION_CLOSED,
  ProviderLibraryImportSessionState,
  registerImportSession,
} from './openImportSessions';
import { initializeProviderLibraryDatabase } from './providerLibraryDatabase';
import {
  endImportSession,
  type MissingItemIds,
  type ProviderLibraryCommitOptions,
  publishImport,
} from './publishImport';
import { hasRoomForAnySection } from './requireRoomForSection';
import { resolvePersistedM3UIdentityAliases } from './resolvePersistedM3UIdentityAliases';
import { StagingQueue, type StagingStatement } from './StagingQueue';
import { isOlderProviderLibraryGeneration } from './sourceGeneration';
import {
  buildEpisodeInsertSql,
  buildM3UIdentityInsertSql,
  buildProviderCategoryInsertSql,
  buildProviderLibraryInsertSql,
} from './stagingStatements';
import { orderOr } from './storedValues';

const PROVIDER_LIBRARY_IMPORT_BATCH_SIZE = 500;
/** Whoever waits for the library has it by then, and the question for its next section is on its way. */
const WRITE_BACK_AFTER_MS = 1000;

export interface EpisodeToStage {
  seriesId: string;
  seasonNumber: number;
  episode: LibraryEpisode;
}

/** One import into the library: filled in batches, then committed or rolled back, once. */
export interface ProviderLibraryImportSession {
  readonly id: string;
  readonly sourceId: string;
  insertCategoriesBatch(kind: LibraryKind, categories: readonly CategoryToStage[]): Promise<void>;
  /** These three also stage the categories that the items name. They give the number of items. */
  insertChannelsBatch(items: readonly ItemToStage<'live'>[]): Promise<number>;
  insertMoviesBatch(items: readonly ItemToStage<'movie'>[]): Promise<number>;
  insertSeriesBatch(items: readonly ItemToStage<'series'>[]): Promise<number>;
  insertSeriesEpisodesBatch(entries: readonly EpisodeToStage[]): Promise<number>;
  insertM3UIdentityBatch(entries: readonly M3UIdentityEntry[]): Promise<void>;
  /** From the published ids of playlist items to the staged ids of the same items, and the same for their categories. */
  getM3UIdentityAliases(): Promise<PlaylistChange[]>;
  /** Shows what was staged in place of the provider's present items. Gives the provider's counts after it. */
  commit(options?: ProviderLibraryCommitOptions): Promise<ProviderLibraryCounts>;
  rollback(options?: { status?: 'cancelled' | 'failed'; error?: unknown }): Promise<void>;
}

/** Starts an import. Its section, or each without one, counts as incomplete until it is published. */
export async function beginProviderLibraryImport(
  sourceId: string,
  options: ProviderLibraryCommitOptions = {},
): Promise<ProviderLibraryImportSession> {
  const db = await initializeProviderLibraryDatabase();
  const state = new ProviderLibraryImportSessionState(sourceId);
  await inWriteTransaction(db, (transaction) => recordImportSession(transaction, state, options));
  registerImportSession(state);
  return new ImportSession(db, state, options);
}

async function recordImportSession(
  db: SqlDatabase,
  { sourceId, sessionId }: ProviderLibraryImportSessionState,
  { section, sourceGeneration, signal }: ProviderLibraryCommitOptions,
): Promise<void> {
  // Another publication may have taken long, and a stopped import must not mark its section as incomplete.
  signal?.throwIfAborted();
  const source = await db.first<{ generation: string | null }>(
    'SELECT source_generation AS generation FROM provider_sources WHERE source_id = ?',
    [sourceId],
  );
  if (source && !isOlderProviderLibraryGeneration(sourceGeneration, source.generation)) {
    const markers = (section ? [section] : LIBRARY_KINDS).map((kind) => `${kind}_complete = NULL`);
    await db.run(`UPDATE provider_sources SET ${markers.join(', ')} WHERE source_id = ?`, [sourceId]);
  }
  await db.run(
    `INSERT INTO provider_import_sessions (id, source_id, state, started_at, section, source_generation)
     VALUES (?, ?, 'open', ?, ?, ?)`,
    [sessionId, sourceId, Date.now(), section, sourceGeneration],
  );
}

/** The library may have been cleared while the import waited for its turn. */
async function requireOpenSession(transaction: SqlDatabase, sessionId: string): Promise<void> {
  const session = await transaction.first(
    "SELECT 1 FROM provider_import_sessions WHERE id = ? AND state = 'open'",
    [sessionId],
  );
  if (!session) throw new Error(IMPORT_SESSION_CLOSED);
}

/** The log grows with an import. Where it takes the room that the next section needs, nothing else comes first. */
async function writeLogBack(db: SqlDatabase): Promise<void> {
  const write = () => db.exclusive((alone) => alone.exec('PRAGMA wal_checkpoint(TRUNCATE);'));
  if (await hasRoomForAnySection(db)) clock.setTimer(() => write().catch(() => {}), WRITE_BACK_AFTER_MS);
  else await write();
}

class ImportSession implements ProviderLibraryImportSession {
  readonly id: string;
  readonly sourceId: string;
  readonly #db: SqlDatabase;
  readonly #state: ProviderLibraryImportSessionState;
  readonly #options: ProviderLibraryCommitOptions;
  readonly #queue = new StagingQueue((transaction) => requireOpenSession(transaction, this.id));
  readonly #missingItemIds: MissingItemIds = new Map();
  /** The first places behind the categories that the loader has listed. */
  readonly #placesLeft: Record<LibraryKind, number> = { live: 0, movie: 0, series: 0 };
  /** What every staged row begins with. */
  readonly #owner: readonly string[];

  constructor(
    db: SqlDatabase,
    state: ProviderLibraryImportSessionState,
    options: ProviderLibraryCommitOptions,
  ) {
    this.id = state.sessionId;
    this.sourceId = state.sourceId;
    this.#db = db;
    this.#state = state;
    this.#options = options;
    this.#owner = [state.sessionId, state.sourceId];
  }

  insertChannelsBatch = (items: readonly ItemToStage<'live'>[]) => this.#insertRows('live', items);
  insertMoviesBatch = (items: readonly ItemToStage<'movie'>[]) => this.#insertRows('movie', items);
  insertSeriesBatch = (items: readonly ItemToStage<'series'>[]) => this.#insertRows('series', items);

  async insertCategoriesBatch(kind: LibraryKind, categories: readonly CategoryToStage[]): Promise<void> {
    const listed = categories.map((category, index) => ({
      ...category,
      sortOrder: orderOr(category.sortOrder, index),
    }));
    for (const { sortOrder } of listed) {
      this.#placesLeft[kind] = Math.max(this.#placesLeft[kind], sortOrder + 1);
    }
    await this.#stage(listed, (chunk) => [this.#categoryStatement(kind, chunk, 0)]);
  }

  insertSeriesEpisodesBatch(entries: readonly EpisodeToStage[]): Promise<number> {
    return this.#stage(entries, (chunk) => [
      {
        sql: buildEpisodeInsertSql(chunk.length),
        values: chunk.flatMap(({ seriesId, seasonNumber, episode }) => [
          ...this.#owner,
          seriesId,
          Math.max(0, Math.trunc(seasonNumber)),
          String(episode.id),
          String(episode.name || 'Episode'),
          String(episode.streamUrl || ''),
          Number.isFinite(episode.episodeNumber) ? Math.trunc(episode.episodeNumber) : 0,
          episode.containerExtension,
        ]),
        rows: chunk.length,
      },
    ]);
  }

  async insertM3UIdentityBatch(entries: readonly M3UIdentityEntry[]): Promise<void> {
    await this.#stage(entries, (chunk) => [
      {
        sql: buildM3UIdentityInsertSql(chunk.length),
        values: [
          ...this.#owner,
          ...chunk.flatMap(({ section, identityKind, itemId, locator, metadataSignature, name }) => [
            section,
            identityKind,
            itemId,
            locator,
            metadataSignature,
            name ?? '',
          ]),
        ],
        rows: chunk.length,
      },
    ]);
  }

  async getM3UIdentityAliases(): Promise<PlaylistChange[]> {
    this.#state.assertOpen();
    const kinds = this.#options.section ? [this.#options.section] : LIBRARY_KINDS;
    // Matching a long playlist takes seconds: on the reading connection it would hold up every page.
    return this.#queue.writeWith(this.#db, async (transaction) => {
      const found: PlaylistChange[][] = [];
      for (const kind of kinds) {
        const list = { providerId: this.sourceId, sessionId: this.id, kind };
        const { changes, missingItemIds } = await resolvePersistedM3UIdentityAliases(transaction, list);
        found.push(changes);
        this.#missingItemIds.set(kind, missingItemIds);
      }
      return found.flat();
    });
  }

  async commit(options: ProviderLibraryCommitOptions = {}): Promise<ProviderLibraryCounts> {
    this.#state.assertOpen();
    const merged = { ...this.#options, ...options };
    let hasBegun = false;
    try {
      const outcome = await this.#queue.writeWith(this.#db, async (transaction) => {
        merged.signal?.throwIfAborted();
        hasBegun = true;
        return publishImport(transaction, this.#state, merged, this.#missingItemIds);
      });
      closeImportSession(this.id);
      // Failing, it is made up for by the next one.
      await writeLogBack(this.#db).catch(() => {});
      if (outcome instanceof Error) throw outcome;
      return outcome;
    } catch (error) {
      if (hasBegun) {
        logger.error('[ProviderLibrary] Atomic publish failed', {
          sourceId: this.sourceId,
          sessionId: this.id,
          error: redactImportError(error),
        });
      }
      throw error;
    }
  }

  async rollback({
    status = 'cancelled',
    error,
  }: {
    status?: 'cancelled' | 'failed';
    error?: unknown;
  } = {}): Promise<void> {
    this.#state.assertOpen();
    const reason = error === undefined ? null : redactImportError(error);
    await inWriteTransaction(this.#db, (transaction) =>
      endImportSession(transaction, this.id, status, reason),
    );
    closeImportSession(this.id);
    // The disk may be full, and other programs need the room as well.
    if (status === 'failed') await shrinkDatabase(this.#db).catch(() => {});
  }

  async #insertRows<K extends LibraryKind>(kind: K, items: readonly ItemToStage<K>[]): Promise<number> {
    let order = this.#state.nextOrder(kind);
    this.#state.addInserted(kind, items.length);
    return this.#stage(items, (chunk) => {
      const categories = deriveCategoriesForKind(this.sourceId, kind, chunk);
      const statements = [
        {
          sql: buildProviderLibraryInsertSql(kind, chunk.length),
          values: [...this.#owner, ...buildStagedItemRows(kind, chunk, order)],
          rows: chunk.length,
        },
        // The place of an item is none among the categories: it must not move one that is listed.
        this.#categoryStatement(kind, categories, this.#placesLeft[kind]),
      ];
      order += chunk.length;
      return statements;
    });
  }

  #categoryStatement(kind: LibraryKind, categories: readonly CategoryToStage[], firstPlace: number) {
    return {
      sql: buildProviderCategoryInsertSql(categories.length),
      values: buildProviderCategoryInsertParams(this.#owner, kind, categories, firstPlace),
      rows: categories.length,
    };
  }

  async #stage<T>(
    rows: readonly T[],
    statementsFor: (chunk: readonly T[]) => StagingStatement[],
  ): Promise<number> {
    this.#state.assertOpen();
    for (const chunk of chunkValues(rows, PROVIDER_LIBRARY_IMPORT_BATCH_SIZE)) {
      await this.#queue.add(this.#db, statementsFor(chunk));
      // Loaders bring up to 5,000 rows at once, which would hold up keys and drawing.
      await clock.yieldToUi();
      this.#state.assertOpen();
    }
    return rows.length;
  }
}
