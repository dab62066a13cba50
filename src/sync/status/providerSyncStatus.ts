/*
 * Translates a sync status into the other vocabularies that describe it: a blocked reason, an
 * attention reason, a connection state and a remote state. All of it is pure mapping over the
 * status kind. The attention reason is found in two steps, first the reason a status tells and
 * then whether the list of attention reasons has it. The initial state lives here too and starts
 * at loading, with automatic sync off.
 */
import type { ProviderSyncBlockedReason } from '../../state/providerSync/ProviderSyncResult';
import type {
  ProviderSyncConnectionState,
  ProviderSyncRemoteState,
  ProviderSyncState,
  ProviderSyncStatus,
} from '../../state/providerSync/ProviderSyncState';

/** What asks for the person and not for patience. */
const ATTENTION_REASONS = [
  'icloudSettling',
  'migrationAvailable',
  'migrationFailed',
  'missingPairing',
  'wrongVaultKey',
  'differentBackup',
  'unsupportedFormat',
  'authenticationFailed',
  'corruptPayload',
  'conflict',
  'payloadTooLarge',
  'accountUnavailable',
  'quotaBlocked',
  'unverifiedDeletion',
  'recoveryVerificationFailed',
] as const satisfies ProviderSyncBlockedReason[];

/**
 * Taken from the list itself, so the type and the check at run time cannot drift apart.
 */
export type ProviderSyncAttentionReason = (typeof ATTENTION_REASONS)[number];

/**
 * Accepts any value, so the null of a status without a reason can be passed in and simply gives
 * false.
 */
export function isProviderSyncAttentionReason(value: unknown): value is ProviderSyncAttentionReason {
  return (ATTENTION_REASONS as readonly unknown[]).includes(value);
}

export function initialAppleProviderSyncState(): ProviderSyncState {
  return {
    status: { kind: 'loading' },
    automaticSyncEnabled: false,
    operationInProgress: null,
    lastAction: null,
  };
}

/** The reason that a status tells, whether or not it calls for attention. */
export function reasonOfStatus(status: ProviderSyncStatus): ProviderSyncBlockedReason | null {
  switch (status.kind) {
    case 'conflict':
      return 'conflict';
    case 'needsPairing':
    case 'unreadable':
    case 'temporaryError':
      return status.reason;
    case 'accountUnavailable':
      return 'accountUnavailable';
    case 'legacy':
      return 'migrationAvailable';
    case 'deleted':
      return reasonOfDeletion(status.deletionKind);
    // Kinds such as ready, empty and remoteChanged have no blocked reason to tell.
    default:
      return null;
  }
}

/** How a deleted backup is told. */
export function reasonOfDeletion(
  kind: string | undefined,
): 'forcedDiscard' | 'unverifiedDeletion' | 'cloudDeleted' {
  // Any other kind, undefined and 'authenticatedDeletion' included, is told as 'cloudDeleted'.
  return kind === 'forcedDiscard' || kind === 'unverifiedDeletion' ? kind : 'cloudDeleted';
}

export function providerSyncAttentionReasonForState(
  status: ProviderSyncStatus,
): ProviderSyncAttentionReason | null {
  // A temporaryError with 'network' has a reason that is not in the list and gives null, while one
  // with 'icloudSettling' gives that reason.
  const reason = reasonOfStatus(status);
  return isProviderSyncAttentionReason(reason) ? reason : null;
}

export function providerSyncConnectionStateForState(status: ProviderSyncStatus): ProviderSyncConnectionState {
  switch (status.kind) {
    case 'accountUnavailable':
      return status.accountState;
    case 'temporaryError':
      // A service that is not enabled says nothing against the account, so the connection still
      // counts as connected.
      if (status.reason === 'serviceNotEnabled') return 'connected';
      return status.reason === 'icloudSettling' ? 'temporarilyUnavailable' : 'unavailable';
    case 'loading':
      return 'couldNotDetermine';
    // The other kinds come from an account that was reachable, even if its backup cannot be read.
    default:
      return 'connected';
  }
}

export function providerSyncRemoteStateForState(status: ProviderSyncStatus): ProviderSyncRemoteState {
  // There is no default, so a kind added to the union needs a case of its own here, or nothing
  // would be returned.
  switch (status.kind) {
    case 'empty':
      return { status: 'empty' };
    case 'ready':
    case 'remoteChanged':
      return { status: 'authenticatedReadable', format: 'final-v5', revision: status.revision };
    case 'conflict':
      return { status: 'authenticatedReadable', format: 'final-v5', revision: status.remoteRevision };
    case 'needsPairing':
      return { status: 'encryptedDetected', format: 'final-v5', reason: status.reason };
    case 'legacy':
      return { status: 'migrationAvailable', format: status.format };
    case 'deleted':
      // An unverified deletion is a blockage and not a deletion, because the backup may not be
      // treated as gone on its word.
      return status.deletionKind === 'unverifiedDeletion'
        ? { status: 'blocked', reason: 'unverifiedDeletion' }
        : { status: 'deleted', deletionKind: status.deletionKind };
    case 'accountUnavailable':
      return { status: 'blocked', reason: 'accountUnavailable' };
    case 'temporaryError':
    case 'unreadable':
      return { status: 'blocked', reason: status.reason };
    // An unfinished operation has no reason of its own in the status, so it borrows this one.
    case 'pendingCommit':
      return { status: 'blocked', reason: 'recoveryVerificationFailed' };
    case 'loading':
      return { status: 'blocked', reason: 'localStateNotReady' };
  }
}
