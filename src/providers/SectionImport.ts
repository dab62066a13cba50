import type { ProviderLibraryImportSession } from '../library/catalogue/importSession';
import { beginProviderLibraryImport } from '../library/catalogue/providerLibrary';
import type { ProviderLibraryCommitOptions } from '../library/catalogue/publishImport';
import { kindOfSection } from '../library/keys/librarySection';
import type { LibraryKind, LibrarySection } from '../library/libraryTypes';

/** Loaders name the movies "vod" or "movie". */
export type SectionName = LibrarySection | LibraryKind;

export const kindOfSectionName = (name: SectionName): LibraryKind =>
  name === 'movie' ? name : kindOfSection(name);

export interface SectionImportOptions {
  profileId: string;
  sourceType: 'm3u' | 'stalker' | 'xtream';
  sourceGeneration?: string;
  signal?: AbortSignal;
  /** The last test before a section is published. */
  shouldPersist(): boolean;
}

/** One section on its way into the library. It is published whole, or what was there stays. */
export class SectionImport<Name extends SectionName = SectionName> {
  readonly name: Name;
  /** What keeps the section from being published. */
  failure: Error | undefined;
  readonly #options: SectionImportOptions;
  #session: ProviderLibraryImportSession | undefined;

  constructor(name: Name, options: SectionImportOptions) {
    this.name = name;
    this.#options = options;
  }

  /** A stopped load begins nothing more: that alone would mark the stored section as incomplete. */
  async begin(): Promise<void> {
    const { profileId, signal } = this.#options;
    await this.#attempt(async () => {
      if (signal?.aborted) throw new Error('provider request cancelled');
      this.#session = await beginProviderLibraryImport(profileId, this.#source());
    });
  }

  /** After a failure the section takes nothing more. */
  async stage(work: (session: ProviderLibraryImportSession) => Promise<unknown>): Promise<void> {
    const session = this.#session;
    if (session && !this.failure) await this.#attempt(() => work(session));
  }

  /** True when the library shows the section. `prepare` gives what belongs to the commit besides its source. */
  async publish(
    prepare?: (session: ProviderLibraryImportSession) => Promise<ProviderLibraryCommitOptions>,
  ): Promise<boolean> {
    let isPublished = false;
    await this.stage(async (session) => {
      const options = this.#shouldPersist() ? await prepare?.(session) : undefined;
      // To prepare a long playlist takes seconds.
      if (!this.#shouldPersist()) return session.rollback({ status: 'cancelled' });
      await session.commit({ ...this.#source(), ...options });
      isPublished = true;
    });
    if (this.failure) await this.giveUp(this.failure);
    return isPublished;
  }

  async giveUp(failure: Error): Promise<void> {
    this.failure ??= failure;
    const status = this.#options.signal?.aborted ? 'cancelled' : 'failed';
    // It fails when the library has closed the session itself.
    await this.#session?.rollback({ status, error: this.failure }).catch(() => {});
  }

  #shouldPersist(): boolean {
    const { signal, shouldPersist } = this.#options;
    return !signal?.aborted && shouldPersist();
  }

  #source(): ProviderLibraryCommitOptions {
    const { sourceType, sourceGeneration, signal } = this.#options;
    const section = kindOfSectionName(this.name);
    return { sourceType, section, sourceGeneration, signal, updatedAt: Date.now() };
  }

  async #attempt(work: () => Promise<unknown>): Promise<void> {
    try {
      await work();
    } catch (error) {
      this.failure = error instanceof Error ? error : new Error('provider section failed');
    }
  }
}
