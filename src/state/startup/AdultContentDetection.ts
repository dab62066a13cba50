import { logger } from '../../core/logging/logger';
import type { ProviderProfile } from '../../core/providerProfile';
import { listCategories } from '../../library/catalogue/providerLibrary';
import type { LibraryKind } from '../../library/libraryTypes';
import { createPublishedValue } from '../../library/publishedValue';
import { profilesInScope } from '../../library/scoping/libraryScope';
import type { StateReads } from '../StateReads';

const KINDS: readonly LibraryKind[] = ['live', 'movie', 'series'];

/** Whether there is anything adult in scope that a PIN could hide. */
export class AdultContentDetection {
  readonly hasAdultContent = createPublishedValue(false);
  readonly #reads: Pick<StateReads, 'getProfiles' | 'getLibraryScope' | 'getLibraryCustomization'>;
  #latestRun = 0;

  constructor(reads: Pick<StateReads, 'getProfiles' | 'getLibraryScope' | 'getLibraryCustomization'>) {
    this.#reads = reads;
  }

  readonly refreshHasAdultContent = async (): Promise<void> => {
    this.#latestRun += 1;
    const run = this.#latestRun;
    let hasAdultContent = false;
    for (const profile of profilesInScope(this.#reads.getProfiles(), this.#reads.getLibraryScope())) {
      hasAdultContent = this.#isProtectedByUser(profile) || (await this.#hasAdultCategory(profile));
      if (run !== this.#latestRun) return;
      if (hasAdultContent) break;
    }
    this.hasAdultContent.set(hasAdultContent);
  };

  #isProtectedByUser({ id }: ProviderProfile): boolean {
    const sections = this.#reads.getLibraryCustomization().profiles[id];
    return Object.values(sections ?? {}).some(
      ({ adultProtectedCategoryKeys, adultProtectedItemIds }) =>
        adultProtectedCategoryKeys.length + adultProtectedItemIds.length > 0,
    );
  }

  async #hasAdultCategory({ id }: ProviderProfile): Promise<boolean> {
    try {
      const categories = await Promise.all(KINDS.map((kind) => listCategories(id, kind)));
      return categories.flat().some(({ isAdult }) => isAdult);
    } catch (error) {
      logger.warn('[ProviderLibrary] Failed to read adult category metadata', error);
      return false;
    }
  }
}
