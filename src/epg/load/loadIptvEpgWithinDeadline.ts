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
import { deleteEndedPrograms, dropProviderEpgSources } from '../../library/guide/deleteEpg';
import {
  closeEpgWriteDatabase,
  getEpgDatabase,
  getEpgWriteDatabase,
  shrinkEpgDatabase,
  withEpgWriter,
} from '../../library/guide/epgDatabase';
import { getEpgSourceCache, getProviderEpgUpdatedAt } from '../../library/guide/epgFreshness';
import { epgSourceIdPrefix } from '../../library/guide/epgSourceIds';
import {
  areProviderEpgSourcesPublished,
  haveEpgSourcesCome,
  haveEpgSourcesLostCopies,
  publishProviderEpgSources,
} from '../../library/guide/epgSourcePublication';
import { hasProviderEpgAfter } from '../../library/guide/hasProviderEpgAfter';
import { mergeEpgProgramSlice } from '../../library/guide/mergeEpgProgramSlice';
import { queryProviderEpgWindow } from '../../library/guide/queryProviderEpgWindow';
import {
  cancellationCheck,
  isXmltvImportCancelledError,
} from '../../library/guide/XmltvImportCancelledError';
import { clock } from '../../native/clock';
import { cryptoService } from '../../native/crypto';
import type { SqlDatabase } from '../../native/sqlEngine';
import type { LibraryLoadProgress } from '../../providers/libraryLoadTypes';
import { loadStalkerEpg } from '../../providers/stalker/loadStalkerEpg';
import { isBeyondLimit } from '../../providers/stalker/StalkerProviderError';
import { errorRetryAfterMs, errorStatus, RATE_LIMITED_STATUS } from '../EpgHttpError';
import { loadXtreamBatchEpg } from '../xtream/loadXtreamBatchEpg';
import { buildXtreamBatchIdentity } from '../xtream/xtreamBatchIdentity';
import type { EpgLoadOptions, EpgLoadResult, LoadedEpg } from './epgLoadTypes';
import { importXmltvSource } from './importXmltvSource';
import { getInitialEpgWindowBounds, sliceEpgToWindow } from './initialEpgWindow';
import { resolveEpgUrlsForProfile } from './resolveEpgUrlsForProfile';
import { type EpgChannelScope, resolveNativeEpgSourceChannels } from './resolveNativeEpgSourceChannels';
import { type EpgSliceTarget, saveEpgSliceToDatabase } from './saveEpgSliceToDatabase';
import { shouldUseEpgCachePayload } from './shouldUseEpgCachePayload';

/** The screens start with the guide of so many channels. */
const INITIAL_CHANNELS = 50;
/** The part of the whole load's progress that the guide documents fill. */
const SOURCES_PROGRESS = 0.42;
const SOURCES_PROGRESS_SPAN = 0.46;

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

interface SourceOutcome {
  succeeded: number;
  imported: number;
  failedIds: string[];
  lastFailure?: unknown;
  /** When the oldest of the copies came for which no source was asked; without any, the time of the load. */
  oldestCopyAt: number;
}

const describeFailures = ({ failedIds, lastFailure }: SourceOutcome) => ({
  sourceFailures: failedIds.length,
  missingSourceIds: failedIds,
  retryAfterMs: errorRetryAfterMs(lastFailure),
});

const hasChannels = (epg: EpgRecord) => Object.keys(epg).length > 0;

