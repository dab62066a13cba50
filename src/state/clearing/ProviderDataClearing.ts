import {
  clearProviderCachePersistence,
  clearProviderDataPersistence,
} from '../../core/storage/clearProviderPersistence';
import type { AsyncMutationQueue } from '../../core/timing/createAsyncMutationQueue';
import {
  clearProviderLibraryDatabase,
  emptyProviderLibraries,
} from '../../library/catalogue/providerLibrary';
import type { CollectionsController } from '../../library/collections/CollectionsController';
import type { LibraryCustomizationController } from '../../library/customization/LibraryCustomizationController';
import { clearEpgDatabase } from '../../library/guide/deleteEpg';
import { getEpgDatabase } from '../../library/guide/epgDatabase';
import { clearPrefetchCache } from '../../library/imagePrefetch';
import { takeOver } from '../../library/persistence/takeOver';
import { clearProviderSeriesMetadataCache } from '../../providers/series/seriesDetailsCache';
import {
  deleteShownIdentities,
  deleteStalkerCredentialsForProfiles,
} from '../../providers/stalker/stalkerCredentialStore';
import { resetTvFocusMemory } from '../../tv/focus/TvFocusMemory';
import type { LibraryStatusController } from '../loadStatus/LibraryStatusController';
import type { ParentalController } from '../parental/ParentalController';
import type { RunningLoads } from '../profileLoad/RunningLoads';
import type { PendingInvalidations } from '../profiles/PendingInvalidations';
import type { ProfilesController } from '../profiles/ProfilesController';
import { deleteSourceSecrets } from '../profiles/sourceSecrets';
import type { ProviderSync } from '../providerSync/providerSync';
import type { StoredStateRestore } from '../startup/StoredStateRestore';
import { attempt, attemptAll } from './attempt';
import type { DataResets } from './DataResets';
import { giveRoomBack } from './giveRoomBack';

export interface ProviderDataClearingServices {
  resets: DataResets;
  loads: Pick<RunningLoads, 'abortProviderLoads'>;
  /** Also of loads that would begin by themselves while the stores are being emptied. */
  abortAllLoads(): void;
  status: LibraryStatusController;
  profiles: ProfilesController;
  pendingInvalidations: PendingInvalidations;
  parental: ParentalController;
  collections: CollectionsController;
  customization: LibraryCustomizationController;
  sync: Pick<ProviderSync, 'clearProviderSyncLocalState'>;
  restore: Pick<StoredStateRestore, 'markAllRead'>;
  runProviderMutation: AsyncMutationQueue;
  clearLoadedProfileRuntime(): void;
  /** Library views read again, and whatever is missing by now is loaded without being asked for. */
  loadAnew(): void;
  /** The guides in memory, and the loads that bring more. */
  clearAllGuides(): void;
}

const clearGuideDatabase = async () => clearEpgDatabase(await getEpgDatabase());
/** Nobody waits for it. */
const startGivingRoomBack = () => void giveRoomBack();

const databaseSteps = (clearLibraries: () => Promise<void>) =>
  [
    ['[ProviderLibrary] Failed to clear provider library database', clearLibraries],
    ['[ProviderSeriesMetadata] Failed to clear cache', () => clearProviderSeriesMetadataCache()],
    ['[EPG] Failed to clear EPG database', clearGuideDatabase],
  ] as const;

/** Throws provider data away. Memory first, so that no screen shows what is going; then the stores. */
export class ProviderDataClearing {
  readonly #services: ProviderDataClearingServices;
  #cacheClearing: Promise<void> = Promise.resolve();

  constructor(services: ProviderDataClearingServices) {
    this.#services = services;
  }

