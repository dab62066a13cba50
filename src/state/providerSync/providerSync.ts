import type { ProviderProfile } from '../../core/providerProfile';
import type { PublishedValue } from '../../core/publishedValue';
import type { SettingsActions } from '../../core/settings/settingsActions';
import type { SettingValues } from '../../core/settings/settingsCatalogue';
import type { AsyncMutationQueue } from '../../core/timing/createAsyncMutationQueue';
import type { CollectionsController } from '../../library/collections/CollectionsController';
import type { LibraryCustomizationController } from '../../library/customization/LibraryCustomizationController';
import type { Off } from '../../native/off';
import type { ProfilesController } from '../profiles/ProfilesController';
import type { LocalReadiness } from '../startup/LocalReadiness';

export const PROVIDER_SYNC_OPERATIONS = [
  'checkProviderSyncCloud',
  'syncProviderClouds',
  'restoreProviderSync',
  'enableProviderSync',
  'disableProviderSync',
  'rotateProviderSyncKey',
  'deleteProviderSyncCloudBackup',
  'createNewProviderSyncBackup',
  'useProviderSyncCloud',
  'replaceProviderSyncCloud',
  'migrateProviderSyncBackup',
  'beginProviderSyncPairing',
  'approveProviderSyncPairing',
  'completeProviderSyncPairing',
  'pollProviderSyncV2PairingCompletion',
  'cancelProviderSyncPairing',
  'resetUnreadableProviderSyncCloudBackup',
  'replaceUnverifiedProviderSyncDeletion',
  'resetAndRecreateProviderSync',
  'resumeProviderSyncRecovery',
  'getProviderSyncSupportDiagnostics',
] as const;

export type ProviderSyncOperations = Record<
  (typeof PROVIDER_SYNC_OPERATIONS)[number],
  (...request: never[]) => Promise<unknown>
>;

export interface ProviderSyncFacts {
  /** Absent until sync has one. */
  providerSyncState?: unknown;
  providerSyncV2State?: unknown;
  lastProviderSyncAt: number | null;
  isProviderSyncing: boolean;
}

/** What the state root needs of provider sync. */
export interface ProviderSync {
  readonly published: PublishedValue<ProviderSyncFacts>;
  /** For the screens. */
  readonly operations: ProviderSyncOperations;
  /** Ends sync on this device; the copy in the cloud stays. */
  clearProviderSyncLocalState(options: { preserveRemoteBackup: true }): Promise<void>;
  /** Begins automatic sync, which ends with the returned function. */
  start(): Off;
}

export type SyncedSettings = Pick<SettingValues, 'providerUserAgent' | 'globalAdditionalEpgUrls'> &
  Pick<SettingsActions, 'applySyncedProviderUserAgent' | 'applySyncedGlobalAdditionalEpgUrls'>;

/** What provider sync is given of the state root. */
export interface ProviderSyncServices {
  getSettings(): SyncedSettings;
  readiness: LocalReadiness;
  profiles: ProfilesController;
  collections: CollectionsController;
  customization: LibraryCustomizationController;
  runProviderMutation: AsyncMutationQueue;
  abortProviderLoads(profileIds: readonly string[]): void;
  clearProfileRuntimeCaches(profileId: string): void;
  clearProviderProfilePersistence(profileId: string): Promise<void>;
  clearProviderSeriesMetadata(profileId: string): Promise<void>;
  deleteProviderEpgForProfile(profileId: string): Promise<void>;
  /** Never to be called inside a provider mutation: the load may wait for one. */
  reloadActiveProvider(profile: ProviderProfile): Promise<void>;
}

export type CreateProviderSync = (services: ProviderSyncServices) => ProviderSync;
