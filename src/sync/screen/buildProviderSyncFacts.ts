import type { ProviderSyncState } from '../../state/providerSync/ProviderSyncState';
import type { ProviderSyncRuntime } from '../cloud/ProviderSyncRuntime';
import { getAppleProviderSyncActionAvailability } from '../status/getProviderSyncActionAvailability';
import {
  providerSyncAttentionReasonForState,
  providerSyncConnectionStateForState,
} from '../status/providerSyncStatus';

/** What the screen tells of the state, and what it offers in it. */
export function buildProviderSyncFacts(
  state: ProviderSyncState,
  runtime: Pick<ProviderSyncRuntime, 'adapter' | 'authorize' | 'pairing'>,
) {
  const { status, automaticSyncEnabled } = state;
  const connectionState = providerSyncConnectionStateForState(status);
  const isConnected = connectionState === 'connected';
  const isLoading =
    status.kind === 'loading' || (status.kind === 'unreadable' && status.reason === 'localStateNotReady');
  const pairingAvailable = runtime.pairing !== undefined;
  const available = getAppleProviderSyncActionAvailability({
    state,
    accountConnected: isConnected,
    localStateHydrated: !isLoading,
    pairingAvailable,
    resetAvailable: runtime.adapter.discardUnreadable !== undefined,
  });
  const hasBackup = status.kind !== 'empty' && status.kind !== 'deleted';
  const isPaused = status.kind === 'pendingCommit' || providerSyncAttentionReasonForState(status) !== null;
  const automaticStatus: 'off' | 'paused' | 'enabled' =
    !automaticSyncEnabled || !hasBackup ? 'off' : isPaused ? 'paused' : 'enabled';
  return {
    status,
    connectionState,
    automaticSyncEnabled,
    automaticStatus,
    offers: {
      connectVisible: runtime.authorize !== undefined && !isConnected,
      syncVisible: available.syncNow,
      checkVisible: available.check,
      createBackupVisible: available.create,
      restoreVisible: status.kind === 'remoteChanged' && available.useRemote,
      migrationAvailable: available.migrate,
      pairingAvailable,
      pairThisDeviceVisible: available.pairThisDevice,
      pairAnotherDeviceVisible: available.pairAnotherDevice,
      automaticSyncVisible: available.manageAutomatic,
      conflictVisible: status.kind === 'conflict',
      advancedVisible:
        available.delete ||
        available.reset ||
        available.resume ||
        available.rotate ||
        available.pairAnotherDevice,
      rotateVisible: available.rotate,
      resetEligible: available.reset,
      resumeVisible: available.resume,
      deleteVisible: available.delete,
    },
  };
}
