import { logger } from '../../core/logging/logger';
import type { ProviderProfile } from '../../core/providerProfile';
import { createPublishedValue } from '../../core/publishedValue';
import { getStorageMap } from '../../core/storage/asyncStorage';
import { clearProviderCacheFiles } from '../../core/storage/clearProviderPersistence';
import {
  FAVORITES_STORAGE_KEY,
  LIBRARY_CUSTOMIZATION_STORAGE_KEY,
  LOCKED_CHANNELS_KEY,
  PIN_STORAGE_KEY,
  RECENTLY_WATCHED_KEY,
} from '../../core/storage/storageKeys';
import { getPendingM3UIdentityAliases } from '../../library/catalogue/providerLibrary';
import type { CollectionsController } from '../../library/collections/CollectionsController';
import type { LibraryCustomizationController } from '../../library/customization/LibraryCustomizationController';
import { clock } from '../../native/clock';
import type { Off } from '../../native/off';
import type { ParentalController } from '../parental/ParentalController';
import type { ChangedPlaylists } from '../profileLoad/ChangedPlaylists';
import type { PendingInvalidations } from '../profiles/PendingInvalidations';
import type { ProfilesController } from '../profiles/ProfilesController';
import type { LocalReadiness } from './LocalReadiness';

const RETRY_MS = 5_000;

export interface RestoreServices {
  profiles: ProfilesController;
  pendingInvalidations: PendingInvalidations;
  collections: CollectionsController;
  customization: LibraryCustomizationController;
  parental: Pick<ParentalController, 'loadParentalFromStorage'>;
  changedPlaylists: ChangedPlaylists;
  readiness: LocalReadiness;
  loadProfile(profile: ProviderProfile, refresh: boolean): Promise<unknown>;
  whenAdultContentIsKnown(): Promise<void>;
}

/**
 * Hands every controller what was stored for it, once. What cannot be read is read again until it can; its controller
 * writes nothing before, so that no empty value takes the place of the stored one.
 */
export class StoredStateRestore {
  readonly isInitializing = createPublishedValue(true);
  readonly #services: RestoreServices;
  /**
   * In the order in which they are wanted: the profile loads while the others are read, and the user's marks say which
   * favourites are protected.
   */
  #unread: readonly (() => Promise<void>)[];
  #cacheFilesCleared: Promise<void> | undefined;
  #stopRetry: Off | undefined;

  constructor(services: RestoreServices) {
    this.#services = services;
    this.#unread = [this.#readProfiles, this.#readCustomization, this.#readCollections, this.#readParental];
  }

  readonly loadDataFromStorage = async (): Promise<void> => {
    // What an interrupted import has left holds logins. Later, the files would be those of a running load.
    this.#cacheFilesCleared ??= clearProviderCacheFiles().catch((error) =>
      logger.warn('[Start] Files of interrupted imports are left', error),
    );
    await this.#readWhatIsMissing();
    await this.#services.whenAdultContentIsKnown();
    this.isInitializing.set(false);
  };

  /** For a reset of all data: there is nothing left to read. */
  readonly markAllRead = (): void => {
    this.stop();
    this.#unread = [];
    this.#services.readiness.markReady('profiles', 'currentProvider', 'collections', 'customization');
  };

  stop(): void {
    this.#stopRetry?.();
    this.#stopRetry = undefined;
  }

  async #readWhatIsMissing(): Promise<void> {
    for (const read of this.#unread) {
      try {
        await read();
        this.#unread = this.#unread.filter((other) => other !== read);
      } catch (error) {
        logger.error('Failed to load data from storage', error);
      }
    }
    if (this.#unread.length > 0) {
      this.#stopRetry = clock.setTimer(() => void this.#readWhatIsMissing(), RETRY_MS);
    } else void this.#services.profiles.finishRemovals();
    // After a renamed playlist it takes seconds, and the first screen has its titles without it.
    void this.#migrateIdentities();
  }

  readonly #readProfiles = async (): Promise<void> => {
    const { profiles, pendingInvalidations, readiness, loadProfile } = this.#services;
    const { profileToLoad } = await profiles.loadProfilesFromStorage();
    readiness.markReady('profiles', 'currentProvider');
    await this.#cacheFilesCleared;
    if (profileToLoad) void loadProfile(profileToLoad, pendingInvalidations.has(profileToLoad.id));
  };

  readonly #readCollections = async (): Promise<void> => {
    const { collections, readiness } = this.#services;
    const stored = await getStorageMap([FAVORITES_STORAGE_KEY, RECENTLY_WATCHED_KEY]);
    await collections.loadCollectionsFromStorage({
      favoritesJson: stored.get(FAVORITES_STORAGE_KEY) ?? null,
      recentlyWatchedJson: stored.get(RECENTLY_WATCHED_KEY) ?? null,
    });
    readiness.markReady('collections');
  };

  readonly #readParental = async (): Promise<void> => {
    const stored = await getStorageMap([PIN_STORAGE_KEY, LOCKED_CHANNELS_KEY]);
    await this.#services.parental.loadParentalFromStorage({
      storedPin: stored.get(PIN_STORAGE_KEY) ?? null,
      lockedJson: stored.get(LOCKED_CHANNELS_KEY) ?? null,
    });
  };

  readonly #readCustomization = async (): Promise<void> => {
    const { customization, readiness } = this.#services;
    const stored = await getStorageMap([LIBRARY_CUSTOMIZATION_STORAGE_KEY]);
    // The order of a huge category has many megabytes: to take it in and to read it are a turn each.
    await clock.yieldToUi();
    await customization.loadLibraryCustomizationFromStorage({
      libraryCustomizationJson: stored.get(LIBRARY_CUSTOMIZATION_STORAGE_KEY) ?? null,
    });
    readiness.markReady('customization');
  };

  /** Moves that an earlier run of the app left undone, and those that came before the collections were read. */
  async #migrateIdentities(): Promise<void> {
    try {
      const { migrateM3UIdentities } = this.#services.changedPlaylists;
      await migrateM3UIdentities(await getPendingM3UIdentityAliases());
    } catch (error) {
      logger.warn('[M3U] Failed to load durable identity migrations', error);
    }
  }
}
