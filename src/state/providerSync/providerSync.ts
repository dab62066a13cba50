import type { ProviderProfile } from '../../core/providerProfile';
import type { PublishedValue } from '../../core/publishedValue';
import type { SettingsActions } from '../../core/settings/settingsActions';
import type { SettingValues } from '../../core/settings/settingsCatalogue';
import type { AsyncMutationQueue } from '../../core/timing/createAsyncMutationQueue';
import type { CollectionsController } from '../../library/collections/CollectionsController';
import type { LibraryCustomizationController } from '../../library/customization/LibraryCustomizationController';
import type { Off } from '../../native/off';
import type { PendingInvalidations } from '../profiles/PendingInvalidations';
import type { ProfilesController } from '../profiles/ProfilesController';
import type { LocalReadiness } from '../startup/LocalReadiness';
import type { ProviderSyncResult } from './ProviderSyncResult';
import type {
  ProviderSyncDiagnostics,
  ProviderSyncRemoteState,
  ProviderSyncState,
} from './ProviderSyncState';

type Operation = () => Promise<ProviderSyncResult>;

/** For the screens. A request that comes while an operation runs gets that one's result. */
export interface ProviderSyncOperations {
  checkProviderSyncCloud(): Promise<ProviderSyncRemoteState>;
  syncProviderClouds: Operation;
  enableProviderSync: Operation;
  disableProviderSync(): Promise<void>;
  rotateProviderSyncKey: Operation;
  deleteProviderSyncCloudBackup: Operation;
  createNewProviderSyncBackup: Operation;
  /** Of two versions that differ, the cloud's stays. */
  useProviderSyncCloud: Operation;
  /** This device's version stays. */
  replaceProviderSyncCloud: Operation;
  migrateProviderSyncBackup: Operation;
  beginProviderSyncPairing: Operation;
  approveProviderSyncPairing(code: string): Promise<ProviderSyncResult>;
  completeProviderSyncPairing(sessionId: string): Promise<ProviderSyncResult>;
  pollProviderSyncV2PairingCompletion: Operation;
  cancelProviderSyncPairing(sessionId: string): Promise<void>;
  resetUnreadableProviderSyncCloudBackup: Operation;
  replaceUnverifiedProviderSyncDeletion: Operation;
  resetAndRecreateProviderSync: Operation;
  resumeProviderSyncRecovery: Operation;
  getProviderSyncSupportDiagnostics(): Promise<ProviderSyncDiagnostics>;
}

export interface ProviderSyncFacts {
  /** Absent in an app without sync. */
  providerSyncState?: ProviderSyncState;
  providerSyncV2State: null;
  /** ISO 8601. */
  lastProviderSyncAt: string | null;
  isProviderSyncing: boolean;
}

/** What the state root needs of provider sync. */
export interface ProviderSync {
  readonly published: PublishedValue<ProviderSyncFacts>;
  /** For the screens. */
  readonly operations: ProviderSyncOperations;
  /** Ends sync on this device; the copy in the cloud stays. */
  clearProviderSyncLocalState(options: { preserveRemoteBackup: true }): Promise<void>;
  /** To be told after a synced setting has changed. */
  followSettings(): void;
  /** Begins automatic sync, which ends with the returned function. */
  start(): Off;
}

export type SyncedSettings = Pick<SettingValues, 'providerUserAgent' | 'globalAdditionalEpgUrls'> &
  Pick<SettingsActions, 'applySyncedProviderUserAgent' | 'applySyncedGlobalAdditionalEpgUrls'> & {
    /** Until then sync would take the initial values for a change, and carry it to all devices. */
    areRead: boolean;
  };

/** What provider sync is given of the state root. */
export interface ProviderSyncServices {
  getSettings(): SyncedSettings;
  readiness: LocalReadiness;
  profiles: ProfilesController;
  pendingInvalidations: PendingInvalidations;
  collections: CollectionsController;
  customization: LibraryCustomizationController;
  runProviderMutation: AsyncMutationQueue;
  abortProviderLoads(profileIds: readonly string[]): void;
  clearProfileRuntimeCaches(profileId: string): void;
  clearProviderProfilePersistence(profileId: string): Promise<void>;
  clearProviderSeriesMetadata(profileId: string): Promise<void>;
  deleteProviderEpgForProfile(profileId: string): Promise<void>;
  giveRoomBack(): Promise<void>;
  /** Never to be called inside a provider mutation: the load may wait for one. */
  reloadActiveProvider(profile: ProviderProfile): Promise<void>;
}

export type CreateProviderSync = (services: ProviderSyncServices) => ProviderSync;
