import { isDiskFull } from '../../core/database/isDiskFull';
import { logger } from '../../core/logging/logger';
import {
  getAdditionalEpgUrls,
  normalizeAdditionalEpgUrls,
  normalizeEpgSourceUrl,
} from '../../core/providerAddresses/epgSourceUrls';
import type { ProviderProfile } from '../../core/providerProfile';
import { createShouldContinue, type ShouldContinue } from '../../core/timing/createShouldContinue';
import { filterEpgByChannels } from '../../library/epgLookup/epgFilters';
import { getRelevantEpgKeysForChannels } from '../../library/epgLookup/epgLookupKeys';
import type { EpgRecord } from '../../library/epgTypes';
import {
  deleteEndedPrograms,
  deleteProviderEpg,
  dropProviderEpgSources,
} from '../../library/guide/deleteEpg';
import {
  closeEpgWriteDatabase,
  getEpgDatabase,
  getEpgWriteDatabase,
  shrinkEpgDatabase,
  withEpgWriter,
} from '../../library/guide/epgDatabase';
import { getEpgSourceCache, getProviderEpgUpdatedAt } from '../../library/guide/epgFreshness';
import {
  areProviderEpgSourcesPublished,
  haveEpgSourcesLostCopies,
  publishProviderEpgSources,
} from '../../library/guide/epgSourcePublication';
import { hasProviderEpgAfter } from '../../library/guide/hasProviderEpgAfter';
import { queryProviderEpgWindow } from '../../library/guide/queryProviderEpgWindow';
import {
  cancellationCheck,
  isXmltvImportCancelledError,
} from '../../library/guide/XmltvImportCancelledError';
import { clock } from '../../native/clock';
import type { SqlDatabase } from '../../native/sqlEngine';
import type { LibraryLoadProgress } from '../../providers/libraryLoadTypes';
import { errorRetryAfterMs, errorStatus, RATE_LIMITED_STATUS } from '../EpgHttpError';
import { loadXtreamBatchEpg } from '../xtream/loadXtreamBatchEpg';
import { buildXtreamBatchIdentity } from '../xtream/xtreamBatchIdentity';
import type { EpgLoadOptions, EpgLoadResult, LoadedEpg } from './epgLoadTypes';
import { type DocumentsOutcome, describeFailures, GuideDocuments } from './GuideDocuments';
import { getInitialEpgWindowBounds, INITIAL_CHANNELS, sliceEpgToWindow } from './initialEpgWindow';
import { PortalGuide } from './PortalGuide';
import { resolveEpgUrlsForProfile } from './resolveEpgUrlsForProfile';
import { type EpgChannelScope, resolveNativeEpgSourceChannels } from './resolveNativeEpgSourceChannels';
import { shouldUseEpgCachePayload } from './shouldUseEpgCachePayload';

const FAILED = { successfulCheck: false, contentChanged: false, published: false } as const;
const PUBLISHED = {
  successfulCheck: true,
  contentChanged: true,
  published: true,
  sourceFailures: 0,
} as const;

export interface EpgLoadWork extends EpgLoadOptions {
  signal: AbortSignal;
  shouldContinue: ShouldContinue;
  /** Told as soon as the profile has a new guide, whatever happens to the load after that. */
  onPublication(publication: LoadedEpg): void;
}

/** The profile's guide as the database has it. */
interface StoredEpg {
  /** 0 for a guide that never came from a document. */
  updatedAt: number;
  /** The initial window. */
  epg: EpgRecord;
  /** A guide whose programmes are all over must not keep another one away. */
  isOver: boolean;
}

/** Only where the server's own document is the one source may its batch guide take that one's place. */
function isBatchEligible(profile: ProviderProfile, globalUrls: readonly string[]): boolean {
  const additional = normalizeAdditionalEpgUrls([...getAdditionalEpgUrls(profile), ...globalUrls]);
  const hasOwnUrl = normalizeEpgSourceUrl(profile.epgUrl) !== undefined;
  return additional.length === 0 && !hasOwnUrl && (profile.type === 'xtream' || profile.type === 'linkvane');
}

/**
 * One load of one profile's guide: decides between what is stored, the guide documents, the portal and the batch
 * guide. Failures become results. A load that nobody wants any more leaves by a cancellation error and ends as stale.
 */
class EpgLoad {
  readonly #options: EpgLoadWork;
  readonly #window = getInitialEpgWindowBounds(clock.now());
  #scope: EpgChannelScope = { channels: [], bootstrapped: false };
  #stored: StoredEpg | null = null;
  #hasSources = false;
  readonly #portal: PortalGuide;
  readonly #shouldContinue: ShouldContinue;
  readonly #throwIfStopped: () => void;
  readonly #report = (progress: LibraryLoadProgress) => {
    if (this.#shouldContinue()) this.#options.onProgress?.(progress);
  };

