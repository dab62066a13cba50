/*
 * Condenses the sync state and what this device has stored into one flat report. The anchor, the
 * two vault readings and the pending operation are fetched side by side, and each falls back to
 * null by itself, so a store that fails costs its own fields and not the whole report. Vault keys
 * are told as present or absent, and a pending mutation id as a shortened digest.
 */
import type {
  ProviderSyncDiagnostics,
  ProviderSyncState,
  ProviderSyncStatus,
} from '../../state/providerSync/ProviderSyncState';
import type { ProviderSyncOperationContext } from '../operations/ProviderSyncOperationContext';
import { providerSyncAttentionReasonForState } from './providerSyncStatus';

/**
 * Kinds without an entry, such as loading and temporaryError, come out as 'unknown'. A deleted
 * backup is told by its deletionKind before this table is asked.
 */
const RECORD_STATES: Partial<Record<ProviderSyncStatus['kind'], string>> = {
  ready: 'active',
  remoteChanged: 'active',
  conflict: 'active',
  needsPairing: 'active',
  empty: 'empty',
  legacy: 'legacy',
  unreadable: 'unreadable',
  pendingCommit: 'pendingCommit',
};

function remoteRevisionOf(status: ProviderSyncStatus): number | null {
  if ('revision' in status) return status.revision;
  if ('remoteRevision' in status) return status.remoteRevision;
  return status.kind === 'pendingCommit' ? status.pending.revision : null;
}

const orNull = <T>(reading: Promise<T | null>) => reading.catch(() => null);

/** What cannot be read counts as absent. */
export async function buildAppleProviderSyncDiagnostics({
  state,
  crypto,
  getAnchor,
  getPendingOperation,
  vaultStore,
}: { state: ProviderSyncState } & Pick<
  ProviderSyncOperationContext,
  'crypto' | 'getAnchor' | 'getPendingOperation' | 'vaultStore'
>): Promise<ProviderSyncDiagnostics> {
  const { status, automaticSyncEnabled, lastAction } = state;
  const [anchor, active, staged, pending] = await Promise.all([
    orNull(getAnchor()),
    orNull(vaultStore.read()),
    orNull(vaultStore.readStaged()),
    orNull(getPendingOperation()),
  ]);
  // Fills attentionReason when the status has none of its own: a ready status after a sync blocked
  // by 'network' reports 'network', while a conflict status still reports 'conflict'.
  const lastReason = lastAction?.result.status === 'blocked' ? lastAction.result.reason : null;
  return {
    stateKind: status.kind,
    automaticSyncEnabled,
    attentionReason: providerSyncAttentionReasonForState(status) ?? lastReason,
    remoteRecordState:
      status.kind === 'deleted' ? status.deletionKind : (RECORD_STATES[status.kind] ?? 'unknown'),
    remoteRevision: remoteRevisionOf(status),
    // Only other clouds have them.
    changeTagPresent: false,
    anchorPresent: anchor !== null,
    anchorRevision: anchor?.revision ?? null,
    activeVaultPresent: active !== null,
    stagedVaultPresent: staged !== null,
    pendingOperation: pending?.operation ?? null,
    pendingMutationIdHash: pending && (await crypto.digest(pending.mutationId)).slice(0, 16),
    legacyCandidatesPresent: false,
    lastActionKind: lastAction?.kind ?? null,
  };
}
