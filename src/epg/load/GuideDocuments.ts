import { isDiskFull } from '../../core/database/isDiskFull';
import { logger } from '../../core/logging/logger';
import { getEpgDatabase } from '../../library/guide/epgDatabase';
import { getEpgSourceCache, getProviderEpgUpdatedAt } from '../../library/guide/epgFreshness';
import { epgSourceIdPrefix } from '../../library/guide/epgSourceIds';
import { areProviderEpgSourcesPublished, haveEpgSourcesCome } from '../../library/guide/epgSourcePublication';
import {
  cancellationCheck,
  isXmltvImportCancelledError,
} from '../../library/guide/XmltvImportCancelledError';
import { clock } from '../../native/clock';
import { cryptoService } from '../../native/crypto';
import type { SqlDatabase } from '../../native/sqlEngine';
import { errorRetryAfterMs } from '../EpgHttpError';
import type { EpgLoadOptions } from './epgLoadTypes';
import { importXmltvSource, type XmltvSourceLoad } from './importXmltvSource';
import { shouldUseEpgCachePayload } from './shouldUseEpgCachePayload';

/** The part of the whole load's progress that they fill. */
const PROGRESS = 0.42;
const PROGRESS_SPAN = 0.46;

export interface DocumentsOutcome {
  succeeded: number;
  imported: number;
  failedIds: string[];
  lastFailure?: unknown;
  /** When the oldest of the copies came for which no source was asked; without any, the time of the load. */
  oldestCopyAt: number;
}

export const describeFailures = ({ failedIds, lastFailure }: DocumentsOutcome) => ({
  sourceFailures: failedIds.length,
  missingSourceIds: failedIds,
  retryAfterMs: errorRetryAfterMs(lastFailure),
});

type DocumentOptions = Pick<EpgLoadOptions, 'missing' | 'forceUpdate' | 'preferCache'>;

/** The guide documents of one profile. The database has an imported copy of each, out of which it makes the guide. */
export class GuideDocuments {
  private constructor(
    readonly urls: readonly string[],
    /** Of their copies. */
    readonly ids: readonly string[],
    readonly options: DocumentOptions,
  ) {}

  static async of(profileId: string, urls: readonly string[], options: DocumentOptions) {
    const hashes = await Promise.all(urls.map((url) => cryptoService.sha256Hex(url)));
    const ids = hashes.map((hash) => epgSourceIdPrefix(profileId) + hash);
    return new GuideDocuments(urls, ids, options);
  }

  /** Whether the profile's guide has all that they have given, which may be nothing. */
  async areInGuideOf(profileId: string): Promise<boolean> {
    if (await areProviderEpgSourcesPublished(await getEpgDatabase(), profileId, this.ids)) return true;
    return this.ids.length > 0 && this.ids.every((id) => this.#isMissing(id));
  }

  /** Whether one has to be asked for that the guide lacks. */
  async isOneDue(): Promise<boolean> {
    const others = this.ids.filter((id) => !this.#isMissing(id));
    if (this.options.missing?.areDue && others.length < this.ids.length) return true;
    return !(await haveEpgSourcesCome(await getEpgDatabase(), others));
  }

  #isMissing(id: string): boolean {
    return this.options.missing?.ids.includes(id) ?? false;
  }

  /**
   * Brings the copies up to date, one after another; one that fails keeps no other from it.
   *
   * @param mayReuse whether a fresh copy may stand for its document
   */
  async import(load: XmltvSourceLoad, mayReuse: boolean): Promise<DocumentsOutcome> {
    const outcome: DocumentsOutcome = {
      ...{ succeeded: 0, imported: 0, failedIds: [] },
      oldestCopyAt: clock.now(),
    };
    const throwIfStopped = cancellationCheck(load.shouldContinue, 'EPG load cancelled');
    const progressSpan = PROGRESS_SPAN / this.urls.length;
    for (const [index, url] of this.urls.entries()) {
      const id = this.ids[index]!;
      try {
        throwIfStopped();
        const copyAt = mayReuse ? await this.#findFreshCopy(load.db, id) : undefined;
        if (copyAt !== undefined) {
          outcome.succeeded += 1;
          outcome.oldestCopyAt = Math.min(outcome.oldestCopyAt, copyAt);
          continue;
        }
        const source = { url, id, baseProgress: PROGRESS + progressSpan * index, progressSpan };
        const forceUpdate = this.options.forceUpdate || this.#isMissing(id);
        const result = await importXmltvSource(source, { ...load, forceUpdate });
        throwIfStopped();
        if (result === 'too-large') outcome.failedIds.push(id);
        else outcome.succeeded += 1;
        if (result === 'imported') outcome.imported += 1;
      } catch (error) {
        const hasEnded = isXmltvImportCancelledError(error) || !load.shouldContinue();
        if (hasEnded || isDiskFull(error)) throw error;
        outcome.failedIds.push(id);
        outcome.lastFailure = error;
        logger.warn('[EPG] Failed to load EPG source, continuing with remaining sources', url, error);
      }
    }
    return outcome;
  }

  /** When the copy came, if it may stand for its document. */
  async #findFreshCopy(db: SqlDatabase, id: string): Promise<number | undefined> {
    if (this.#isMissing(id)) return undefined;
    const timestamp = (await getProviderEpgUpdatedAt(db, id)) ?? 0;
    if (!shouldUseEpgCachePayload({ timestamp, ...this.options })) return undefined;
    return (await getEpgSourceCache(db, id))?.usable ? timestamp : undefined;
  }
}
