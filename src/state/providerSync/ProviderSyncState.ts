import type { ProviderSyncDeletionKind, ProviderSyncPendingOperation } from './ProviderSyncPendingOperation';
import type { ProviderSyncBlockedReason, ProviderSyncResult } from './ProviderSyncResult';

export type ProviderSyncActionKind =
  | 'check'
  | 'sync'
  | 'useRemote'
  | 'useLocal'
  | 'enable'
  | 'disable'
  | 'rotate'
  | 'delete'
  | 'create'
  | 'migrate'
  | 'pair'
  | 'reset'
  | 'resume';

export type ProviderSyncConnectionState =
  | 'connected'
  | 'disconnected'
  | 'misconfigured'
  | 'unavailable'
  | 'temporarilyUnavailable'
  | 'couldNotDetermine'
  | 'noAccount';

/** The forms in which earlier versions encrypted a backup. */
export type HistoricalProviderSyncVariant = 'draft-v4-a' | 'draft-v4-b' | 'legacy-v5-kvs';

/** Names the cloud's exact state as it was read; absent when it could not be computed. */
interface Observed {
  observationId?: string;
}

interface RemoteRevision extends Observed {
  remoteRevision: number;
  remoteMutationId: string;
}

export type ProviderSyncStatus =
  | { kind: 'loading' }
  | {
      kind: 'temporaryError';
      reason: 'icloudSettling' | 'unavailable' | 'network' | 'quotaBlocked' | 'serviceNotEnabled';
    }
  | { kind: 'accountUnavailable'; accountState: ProviderSyncConnectionState }
  | { kind: 'pendingCommit'; pending: ProviderSyncPendingOperation }
  | ({ kind: 'empty' } & Observed)
  | ({ kind: 'legacy'; format: 'legacy' | HistoricalProviderSyncVariant } & Observed)
  | ({ kind: 'deleted'; deletionKind: ProviderSyncDeletionKind } & RemoteRevision)
  | ({ kind: 'needsPairing'; reason: 'missingPairing' | 'wrongVaultKey' } & RemoteRevision)
  | ({ kind: 'unreadable'; reason: ProviderSyncBlockedReason; stagedKeyPresent: boolean } & Observed)
  | ({
      kind: 'conflict';
      localDigest: string;
      remoteDigest: string;
      anchorStatus: 'stale' | 'missing';
      /** Where nothing but the login of these is in question. */
      askedProviders?: readonly string[];
    } & RemoteRevision)
  | ({ kind: 'remoteChanged' | 'ready'; revision: number; remoteMutationId: string } & Observed);

export interface ProviderSyncState {
  /** As last observed. */
  status: ProviderSyncStatus;
  automaticSyncEnabled: boolean;
  operationInProgress: ProviderSyncActionKind | null;
  lastAction: { kind: ProviderSyncActionKind; result: ProviderSyncResult } | null;
}

/** What the cloud holds, as seen from this device. */
export type ProviderSyncRemoteState =
  | { status: 'empty' }
  | { status: 'authenticatedReadable'; format: 'final-v5'; revision: number }
  | { status: 'encryptedDetected'; format: 'final-v5'; reason: 'missingPairing' | 'wrongVaultKey' }
  | { status: 'migrationAvailable'; format: 'legacy' | HistoricalProviderSyncVariant }
  | { status: 'deleted'; deletionKind: 'authenticatedDeletion' | 'forcedDiscard' }
  | { status: 'blocked'; reason: ProviderSyncBlockedReason };

/** For support: presence, revisions and words, never a key, an id or content. */
export interface ProviderSyncDiagnostics {
  stateKind: ProviderSyncStatus['kind'];
  automaticSyncEnabled: boolean;
  attentionReason: ProviderSyncBlockedReason | null;
  remoteRecordState: string;
  remoteRevision: number | null;
  changeTagPresent: boolean;
  anchorPresent: boolean;
  anchorRevision: number | null;
  activeVaultPresent: boolean;
  stagedVaultPresent: boolean;
  pendingOperation: ProviderSyncPendingOperation['operation'] | null;
  pendingMutationIdHash: string | null;
  legacyCandidatesPresent: boolean;
  lastActionKind: ProviderSyncActionKind | null;
}
