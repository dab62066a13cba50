import { chunkValues } from '../../core/database/chunkValues';
import { isDiskFull } from '../../core/database/isDiskFull';
import { logger } from '../../core/logging/logger';
import type { ProviderProfile } from '../../core/providerProfile';
import { createShouldContinue, type ShouldContinue } from '../../core/timing/createShouldContinue';
import type { EpgProgram, EpgRecord } from '../../library/epgTypes';
import { beginProviderEpgImport, type ProviderEpgImport } from '../../library/guide/beginProviderEpgImport';
import { EPG_DB_IMPORT_BATCH_SIZE } from '../../library/guide/epgLimits';
import { cancellationCheck } from '../../library/guide/XmltvImportCancelledError';
import type { LibraryChannel } from '../../library/libraryTypes';
import type { SqlDatabase } from '../../native/sqlEngine';
import type { LibraryLoadProgress } from '../../providers/libraryLoadTypes';
import { resolveLinkvaneConfig } from '../../providers/linkvane/resolveLinkvaneConfig';
import { errorStatus } from '../EpgHttpError';
import { buildXtreamApiBase } from './buildXtreamApiBase';
import { fetchBatchDay } from './fetchBatchDay';
import {
  getXtreamBatchFailureFallback,
  planXtreamEpgBatchRefresh,
  XTREAM_EPG_BATCH_DAY_COUNT,
  XTREAM_EPG_BATCH_SIZE,
} from './xtreamBatchPlan';
import {
  type BatchQuestion,
  batchQuestions,
  collectBatchStreams,
  getBatchDays,
  readBatchReply,
} from './xtreamBatchStreams';

const ADDRESS_TOO_LONG_STATUS = 414;
/** The part of the whole load's progress that the batch fills. */
const BASE_PROGRESS = 0.48;
const PROGRESS_SPAN = 0.34;

/** What is known of the servers for as long as the app runs. */
export interface XtreamBatchState {
  batchInflightRequests: Map<string, Promise<unknown>>;
  isXtreamBatchUnsupportedProfile(profileId: string): boolean;
  markXtreamBatchUnsupportedProfile(profileId: string): void;
}

export interface XtreamBatchOptions extends XtreamBatchState {
  profile: ProviderProfile;
  channels: readonly LibraryChannel[];
  forceUpdate?: boolean;
  signal?: AbortSignal;
  shouldContinue: ShouldContinue;
  onProgress?(progress: LibraryLoadProgress): void;
  /** A connection that nobody else writes with meanwhile. */
  db: SqlDatabase;
  /** Reads back what the screens need first. */
  queryInitialWindow(): Promise<EpgRecord>;
  /** Called right after the commit. */
  onPublished(): void;
  cacheIdentity: string;
}

export interface XtreamBatchResult {
  /** `null` when nothing was published. */
  data: EpgRecord | null;
  published?: boolean;
  /** The guide was published, but reading it back failed. */
  hydrationFailed?: boolean;
  /** The server asks to be left alone: the load should send it nothing more. */
  skipXmltvFallbackAfterBatchRateLimit: boolean;
}

const NOTHING: XtreamBatchResult = { data: null, skipXmltvFallbackAfterBatchRateLimit: false };

/**
 * Loads the guide of all channels through the player API, day by day, and adds it to what the profile has. Failures of
 * the server are part of the result.
 */
