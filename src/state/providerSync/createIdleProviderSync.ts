import { createPublishedValue } from '../../core/publishedValue';
import { blocked } from './ProviderSyncResult';
import type { CreateProviderSync } from './providerSync';

const refuse = async () => blocked('unavailable');
const doNothing = async () => {};

/** For an app without sync: it keeps nothing on the device and refuses what it is asked. */
export const createIdleProviderSync: CreateProviderSync = ({ readiness }) => ({
  published: createPublishedValue({
    providerSyncV2State: null,
    lastProviderSyncAt: null,
    isProviderSyncing: false,
  }),
  operations: {
    checkProviderSyncCloud: refuse,
    syncProviderClouds: refuse,
    enableProviderSync: refuse,
    disableProviderSync: doNothing,
    rotateProviderSyncKey: refuse,
    deleteProviderSyncCloudBackup: refuse,
    createNewProviderSyncBackup: refuse,
    useProviderSyncCloud: refuse,
    replaceProviderSyncCloud: refuse,
    migrateProviderSyncBackup: refuse,
    beginProviderSyncPairing: refuse,
    approveProviderSyncPairing: refuse,
    completeProviderSyncPairing: refuse,
    pollProviderSyncV2PairingCompletion: refuse,
    cancelProviderSyncPairing: doNothing,
    resetUnreadableProviderSyncCloudBackup: refuse,
    replaceUnverifiedProviderSyncDeletion: refuse,
    resetAndRecreateProviderSync: refuse,
    resumeProviderSyncRecovery: refuse,
    getProviderSyncSupportDiagnostics: async () => ({
      stateKind: 'loading',
      automaticSyncEnabled: false,
      attentionReason: null,
      remoteRecordState: 'unknown',
      remoteRevision: null,
      changeTagPresent: false,
      anchorPresent: false,
      anchorRevision: null,
      activeVaultPresent: false,
      stagedVaultPresent: false,
      pendingOperation: null,
      pendingMutationIdHash: null,
      legacyCandidatesPresent: false,
      lastActionKind: null,
    }),
  },
  clearProviderSyncLocalState: doNothing,
  followSettings() {},
  start() {
    readiness.markReady('syncMetadata');
    return () => {};
  },
});