function sourceIdsOf(profileId: string, urls: readonly string[]): Promise<string[]> {
  return Promise.all(
    urls.map(async (url) => epgSourceIdPrefix(profileId) + (await cryptoService.sha256Hex(url))),
  );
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
  #portalEpg: EpgRecord | null = null;
  #hasSources = false;

  readonly #shouldContinue: ShouldContinue;
  readonly #throwIfStopped: () => void;
  readonly #report = (progress: LibraryLoadProgress) => {
    if (this.#shouldContinue()) this.#options.onProgress?.(progress);
  };

  constructor(options: EpgLoadWork) {
    this.#options = options;
    this.#shouldContinue = createShouldContinue(options);
    this.#throwIfStopped = cancellationCheck(this.#shouldContinue, 'EPG load cancelled');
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

    const sourceIds = await sourceIdsOf(profile.id, urls);
    const isFresh =
      this.#stored?.isOver === false &&
      shouldUseEpgCachePayload({ timestamp: this.#stored.updatedAt, forceUpdate, preferCache }) &&
      (this.#hasSources || profile.type === 'stalker') &&
      (await this.#isGuideOf(sourceIds));
    if (this.#stored && isFresh && !(await this.#lacksDueSource(sourceIds))) {
      this.#throwIfStopped();
      return this.#loaded('db-cache-hit', this.#stored.epg);
    }

    this.#report({ progress: 0.48, stepProgress: 0, detailKey: 'libraryLoad.epg' });
    const hasPortalGuide = profile.type === 'stalker' && !normalizeEpgSourceUrl(profile.epgUrl);
    if (hasPortalGuide && !isFresh) {
      await this.#loadPortalGuide();
      if (!this.#hasSources) return this.#portalResult() ?? (await this.#keepLookedAt());
    }
    if (!this.#hasSources) return { status: 'unchanged', reason: 'no-source' };

    const db = await getEpgWriteDatabase();
    try {
      const outcome = await this.#importSources(db, urls, sourceIds);
      if (outcome.succeeded === 0) return await this.#replaceSources(db, cacheIdentity, outcome);
      // The new guide takes the place of what the portal told.
      if (hasPortalGuide && isFresh && outcome.imported > 0) await this.#loadPortalGuide();
      // An address may be dead for good, and a guide that is over has nothing to lose.
      if (this.#stored?.isOver === false && (await haveEpgSourcesLostCopies(db, outcome.failedIds)))
        return await this.#answerPartialFailure(outcome);
      return await this.#publishSources(db, sourceIds, outcome);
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

  /** Whether the stored guide has all that these sources have given, which may be nothing. */
  async #isGuideOf(sourceIds: readonly string[]): Promise<boolean> {
    const { id } = this.#options.profile;
    if (await areProviderEpgSourcesPublished(await getEpgDatabase(), id, sourceIds)) return true;
    return sourceIds.length > 0 && sourceIds.every((each) => this.#isMissing(each));
  }

  #isMissing(sourceId: string): boolean {
    return this.#options.missing?.ids.includes(sourceId) ?? false;
  }

  async #lacksDueSource(sourceIds: readonly string[]): Promise<boolean> {
    const others = sourceIds.filter((id) => !this.#isMissing(id));
    if (this.#options.missing?.areDue && others.length < sourceIds.length) return true;
    return !(await haveEpgSourcesCome(await getEpgDatabase(), others));
  }

  /** When the copy of a source came, if it may stand for a fresh one. */
  async #findFreshCopy(db: SqlDatabase, sourceId: string): Promise<number | undefined> {
    const { forceUpdate, preferCache } = this.#options;
    if (this.#isMissing(sourceId) || this.#stored?.isOver !== false) return undefined;
    const timestamp = (await getProviderEpgUpdatedAt(db, sourceId)) ?? 0;
    if (!shouldUseEpgCachePayload({ timestamp, forceUpdate, preferCache })) return undefined;
    return (await getEpgSourceCache(db, sourceId))?.usable ? timestamp : undefined;
  }

  async #loadPortalGuide(): Promise<void> {
    await this.#readScope();
    const { channels } = this.#scope;
    try {
      const epg = await loadStalkerEpg({ ...this.#options, channels, ...this.#window }).catch((error) => {
        // Of too many channels at once it tells as well one at a time.
        if (isBeyondLimit(error)) return null;
        throw error;
      });
      if (!epg) {
        // What it tells of single channels is only added to the guide.
        const { profile } = this.#options;
        if (!this.#hasSources)
          await withEpgWriter((db) => deleteEndedPrograms(db, profile.id, this.#window.startMs));
        return;
      }
      // A portal that is out of order knows no programmes: written over the stored guide, these would count for a day.
      if (!hasChannels(epg) && this.#stored?.isOver === false) {
        throw new Error('The portal sent an empty guide');
      }
      this.#portalEpg = filterEpgByChannels(epg, channels).epg;
    } catch (error) {
      if (!this.#hasSources || !this.#shouldContinue()) throw error;
      logger.warn('[EPG] Native Stalker EPG failed; trying additional XMLTV sources', error);
    }
    this.#throwIfStopped();
  }

  /** The portal tells of one channel at a time, when somebody looks at it. */
  async #keepLookedAt(): Promise<EpgLoadResult> {
    await withEpgWriter((db) => deleteEndedPrograms(db, this.#options.profile.id, this.#window.startMs));
    return { status: 'unchanged', reason: 'not-modified', ...FAILED, successfulCheck: true };
  }

  async #importSources(
    db: SqlDatabase,
    urls: readonly string[],
    sourceIds: readonly string[],
  ): Promise<SourceOutcome> {
    const outcome: SourceOutcome = { succeeded: 0, imported: 0, failedIds: [], oldestCopyAt: clock.now() };
    const { forceUpdate, signal } = this.#options;
    const load = {
      db,
      scope: this.#scope,
      signal,
      shouldContinue: this.#shouldContinue,
      report: this.#report,
    };
    const progressSpan = SOURCES_PROGRESS_SPAN / urls.length;
    for (const [index, url] of urls.entries()) {
      const id = sourceIds[index]!;
      const baseProgress = SOURCES_PROGRESS + SOURCES_PROGRESS_SPAN * (index / urls.length);
      try {
        this.#throwIfStopped();
        const copyAt = await this.#findFreshCopy(db, id);
        if (copyAt !== undefined) {
          outcome.succeeded += 1;
          outcome.oldestCopyAt = Math.min(outcome.oldestCopyAt, copyAt);
          continue;
        }
        const source = { url, id, baseProgress, progressSpan };
        const result = await importXmltvSource(source, {
          ...load,
          forceUpdate: forceUpdate || this.#isMissing(id),
        });
        this.#throwIfStopped();
        if (result === 'too-large') outcome.failedIds.push(id);
        else outcome.succeeded += 1;
        if (result === 'imported') outcome.imported += 1;
      } catch (error) {
        const hasEnded = isXmltvImportCancelledError(error) || !this.#shouldContinue();
        if (hasEnded || isDiskFull(error)) throw error;
        outcome.failedIds.push(id);
        outcome.lastFailure = error;
        logger.warn('[EPG] Failed to load EPG source, continuing with remaining sources', url, error);
      }
    }
    return outcome;
  }

  /** No source gave anything: finds what else there is to show. */
  async #replaceSources(
    db: SqlDatabase,
    cacheIdentity: string,
    outcome: SourceOutcome,
  ): Promise<EpgLoadResult> {
    const { lastFailure } = outcome;
    const facts = describeFailures(outcome);
    const storedResult = (stored: StoredEpg) =>
      this.#loaded('db-cache-fallback', stored.epg, { ...FAILED, ...facts });
    const portalResult = this.#portalResult();
    if (portalResult && this.#hasPortalProgrammes) return { ...portalResult, ...facts };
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
  async #answerPartialFailure(outcome: SourceOutcome): Promise<EpgLoadResult> {
    const facts = describeFailures(outcome);
    const portalResult = this.#hasPortalProgrammes && this.#portalResult();
    if (portalResult) return { ...portalResult, ...facts };
    const stored = this.#storedFallback('partial XMLTV refresh', outcome.lastFailure);
    return stored ? { ...stored, ...facts } : { status: 'unchanged', reason: 'partial', ...FAILED, ...facts };
  }

  async #publishSources(
    db: SqlDatabase,
    sourceIds: readonly string[],
    outcome: SourceOutcome,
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
    const portalEpg = this.#portalEpg;
    if (portalEpg) this.#addInitialPart(epg, portalEpg);
    this.#report({ progress: 0.9, detailKey: 'libraryLoad.epgApplying' });
    this.#throwIfStopped();
    return this.#loaded('xmltv-sqlite-stream', epg, {
      ...facts,
      ...(portalEpg && { afterApply: () => this.#addPortalSlice(portalEpg) }),
    });
  }

  async #saveSlice(
    epg: EpgRecord,
    channelKeys: readonly string[],
    options: Pick<EpgSliceTarget, 'preserveExisting' | 'clearSourcePublication'>,
  ): Promise<void> {
    if (!this.#shouldContinue()) return;
    await saveEpgSliceToDatabase(epg, {
      providerId: this.#options.profile.id,
      channelKeys,
      windowStartMs: this.#window.startMs,
      windowEndMs: this.#window.endMs,
      shouldContinue: this.#shouldContinue,
      ...options,
    });
  }

  #loaded(source: LoadedEpg['source'], epg: EpgRecord, facts: Partial<LoadedEpg> = {}): LoadedEpg {
    return { ...facts, status: 'loaded', source, data: sliceEpgToWindow(epg, this.#window) };
  }

  get #hasPortalProgrammes(): boolean {
    return this.#portalEpg !== null && hasChannels(this.#portalEpg);
  }

  /** What the documents told of channels and programmes that the portal does not know stays. */
  #portalResult(): LoadedEpg | null {
    const portalEpg = this.#portalEpg;
    if (!portalEpg) return null;
    if (this.#hasSources) {
      const epg: EpgRecord = Object.assign(Object.create(null), this.#stored?.epg);
      this.#addInitialPart(epg, portalEpg);
      return this.#loaded('stalker-api', epg, { afterApply: () => this.#addPortalSlice(portalEpg) });
    }
    const channelKeys = [...getRelevantEpgKeysForChannels(this.#scope.channels)];
    // Without the record of an earlier publication, the next load knows the portal's guide for what it is.
    const afterApply = () => this.#saveSlice(portalEpg, channelKeys, { clearSourcePublication: true });
    return this.#loaded('stalker-api', this.#initialPart(portalEpg), { afterApply });
  }

  /** All of it would hold keys and drawing for half a second on its way to the screens. */
  #initialPart(portalEpg: EpgRecord): EpgRecord {
    return filterEpgByChannels(portalEpg, this.#scope.channels.slice(0, INITIAL_CHANNELS)).epg;
  }

  #addInitialPart(epg: EpgRecord, portalEpg: EpgRecord): void {
    for (const [key, programmes] of Object.entries(this.#initialPart(portalEpg))) {
      const ofChannel = programmes.map((programme) => ({ ...programme, channelId: key }));
      epg[key] = mergeEpgProgramSlice(ofChannel, epg[key] ?? []);
    }
  }

  #addPortalSlice(portalEpg: EpgRecord): Promise<void> {
    return this.#saveSlice(portalEpg, Object.keys(portalEpg), { preserveExisting: true });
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
