import { logger } from '../../core/logging/logger';
import type { EpgLoadResult } from '../../epg/load/epgLoadTypes';
import type { PendingInvalidations } from '../profiles/PendingInvalidations';

export interface GuideOutcomeServices {
  pendingInvalidations: PendingInvalidations;
  /** Clears what is left of a profile's former source; the guide only when asked to. */
  retryProviderProfileInvalidation(profileId: string, includeGuide: boolean): Promise<void>;
}

/** Watches one load of a guide. Only when nothing of a former source is left is a change of source complete. */
export class GuideOutcome {
  /** The guide is of the present source, or there is none. */
  isComplete = false;
  readonly #services: GuideOutcomeServices;
  readonly #profileId: string;
  readonly #shouldApply: () => boolean;

  constructor(services: GuideOutcomeServices, profileId: string, shouldApply: () => boolean) {
    this.#services = services;
    this.#profileId = profileId;
    this.#shouldApply = shouldApply;
  }

  readonly onResult = async (result: EpgLoadResult): Promise<void> => {
    const { pendingInvalidations, retryProviderProfileInvalidation } = this.#services;
    const hasNoSource = result.status === 'unchanged' && result.reason === 'no-source';
    const isFresh =
      result.status === 'loaded' && result.source !== 'db-cache-fallback' && result.source !== 'db-cache-hit';
    if (!(hasNoSource || isFresh) || !this.#shouldApply()) return;
    if (!pendingInvalidations.has(this.#profileId)) {
      this.isComplete = isFresh;
      return;
    }
    try {
      await retryProviderProfileInvalidation(this.#profileId, hasNoSource);
      this.isComplete = true;
    } catch (error) {
      const what = hasNoSource ? 'EPG cleanup' : 'provider invalidation';
      logger.warn(`[multiProvider] failed to retry ${what}`, error);
    }
  };
}
