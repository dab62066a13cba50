/*
 * Picks the loader for the type of a profile, runs it under a time limit, and passes the account
 * facts in its result on to the profile. Each load gets a controller of its own, which ends with
 * the signal of the caller or when the time is up. Playlists take a longer way than the other
 * types: a stored mark tells the loader whether the ids of their items still have to be moved, and
 * is set only after a whole import.
 */
import { logger } from '../../core/logging/logger';
import type { ProviderInfo, ProviderProfile } from '../../core/providerProfile';
import { stopTogether } from '../../core/timing/stopTogether';
import type { PlaylistChange } from '../../library/playlistChanges/PlaylistChange';
import type { LibraryLoadProgress, LibraryLoadResult } from '../../providers/libraryLoadTypes';
import type { loadLinkvaneProviderInfo } from '../../providers/linkvane/loadLinkvaneProviderInfo';
import type { resolveLinkvaneConfig } from '../../providers/linkvane/resolveLinkvaneConfig';
import type { loadM3ULibrary } from '../../providers/m3u/loadM3ULibrary';
import type { loadStalkerLibrary } from '../../providers/stalker/loadStalkerLibrary';
import type { loadXtreamLibrary } from '../../providers/xtream/loadXtreamLibrary';
import { M3UMigrationMarks } from './M3UMigrationMarks';

/**
 * Longer than the longest list takes on a slow line. A server that sends a byte a second would hold the load for ever,
 * and with it every later refresh.
 */
const LONGEST_LOAD_MS = 3_600_000;

export interface CatalogueLoaders {
  loadM3ULibrary: typeof loadM3ULibrary;
  loadXtreamLibrary: typeof loadXtreamLibrary;
  loadStalkerLibrary: typeof loadStalkerLibrary;
  resolveLinkvaneConfig: typeof resolveLinkvaneConfig;
  loadLinkvaneProviderInfo: typeof loadLinkvaneProviderInfo;
}

export interface CatalogueLoadsServices {
  loaders: CatalogueLoaders;
  updateProfileInfo(profileId: string, info: Partial<ProviderInfo> | undefined): void;
  migrateM3UIdentities(changes: PlaylistChange[]): Promise<void>;
  /** Removes what may be left of the time before the profile got another source. */
  clearFormerSource(profileId: string): Promise<void>;
}

export interface CatalogueLoadOptions {
  forceUpdate: boolean;
  sourceGeneration: string;
  signal: AbortSignal;
  /**
   * Asked by the loaders before they write and again here after the load, so it has to answer for
   * the present moment.
   */
  shouldApply(): boolean;
  onProgress?(progress: LibraryLoadProgress): void;
}

/**
 * No record and an empty one both mean that no section failed; a single key is enough for an
 * error.
 */
export const hasSectionErrors = ({ sectionErrors }: LibraryLoadResult): boolean =>
  Object.keys(sectionErrors ?? {}).length > 0;

/** Brings a profile's catalogue into the library, and keeps the account facts that come with it. */
export class CatalogueLoads {
  /**
   * Open to others because a share link is resolved with these loaders before load is called.
   */
  readonly loaders: CatalogueLoaders;
  readonly #services: CatalogueLoadsServices;
  readonly #migrationMarks = new M3UMigrationMarks();

  constructor(services: CatalogueLoadsServices) {
    this.#services = services;
    this.loaders = services.loaders;
  }

  /** A share link has to be resolved to its playlist before. */
  async load(profile: ProviderProfile, options: CatalogueLoadOptions): Promise<LibraryLoadResult | null> {
    // A portal comes in parts, and what the library has stays beside them.
    if (profile.type === 'stalker') await this.#services.clearFormerSource(profile.id);
    // With a controller of its own the load can be ended by the time limit while the signal of the
    // caller stays as it is.
    const stop = new AbortController();
    // This very object becomes the reason of the abort. Compared by identity below, it tells a
    // load that ran out of time from one that the caller stopped.
    const overdue = new Error('The provider takes too long');
    const release = stopTogether(stop, options.signal, LONGEST_LOAD_MS, overdue);
    // The release comes after success and failure alike; otherwise the timer of a short load would
    // stay for the rest of the hour.
    const result = await this.#loadByType(profile, { ...options, signal: stop.signal }).finally(release);
    if (stop.signal.reason === overdue) logger.warn('[ProviderLibrary] A load was given up', overdue);
    // A loader may still give a result after its signal was aborted, so the caller is asked once
    // more before the profile is touched.
    if (result && options.shouldApply()) this.#services.updateProfileInfo(profile.id, result.providerInfo);
    return result;
  }

  #loadByType(profile: ProviderProfile, options: CatalogueLoadOptions): Promise<LibraryLoadResult | null> {
    const { forceUpdate, sourceGeneration, signal, shouldApply, onProgress } = options;
    const { loadXtreamLibrary, loadStalkerLibrary } = this.loaders;
    const common = {
      forceUpdate,
      sourceGeneration,
      signal,
      onProgress: (event: LibraryLoadProgress) => {
        // A loader may report a little more after the stop, and that must not reach a panel that
        // has moved on.
        if (!signal.aborted) onProgress?.(event);
      },
    };
    switch (profile.type) {
      case 'xtream':
        // Each loader has its own name for the same question, whether it may still write.
        return loadXtreamLibrary({ ...common, profile, shouldWriteCache: shouldApply });
      case 'stalker':
        return loadStalkerLibrary(profile, { ...common, shouldPersist: shouldApply });
      // Every type other than the two above is read as a playlist.
      default:
        return this.#loadM3UProfileLibrary(profile, options);
    }
  }

  async #loadM3UProfileLibrary(
    profile: ProviderProfile,
    { forceUpdate, sourceGeneration, signal, shouldApply }: CatalogueLoadOptions,
  ): Promise<LibraryLoadResult | null> {
    // Read before the load, since the loader has to know whether ids of the old kind are still to
    // be moved.
    const isMigrationPending = !(await this.#migrationMarks.has(profile));
    const result = await this.loaders.loadM3ULibrary(profile, {
      forceUpdate,
      shouldPersist: shouldApply,
      signal,
      sourceGeneration,
      onIdentityMigration: this.#services.migrateM3UIdentities,
      identityMigrationEnabled: true,
      identityMigrationPending: isMigrationPending,
    });
    // A result from the cache, one that was not imported or one with a failed section does not
    // count. The mark then stays unset, and the next load is told again that the move is pending.
    const isWhole = result?.importedToDatabase && !result.loadedFromCache && !hasSectionErrors(result);
    if (isMigrationPending && isWhole && shouldApply()) await this.#migrationMarks.add(profile);
    return result;
  }
}
