import { logger } from '../../core/logging/logger';
import { persistPendingProviderProfileInvalidations } from '../../core/storage/pendingProviderProfileInvalidations';
import { createAsyncMutationQueue } from '../../core/timing/createAsyncMutationQueue';

type Store = (ids: ReadonlySet<string>) => Promise<void>;

/**
 * The profiles that have a new source while content of the old one may still be stored, and those that have been removed
 * while something of them is. A load of such a profile is a refresh. The set in memory follows the stored one.
 */
export class PendingInvalidations {
  /** Apart from the queue of the profiles: an edit waits for this one inside its own task. */
  readonly #runProviderInvalidationMutation = createAsyncMutationQueue();
  #ids: ReadonlySet<string> = new Set();

  has(profileId: string): boolean {
    return this.#ids.has(profileId);
  }

  get ids(): readonly string[] {
    return [...this.#ids];
  }

  /** Takes over what is stored. */
  set(ids: ReadonlySet<string>): void {
    this.#ids = ids;
  }

  /** `store` writes the set, possibly together with what it belongs to. */
  add(profileId: string, store?: Store): Promise<void> {
    return this.addAll([profileId], store);
  }

  addAll(
    profileIds: readonly string[],
    store: Store = persistPendingProviderProfileInvalidations,
  ): Promise<void> {
    return this.#runProviderInvalidationMutation(async () => {
      const ids = new Set([...this.#ids, ...profileIds]);
      await store(ids);
      this.#ids = ids;
    });
  }

  remove(profileId: string, shouldApply = () => true): Promise<void> {
    return this.#runProviderInvalidationMutation(async () => {
      if (!shouldApply() || !this.#ids.has(profileId)) return;
      const ids = new Set(this.#ids);
      ids.delete(profileId);
      await persistPendingProviderProfileInvalidations(ids);
      if (shouldApply()) this.#ids = ids;
    });
  }

  /** At the end of a load. Never fails: the next load tries again. */
  async completePendingProviderInvalidation(profileId: string, shouldApply: () => boolean): Promise<void> {
    await this.remove(profileId, shouldApply).catch((error) =>
      logger.warn('[multiProvider] failed to persist completed provider invalidation', error),
    );
  }
}
