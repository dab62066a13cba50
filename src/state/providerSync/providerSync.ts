import type { PublishedValue } from '../../library/publishedValue';
import type { Off } from '../../native/off';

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