export async function loadXtreamBatchEpg(options: XtreamBatchOptions): Promise<XtreamBatchResult> {
  const { profile, channels, signal } = options;
  const shouldContinue = createShouldContinue(options);
  const throwIfStopped = cancellationCheck(shouldContinue, 'Xtream EPG request cancelled');

  throwIfStopped();
  if (options.isXtreamBatchUnsupportedProfile(profile.id)) return NOTHING;
  const { streamIds, keysByStreamId } = collectBatchStreams(channels);
  if (streamIds.length === 0) return NOTHING;
  const days = getBatchDays(channels);
  const apiBase =
    profile.type === 'linkvane'
      ? (await resolveLinkvaneConfig(profile.url ?? '', signal)).apiBase
      : buildXtreamApiBase(profile);
  if (!apiBase) return NOTHING;
  throwIfStopped();

  const plan = planXtreamEpgBatchRefresh(streamIds.length, XTREAM_EPG_BATCH_SIZE, days.count);
  const total = plan.estimatedRequestCount;
  let completed = 0;
  let stored = 0;
  let mostIds = XTREAM_EPG_BATCH_SIZE;

  function reportProgress(): void {
    const stepProgress = completed / total;
    options.onProgress?.({
      progress: BASE_PROGRESS + PROGRESS_SPAN * stepProgress,
      stepProgress,
      detailKey: 'libraryLoad.epgBatch',
      detailParams: { completed, total },
    });
  }

  /** Many servers refuse an address with so many ids: then it is asked for in halves, as is all that follows. */
  async function ask({ streamIds: ids, date }: BatchQuestion): Promise<unknown[]> {
    if (ids.length <= mostIds) {
      try {
        const address = `${apiBase}&action=get_epg_batch&stream_ids=${encodeURIComponent(ids.join(','))}&date=${date}`;
        return [await fetchBatchDay(address, { ...options, throwIfStopped })];
      } catch (error) {
        if (errorStatus(error) !== ADDRESS_TOO_LONG_STATUS || ids.length === 1) throw error;
        mostIds = Math.min(mostIds, Math.ceil(ids.length / 2));
      }
    }
    const replies: unknown[] = [];
    for (const half of chunkValues(ids, Math.ceil(ids.length / 2))) {
      replies.push(...(await ask({ streamIds: half, date })));
    }
    return replies;
  }

  async function runQueue(queue: readonly BatchQuestion[], staging: ProviderEpgImport): Promise<void> {
    let batch: EpgProgram[] = [];
    const insertBatch = async () => {
      throwIfStopped();
      stored += await staging.insertBatch(batch);
      throwIfStopped();
      batch = [];
    };
    // Few servers know this question: the first answer tells.
    const first = completed === 0 ? queue.slice(0, 1) : [];
    const others = chunkValues(queue.slice(first.length), XTREAM_EPG_BATCH_DAY_COUNT);
    for (const group of first.length > 0 ? [first, ...others] : others) {
      const replies = (await Promise.all(group.map(ask))).flat();
      throwIfStopped();
      for (const reply of replies) {
        for (const programme of readBatchReply(reply, keysByStreamId)) {
          batch.push(programme);
          if (batch.length === EPG_DB_IMPORT_BATCH_SIZE) await insertBatch();
        }
      }
      if (batch.length > 0) await insertBatch();
      completed += group.length;
      reportProgress();
    }
  }

  async function stageGuide(staging: ProviderEpgImport): Promise<void> {
    let queue: BatchQuestion[] = [];
    for (const question of batchQuestions(streamIds, days)) {
      queue.push(question);
      if (queue.length < plan.maxRequestCount) continue;
      await runQueue(queue, staging);
      queue = [];
    }
    await runQueue(queue, staging);
  }

  reportProgress();
  let staging: ProviderEpgImport | undefined;
  try {
    staging = await beginProviderEpgImport(options.db, profile.id, {
      clearExisting: false,
      updateFreshness: false,
      validators: { etag: options.cacheIdentity },
      shouldContinue,
    });
    await stageGuide(staging);
    if (stored === 0) {
      await staging.rollback();
      return NOTHING;
    }
    throwIfStopped();
    await staging.commit();
  } catch (error) {
    await staging?.rollback().catch((failure) => logger.warn('[EPG] Failed to clean batch staging', failure));
    throwIfStopped();
    if (isDiskFull(error)) throw error;
    return answerFailure(error, options);
  }

  options.onPublished();
  const published = { published: true, skipXmltvFallbackAfterBatchRateLimit: false };
  try {
    const data = await options.queryInitialWindow();
    throwIfStopped();
    return { ...published, data };
  } catch (error) {
    throwIfStopped();
    logger.warn('[EPG] Published Xtream guide; initial window hydration failed', error);
    return { ...published, data: Object.create(null), hydrationFailed: true };
  }
}

function answerFailure(error: unknown, options: XtreamBatchOptions): XtreamBatchResult {
  switch (getXtreamBatchFailureFallback(errorStatus(error))) {
    case 'mark-unsupported':
      options.markXtreamBatchUnsupportedProfile(options.profile.id);
      return NOTHING;
    case 'skip-xmltv':
      logger.warn('[EPG] Xtream batch EPG rate limited', error);
      return { ...NOTHING, skipXmltvFallbackAfterBatchRateLimit: true };
    case 'xmltv':
      logger.warn('[EPG] Xtream batch EPG failed', error);
      return NOTHING;
  }
}
