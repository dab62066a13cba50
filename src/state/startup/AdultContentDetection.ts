import { logger } from '../../core/logging/logger';
import type { ProviderProfile } from '../../core/providerProfile';
import { createPublishedValue } from '../../core/publishedValue';
import { hasAdultCategory } from '../../library/catalogue/catalogueReads';
import { profilesInScope } from '../../library/scoping/libraryScope';
import type { StateReads } from '../StateReads';

/** Whether there is anything adult in scope that a PIN could hide. */
export class AdultContentDetection {
  readonly hasAdultContent = createPublishedValue(false);
  readonly #reads: Pick<StateReads, 'getProfiles' | 'getLibraryScope' | 'getLibraryCustomization'>;
  #latestRun = 0;
  #answer = Promise.resolve();

  constructor(reads: Pick<StateReads, 'getProfiles' | 'getLibraryScope' | 'getLibraryCustomization'>) {
    this.#reads = reads;
  }

  readonly refreshHasAdultContent = (): void => {
    this.#latestRun += 1;
    this.#answer = this.#detect(this.#latestRun);
  };

  /** Before that, a library would be shown that asks for a PIN a moment later. */
  readonly whenAdultContentIsKnown = (): Promise<void> => this.#answer;

  async #detect(run: number): Promise<void> {
    let hasAdultContent = false;
    for (const profile of profilesInScope(this.#reads.getProfiles(), this.#reads.getLibraryScope())) {
      hasAdultContent = this.#isProtectedByUser(profile) || (await this.#hasAdultCategory(profile));
      if (run !== this.#latestRun) return this.#answer;
      if (hasAdultContent) break;
    }
    this.hasAdultContent.set(hasAdultContent);
  }

  #isProtectedByUser({ id }: ProviderProfile): boolean {
    const sections = this.#reads.getLibraryCustomization().profiles[id];
    return Object.values(sections ?? {}).some(
      ({ adultProtectedCategoryKeys, adultProtectedItemIds }) =>
        adultProtectedCategoryKeys.length + adultProtectedItemIds.length > 0,
    );
  }

  async #hasAdultCategory({ id }: ProviderProfile): Promise<boolean> {
    try {
      return await hasAdultCategory(id);
    } catch (error) {
      logger.warn('[ProviderLibrary] Failed to read adult category metadata', error);
      return false;
    }
  }
}
