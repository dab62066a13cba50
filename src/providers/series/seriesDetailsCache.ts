import { isDiskFull } from '../../core/database/isDiskFull';
import { createAsyncMutationQueue } from '../../core/timing/createAsyncMutationQueue';
import { IdentityMoves } from '../../library/playlistChanges/IdentityMoves';
import type { PlaylistChange } from '../../library/playlistChanges/PlaylistChange';
import { isSeriesDetails, type SeriesDetails } from './seriesDetails';
import {
  clearProviderSeriesMetadata,
  deleteProviderSeriesMetadataBefore,
  getProviderSeriesMetadata,
  getProviderSeriesMetadataDatabase,
  listProviderSeriesMetadata,
  migrateProviderSeriesMetadata,
  upsertProviderSeriesMetadata,
} from './seriesMetadataDatabase';

export const PROVIDER_SERIES_DETAILS_EMPTY_TTL_MS = 1_800_000;
export const PROVIDER_SERIES_DETAILS_COMPLETED_TTL_MS = 1_209_600_000;
export const PROVIDER_SERIES_DETAILS_TTL_MS = 86_400_000;
/** Whoever looks at a series has its details fetched anew once they have expired: nobody has for two months by then. */
const FORGOTTEN_MS = 60 * 86_400_000 + PROVIDER_SERIES_DETAILS_COMPLETED_TTL_MS;

const COMPLETED_STATUS = /^(ended|completed|cancell?ed)$/i;

interface RunningRequest {
  sourceId: string;
  generation: number;
  isAwaited: boolean;
  outcome: Promise<SeriesDetails | null>;
}

const runDatabaseMutation = createAsyncMutationQueue();
/** Clearing a profile's cache raises its number; what began under an older one is dropped. */
const generations = new Map<string, number>();
const running = new Map<string, RunningRequest>();

const generationOf = (sourceId: string) => generations.get(sourceId) ?? 0;

function expiryMs({ completeness, seriesMetadata }: SeriesDetails): number {
  if (completeness === 'empty') return PROVIDER_SERIES_DETAILS_EMPTY_TTL_MS;
  return COMPLETED_STATUS.test(seriesMetadata.status ?? '')
    ? PROVIDER_SERIES_DETAILS_COMPLETED_TTL_MS
    : PROVIDER_SERIES_DETAILS_TTL_MS;
}

export interface SeriesDetailsRequest {
  sourceId: string;
  sourceItemId: string;
  /** Gives what the provider answers now, or nothing usable. */
  fetchRemote(): Promise<unknown>;
  now?: number;
  ttlMs?: number;
  /** Waits for the provider instead of answering from the cache. */
  forceRefresh?: boolean;
  /** False for somebody who only passes the series: whoever opens it does not wait for that answer. */
  isAwaited?: boolean;
  /** Called once with the fresh record that follows a stale answer. */
  onRevalidated?(details: SeriesDetails): void;
}

/** Answers at once with what is stored, even when it is old, and asks the provider once for all callers. */
export async function loadProviderSeriesDetails(
  request: SeriesDetailsRequest,
): Promise<SeriesDetails | null> {
  const { sourceId, sourceItemId, now = Date.now(), forceRefresh = false, isAwaited = true } = request;
  const generation = generationOf(sourceId);
  // A later clearing must find the profile, also when nothing of it was cleared before.
  generations.set(sourceId, generation);
  const shouldContinue = () => generationOf(sourceId) === generation;

  const database = await getProviderSeriesMetadataDatabase();
  const row = await getProviderSeriesMetadata(database, sourceId, sourceItemId);
  if (!shouldContinue()) return null;
  const stored = row && isSeriesDetails(row.payload) ? row.payload : null;

  if (row && stored && !forceRefresh && 'trailerUrl' in stored.seriesMetadata) {
    const age = now - row.fetchedAt;
    if (age >= 0 && age < (request.ttlMs ?? expiryMs(stored))) return { ...stored, stale: false };
  }

  const staleAnswer = stored && { ...stored, stale: true };
  const key = `${sourceId}\0${sourceItemId}`;
  let entry = running.get(key);
  if (entry?.generation !== generation || (isAwaited && !entry.isAwaited)) {
    const started: RunningRequest = {
      sourceId,
      generation,
      isAwaited,
      outcome: refresh().finally(() => {
        if (running.get(key) === started) running.delete(key);
      }),
    };
    entry = started;
    running.set(key, started);
  }
  if (!staleAnswer || forceRefresh) return entry.outcome;
  entry.outcome.then(
    (details) => {
      if (details && !details.stale && shouldContinue()) request.onRevalidated?.(details);
    },
    () => {},
  );
  return staleAnswer;

  async function refresh(): Promise<SeriesDetails | null> {
    try {
      const fetched = await request.fetchRemote();
      if (!shouldContinue()) return null;
      if (!isSeriesDetails(fetched)) return staleAnswer;
      const fresh = { ...fetched, stale: false };
      const isWritten = await runDatabaseMutation(async () => {
        if (!shouldContinue()) return false;
        try {
          await deleteProviderSeriesMetadataBefore(database, now - FORGOTTEN_MS);
          await upsertProviderSeriesMetadata(database, sourceId, sourceItemId, fresh, now);
        } catch (error) {
          // A full disk costs the answer its place there, not people their episodes.
          if (!isDiskFull(error)) throw error;
        }
        return true;
      });
      return isWritten && shouldContinue() ? fresh : null;
    } catch (error) {
      if (!shouldContinue()) return null;
      if (staleAnswer) return staleAnswer;
      throw error;
    }
  }
}

/** Without a profile id all profiles are cleared. */
export async function clearProviderSeriesMetadataCache(sourceId?: string): Promise<void> {
  for (const id of sourceId ? [sourceId] : [...generations.keys()]) generations.set(id, generationOf(id) + 1);
  for (const [key, entry] of running) {
    if (!sourceId || entry.sourceId === sourceId) running.delete(key);
  }
  const database = await getProviderSeriesMetadataDatabase();
  await runDatabaseMutation(() => clearProviderSeriesMetadata(database, sourceId));
}

/** Moves the details of playlist series whose ids have changed. */
export async function migrateProviderSeriesMetadataCache(
  profileId: string,
  changes: readonly PlaylistChange[],
  moves = new IdentityMoves(changes),
): Promise<void> {
  const scope = { providerId: profileId, section: 'series' } as const;
  if (!changes.some(({ providerId, section }) => providerId === profileId && section === 'series')) return;
  await runDatabaseMutation(async () => {
    const database = await getProviderSeriesMetadataDatabase();
    // A provider that has moved gives each series another id, and people have opened a few of them.
    const stored = await listProviderSeriesMetadata(database, profileId);
    const pairs = stored.map((itemId) => [itemId, moves.itemId(scope, itemId)] as const);
    await migrateProviderSeriesMetadata(database, profileId, pairs);
  });
}