  constructor(options: EpgLoadWork) {
    this.#options = options;
    this.#shouldContinue = createShouldContinue(options);
    this.#throwIfStopped = cancellationCheck(this.#shouldContinue, 'EPG load cancelled');
    this.#portal = new PortalGuide({ ...options, shouldContinue: this.#shouldContinue }, this.#window);
  }

  async run(): Promise<EpgLoadResult> {
    try {
      return await this.#load();
    } catch (error) {
      return this.#answerFailure(error);
    }
  }

  async #load(): Promise<EpgLoadResult> {
    const { profile, additionalEpgUrls = [], signal, forceUpdate, preferCache } = this.#options;
    await this.#readScope(INITIAL_CHANNELS);
    const stored = await this.#readStored();
    if (stored?.updatedAt) this.#stored = stored;

    const urls = await resolveEpgUrlsForProfile(profile, additionalEpgUrls, signal);
    this.#throwIfStopped();
    this.#hasSources = urls.length > 0;
    const cacheIdentity = await buildXtreamBatchIdentity(profile, urls);
    if (stored?.updatedAt === 0 && (await this.#isGuideOfBatch(cacheIdentity))) this.#stored = stored;

    const documents = await GuideDocuments.of(profile.id, urls, this.#options);
    const isFresh =
      this.#stored?.isOver === false &&
      shouldUseEpgCachePayload({ timestamp: this.#stored.updatedAt, forceUpdate, preferCache }) &&
      (this.#hasSources || profile.type === 'stalker') &&
      (await documents.areInGuideOf(profile.id));
    if (this.#stored && isFresh && !(await documents.isOneDue())) {
      this.#throwIfStopped();
      return this.#loaded('db-cache-hit', this.#stored.epg);
    }

    this.#report({ progress: 0.48, stepProgress: 0, detailKey: 'libraryLoad.epg' });
    const hasPortalGuide = profile.type === 'stalker' && !normalizeEpgSourceUrl(profile.epgUrl);
    if (hasPortalGuide && !isFresh) {
      await this.#loadPortalGuide();
      if (!this.#hasSources)
        return this.#portalResult() ?? (await this.#dropDocuments()) ?? (await this.#keepLookedAt());
    }
    if (!this.#hasSources)
      return (await this.#dropDocuments()) ?? { status: 'unchanged', reason: 'no-source' };

    const db = await getEpgWriteDatabase();
    try {
      const outcome = await this.#importDocuments(db, documents);
      if (outcome.succeeded === 0) return await this.#replaceDocuments(db, cacheIdentity, outcome);
      // The new guide takes the place of what the portal told.
      if (hasPortalGuide && isFresh && outcome.imported > 0) await this.#loadPortalGuide();
      // An address may be dead for good, and a guide that is over has nothing to lose.
      if (this.#stored?.isOver === false && (await haveEpgSourcesLostCopies(db, outcome.failedIds)))
        return await this.#answerPartialFailure(outcome);
      return await this.#publishDocuments(db, documents.ids, outcome);
    } finally {
      await closeEpgWriteDatabase(db);
    }
  }

  /** Tens of thousands of channels take a while to read; stored guides and documents need only the first ones. */
  async #readScope(most?: number): Promise<void> {
    const { profile, channels } = this.#options;
    this.#scope = await resolveNativeEpgSourceChannels(profile, channels, this.#shouldContinue, most);
    this.#throwIfStopped();
  }

  async #readStored(): Promise<StoredEpg | null> {
    this.#report({ progress: 0.36, detailKey: 'libraryLoad.epgCache' });
    try {
      const { id } = this.#options.profile;
      const db = await getEpgDatabase();
      return {
        updatedAt: (await getProviderEpgUpdatedAt(db, id)) ?? 0,
        epg: await this.#queryInitialWindow(),
        isOver: !(await hasProviderEpgAfter(db, id, clock.now())),
      };
    } catch (error) {
      logger.warn('[EPG] Failed to read EPG database cache', error);
      return null;
    }
  }

  readonly #queryInitialWindow = async (): Promise<EpgRecord> => {
    const keys = getRelevantEpgKeysForChannels(this.#scope.channels.slice(0, INITIAL_CHANNELS));
    const { startMs, endMs } = this.#window;
    return queryProviderEpgWindow(await getEpgDatabase(), this.#options.profile.id, keys, startMs, endMs);
  };

  async #isGuideOfBatch(cacheIdentity: string): Promise<boolean> {
    const validators = await getEpgSourceCache(await getEpgDatabase(), this.#options.profile.id);
    return validators?.usable === true && validators.etag === cacheIdentity;
  }

  async #loadPortalGuide(): Promise<void> {
    await this.#readScope();
    try {
      await this.#portal.ask(this.#scope.channels, this.#stored?.isOver !== false);
    } catch (error) {
      if (!this.#hasSources || !this.#shouldContinue()) throw error;
      logger.warn('[EPG] Native Stalker EPG failed; trying additional XMLTV sources', error);
    }
    this.#throwIfStopped();
  }

  /** People have removed the documents of the guide. What a portal told lies among theirs, and is asked for anew. */
  async #dropDocuments(): Promise<EpgLoadResult | null> {
    const { id } = this.#options.profile;
    if (await areProviderEpgSourcesPublished(await getEpgDatabase(), id, [])) return null;
    this.#throwIfStopped();
    await withEpgWriter((db) => deleteProviderEpg(db, id));
    return this.#loaded('xmltv-sqlite-stream', Object.create(null), PUBLISHED);
  }

  /** The portal tells of one channel at a time, when somebody looks at it. */
  async #keepLookedAt(): Promise<EpgLoadResult> {
    await withEpgWriter((db) => deleteEndedPrograms(db, this.#options.profile.id, this.#window.startMs));
    return { status: 'unchanged', reason: 'not-modified', ...FAILED, successfulCheck: true };
  }

  #importDocuments(db: SqlDatabase, documents: GuideDocuments): Promise<DocumentsOutcome> {
    const load = {
      db,
      scope: this.#scope,
      signal: this.#options.signal,
      shouldContinue: this.#shouldContinue,
      report: this.#report,
    };
    return documents.import(load, this.#stored?.isOver === false);
  }

  /** No document came: finds what else there is to show. */
  async #replaceDocuments(
    db: SqlDatabase,
    cacheIdentity: string,
    outcome: DocumentsOutcome,
  ): Promise<EpgLoadResult> {
    const { lastFailure } = outcome;
    const facts = describeFailures(outcome);
    const storedResult = (stored: StoredEpg) =>
      this.#loaded('db-cache-fallback', stored.epg, { ...FAILED, ...facts });
    const portalResult = this.#portalResult();
    if (portalResult && this.#portal.hasProgrammes) return { ...portalResult, ...facts };
    if (this.#stored?.isOver === false) return storedResult(this.#stored);
    const replacement =
      errorStatus(lastFailure) === RATE_LIMITED_STATUS ? null : await this.#loadBatchGuide(db, cacheIdentity);
    const result = replacement ?? portalResult;
    if (result) return result;
    if (this.#stored) return storedResult(this.#stored);
    if (lastFailure) throw lastFailure;
    return { status: 'unchanged', reason: 'failed', ...FAILED };
  }

  async #loadBatchGuide(db: SqlDatabase, cacheIdentity: string): Promise<EpgLoadResult | null> {
    const { profile, additionalEpgUrls = [], onPublication } = this.#options;
    this.#throwIfStopped();
    if (!isBatchEligible(profile, additionalEpgUrls)) return null;
    await this.#readScope();
    const facts = { successfulCheck: false, contentChanged: true };
    const { channels } = this.#scope;
    const { data, published, hydrationFailed, skipXmltvFallbackAfterBatchRateLimit } =
      await loadXtreamBatchEpg({
        batchInflightRequests: new Map(),
        isXtreamBatchUnsupportedProfile: () => false,
        markXtreamBatchUnsupportedProfile: () => {},
        ...this.#options,
        channels,
        onProgress: this.#report,
        db,
        cacheIdentity,
        queryInitialWindow: this.#queryInitialWindow,
        onPublished: () =>
          onPublication(this.#loaded('xtream-batch', Object.create(null), { ...facts, published: true })),
      });
    this.#throwIfStopped();
    if (published) await deleteEndedPrograms(db, profile.id, this.#window.startMs);
    if (data) {
      const { epg } = filterEpgByChannels(data, channels);
      return this.#loaded('xtream-batch', epg, { ...facts, published, hydrationFailed });
    }
    if (!skipXmltvFallbackAfterBatchRateLimit) return null;
    const stored = this.#storedFallback('Xtream batch rate limit');
    if (stored) return stored;
    logger.warn('[EPG] EPG refresh rate limited; leaving current EPG state unchanged');
    return { status: 'unchanged' };
  }

  /** Nothing is published: the guide would lose the channels of the missing sources. */
  async #answerPartialFailure(outcome: DocumentsOutcome): Promise<EpgLoadResult> {
    const facts = describeFailures(outcome);
    const portalResult = this.#portal.hasProgrammes && this.#portalResult();
    if (portalResult) return { ...portalResult, ...facts };
    const stored = this.#storedFallback('partial XMLTV refresh', outcome.lastFailure);
    return stored ? { ...stored, ...facts } : { status: 'unchanged', reason: 'partial', ...FAILED, ...facts };
  }

  async #publishDocuments(
    db: SqlDatabase,
    sourceIds: readonly string[],
    outcome: DocumentsOutcome,
  ): Promise<EpgLoadResult> {
    const { profile, onPublication } = this.#options;
    const { imported, failedIds, oldestCopyAt } = outcome;
    const failures = failedIds.length > 0 && describeFailures(outcome);
    const facts = { ...PUBLISHED, ...failures };
    const isUnchanged =
      imported === 0 && this.#stored && (await areProviderEpgSourcesPublished(db, profile.id, sourceIds));
    this.#throwIfStopped();
    const checked = { ...FAILED, successfulCheck: true, ...failures };
    // But for the missing source it would have been shown at once.
    if (isUnchanged && failures) return this.#loaded('db-cache-hit', this.#stored!.epg, checked);
    if (isUnchanged) return { status: 'unchanged', reason: 'not-modified', ...checked };

    await publishProviderEpgSources(db, profile.id, sourceIds, oldestCopyAt, this.#shouldContinue);
    const publication = this.#loaded('xmltv-sqlite-stream', Object.create(null), facts);
    onPublication(publication);
    let epg: EpgRecord;
    try {
      epg = await this.#queryInitialWindow();
    } catch (error) {
      logger.warn('[EPG] Published XMLTV guide; initial window hydration failed', error);
      return { ...publication, hydrationFailed: true };
    }
    const portal = this.#portal;
    portal.addInitialPartTo(epg);
    this.#report({ progress: 0.9, detailKey: 'libraryLoad.epgApplying' });
    this.#throwIfStopped();
    return this.#loaded('xmltv-sqlite-stream', epg, {
      ...facts,
      ...(portal.hasCome && { afterApply: () => portal.storeBesideDocuments() }),
    });
  }

  #loaded(source: LoadedEpg['source'], epg: EpgRecord, facts: Partial<LoadedEpg> = {}): LoadedEpg {
    return { ...facts, status: 'loaded', source, data: sliceEpgToWindow(epg, this.#window) };
  }

  #portalResult(): LoadedEpg | null {
    const portal = this.#portal;
    if (!portal.hasCome) return null;
    if (!this.#hasSources) {
      return this.#loaded('stalker-api', portal.initialPart, { afterApply: () => portal.store() });
    }
    const epg: EpgRecord = Object.assign(Object.create(null), this.#stored?.epg);
    portal.addInitialPartTo(epg);
    return this.#loaded('stalker-api', epg, { afterApply: () => portal.storeBesideDocuments() });
  }

  #storedFallback(reason: string, error?: unknown): LoadedEpg | null {
    const stored = this.#stored;
    // An empty guide of the batch is complete: its channels have no programmes.
    if (!stored || (stored.updatedAt !== 0 && stored.isOver)) return null;
    return this.#loaded('db-cache-fallback', stored.epg, {
      ...FAILED,
      retryAfterMs: errorRetryAfterMs(error),
      afterApply: async () =>
        logger.warn(`[EPG] Using SQLite EPG fallback after ${reason}`, ...(error ? [error] : [])),
    });
  }

  async #answerFailure(error: unknown): Promise<EpgLoadResult> {
    if (!this.#shouldContinue() || isXmltvImportCancelledError(error)) return { status: 'stale' };
    if (isDiskFull(error)) {
      await this.#giveRoomBack();
      return { ...this.#answerWithoutSources(error), foundNoRoom: true };
    }
    return this.#answerWithoutSources(error);
  }

  /** What was imported of a guide that does not fit would only keep the room from others. */
  async #giveRoomBack(): Promise<void> {
    try {
      await withEpgWriter((db) => dropProviderEpgSources(db, this.#options.profile.id));
      await shrinkEpgDatabase();
    } catch (error) {
      logger.warn('[EPG] Failed to give room back', error);
    }
  }

  #answerWithoutSources(error: unknown): EpgLoadResult {
    const replacement = this.#portalResult() ?? this.#storedFallback('refresh failed', error);
    if (replacement) return replacement;
    if (errorStatus(error) === RATE_LIMITED_STATUS) {
      logger.warn('[EPG] EPG refresh rate limited; leaving current EPG state unchanged', error);
      const retryAfterMs = errorRetryAfterMs(error);
      return { status: 'unchanged', reason: 'rate-limited', successfulCheck: false, retryAfterMs };
    }
    logger.error('[EPG] Failed to load EPG', error);
    return { status: 'unchanged', reason: 'failed', ...FAILED };
  }
}

export function loadIptvEpgWithinDeadline(options: EpgLoadWork): Promise<EpgLoadResult> {
  return new EpgLoad(options).run();
}