  /** Everything that people and providers have brought; settings and the copy in the cloud stay. */
  readonly clearProviderData = async (): Promise<void> => {
    const { loads, profiles, sync, resets, runProviderMutation } = this.#services;
    loads.abortProviderLoads(profiles.getProfiles().map(({ id }) => id));
    await sync.clearProviderSyncLocalState({ preserveRemoteBackup: true });
    await runProviderMutation(() => resets.runDataResetTask(() => this.#resetEverything())).finally(
      startGivingRoomBack,
    );
  };

  async #resetEverything(): Promise<void> {
    const { profiles, pendingInvalidations, collections, customization, parental } = this.#services;
    const profileIds = profiles.getProfiles().map(({ id }) => id);
    await this.#deleteStalkerIdentities();
    this.#services.abortAllLoads();
    await takeOver([collections, customization], async () => {
      collections.clearCollectionsRuntime();
      customization.clearLibraryCustomizationRuntime();
      profiles.resetProfileState();
      this.#services.clearAllGuides();
      parental.clearParentalRuntime();
      this.#clearViews();
      this.#services.restore.markAllRead();
      const clearPersistence = async () => {
        await clearProviderDataPersistence({ includeNativeCacheFiles: true });
        pendingInvalidations.set(new Set());
      };
      await attemptAll([
        ...profileIds.map(
          (id) =>
            [
              '[Profiles] The secrets of a removed profile are still stored',
              () => deleteSourceSecrets(id),
            ] as const,
        ),
        ['[Profiles] Failed to remove stored provider data', clearPersistence],
        ...databaseSteps(clearProviderLibraryDatabase),
      ]);
    });
  }

  /** What stays of them is deleted at the next start. */
  async #deleteStalkerIdentities(): Promise<void> {
    const profiles = this.#services.profiles.getProfiles();
    const stalkerIds = profiles.filter(({ type }) => type === 'stalker').map(({ id }) => id);
    await attempt('[Stalker] Credential cleanup deferred during provider reset', () =>
      deleteStalkerCredentialsForProfiles(stalkerIds),
    );
    await attempt('[Stalker] Earlier identities stay after the provider reset', deleteShownIdentities);
  }

  /** What can be loaded again. The current profile stays; its library is empty until then. */
  readonly clearProviderCacheData = (): Promise<void> => {
    const clear = async () => {
      this.#clearLoadedProfile();
      this.#services.clearAllGuides();
      const clearPersistence = () => clearProviderCachePersistence({ includeNativeCacheFiles: true });
      await attemptAll([
        ['[Profiles] Failed to remove stored caches', clearPersistence],
        ...databaseSteps(emptyProviderLibraries),
      ]);
    };
    const clearing = this.#services.resets.runDataResetTask(clear).finally(this.#services.loadAnew);
    this.#cacheClearing = clearing.catch(() => {}).finally(startGivingRoomBack);
    return clearing;
  };

  /** Before that, a load would take a library that is about to go for complete. */
  readonly whenCachesAreCleared = (): Promise<void> => this.#cacheClearing;

  readonly clearProviderLibraryData = async (): Promise<void> => {
    try {
      this.#clearLoadedProfile();
      await emptyProviderLibraries();
      await clearProviderSeriesMetadataCache();
      await clearProviderCachePersistence({ includeNativeCacheFiles: true });
    } finally {
      this.#services.loadAnew();
      startGivingRoomBack();
    }
  };

  readonly clearEpgData = (): Promise<void> =>
    this.#services.resets.runDataResetTask(async () => {
      this.#services.abortAllLoads();
      this.#services.clearAllGuides();
      await clearGuideDatabase();
      startGivingRoomBack();
    });

  readonly clearCollectionsData = (): Promise<void> =>
    this.#services.collections.applySyncedCollections([], []);

  #clearLoadedProfile(): void {
    this.#services.abortAllLoads();
    this.#services.clearLoadedProfileRuntime();
    this.#clearViews();
  }

  #clearViews(): void {
    resetTvFocusMemory();
    clearPrefetchCache();
    this.#services.status.clearLoadFlags();
  }
}
