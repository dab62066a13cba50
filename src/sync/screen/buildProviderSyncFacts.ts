import type { ProviderSyncState } from '../../state/providerSync/ProviderSyncState';
import type { ProviderSyncRuntime } from '../cloud/ProviderSyncRuntime';
import { getAppleProviderSyncActionAvailability } from '../status/getProviderSyncActionAvailability';
import {
  providerSyncAttentionReasonForState,
  providerSyncConnectionStateForState,
} from '../status/providerSyncStatus';

/** What the screen tells of the state, and what it offers in it. */
export function buildProviderSyncFacts(state: ProviderSyncState, runtime: ProviderSyncRuntime) {
  const { status, automaticSyncEnabled } = state;
  const connectionState = providerSyncConnectionStateForState(status);
  const isConnected = connectionState === 'connected';
  const isLoading =
    status.kind === 'loading' || (status.kind === 'unreadable' && status.reason === 'localStateNotReady');
  const available = getAppleProviderSyncActionAvailability({
    state,
    accountConnected: isConnected,
    localStateHydrated: !isLoading,
    pairingAvailable: runtime.pairing !== undefined,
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
    available,
    canAuthorize: runtime.authorize !== undefined && !isConnected,
    canRestore: status.kind === 'remoteChanged' && available.useRemote,
    hasAdvanced:
      available.delete ||
      available.reset ||
      available.resume ||
      available.rotate ||
      available.pairAnotherDevice,
  };
}
