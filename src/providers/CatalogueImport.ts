import { isDiskFull } from '../core/database/isDiskFull';
import { logger } from '../core/logging/logger';
import { sanitizeUrl } from '../core/logging/redaction';
import {
  getProviderLibraryCounts,
  getProviderLibrarySectionCompletion,
} from '../library/catalogue/providerLibrary';
import type { LibraryKind } from '../library/libraryTypes';
import {
  getProviderInfoCountsFromCounts,
  type LibraryLoadCounts,
  type LibraryLoadResult,
} from './libraryLoadTypes';
import { loadFailureOf } from './loadFailure';
import { hasLoadErrorCode } from './ProviderLoadError';
import {
  kindOfSectionName,
  SectionImport,
  type SectionImportOptions,
  type SectionName,
} from './SectionImport';

const KIND_NAMES = { m3u: 'M3U', stalker: 'Stalker', xtream: 'Xtream' };

export const hasLibraryItems = ({ channels, movies, series }: LibraryLoadCounts): boolean =>
  channels + movies + series > 0;

export const withCounts = (counts: LibraryLoadCounts) => ({
  counts,
  providerInfo: getProviderInfoCountsFromCounts(counts),
});

/**
 * What the catalogue loads of all providers share: they leave out what is complete, answer a failure with the stored
 * library, and bring in one section without risk for the others.
 */
export class CatalogueImport<Name extends SectionName> {
  /** What is left to load, in load order. */
  due: readonly Name[];
  readonly #options: SectionImportOptions;
  readonly #imports: SectionImport<Name>[] = [];
  #completion: Record<LibraryKind, boolean> | null = null;

  constructor(sections: readonly Name[], options: SectionImportOptions) {
    this.due = sections;
    this.#options = options;
  }

  /** Gives the stored library when no section is due any more. */
  async skipCompleteSections(): Promise<LibraryLoadResult | null> {
    const { profileId, sourceType } = this.#options;
    try {
      const completion = await getProviderLibrarySectionCompletion(profileId);
      const due = this.due.filter((name) => !completion[kindOfSectionName(name)]);
      if (due.length === 0) {
        return { ...(await this.describeStored()), loadedFromCache: true, importedToDatabase: true };
      }
      // A playlist is one file: what has cut off one section may have taken titles from the others, too.
      if (sourceType !== 'm3u') this.due = due;
      this.#completion = completion;
    } catch (error) {
      this.logFailure(`Failed to read ${KIND_NAMES[sourceType]} cache`, error);
    }
    return null;
  }

  async describeStored() {
    return withCounts(await getProviderLibraryCounts(this.#options.profileId));
  }

  /** What is there after the load. Nothing at all, for want of room, is a failure that people can mend. */
  async describeLoaded() {
    const stored = await this.describeStored();
    const { failure } = this.#imports.find((section) => isDiskFull(section.failure)) ?? {};
    if (failure && !hasLibraryItems(stored.counts)) throw failure;
    return stored;
  }

  /** The stored library in place of what could not be loaded; without one the failure passes on. */
  async cachedFailureResult(failure: Error): Promise<LibraryLoadResult> {
    const { profileId } = this.#options;
    const counts = await getProviderLibraryCounts(profileId).catch(() => null);
    const completion =
      this.#completion ?? (await getProviderLibrarySectionCompletion(profileId).catch(() => null));
    const isUsable =
      counts && completion && (hasLibraryItems(counts) || Object.values(completion).some(Boolean));
    if (!isUsable) throw failure;
    const message = sanitizeUrl(failure.message);
    return {
      ...withCounts(counts),
      loadedFromCache: true,
      importedToDatabase: false,
      failure: loadFailureOf(failure),
      ...(hasLoadErrorCode(failure, 'accountRefused') && { isAccountRefused: true }),
      sectionErrors: Object.fromEntries(this.due.map((name) => [name, message])),
    };
  }

  async beginSection(name: Name): Promise<SectionImport<Name>> {
    const section = new SectionImport(name, this.#options);
    this.#imports.push(section);
    await section.begin();
    return section;
  }

  /** Says so of the sections that were published and still count as incomplete. */
  async noteIncomplete(reason: Error): Promise<void> {
    const completion = await getProviderLibrarySectionCompletion(this.#options.profileId);
    for (const section of this.#imports)
      if (!completion[kindOfSectionName(section.name)]) section.failure ??= reason;
  }

  get sectionErrors(): Partial<Record<Name, string>> {
    const errors: Partial<Record<Name, string>> = {};
    for (const { name, failure } of this.#imports) {
      // Addresses in it hold logins.
      if (failure) errors[name] = sanitizeUrl(failure.message);
    }
    return errors;
  }

  /** That a load was stopped is no failure. */
  logFailure(text: string, error: unknown): void {
    if (!this.#options.signal?.aborted) logger.error(text, error);
  }
}
