export type ProviderSyncBlockedReason =
  | 'accountUnavailable'
  | 'authenticationFailed'
  | 'cloudDeleted'
  | 'conflict'
  | 'corruptPayload'
  | 'differentBackup'
  | 'forcedDiscard'
  | 'icloudSettling'
  | 'keyRotationRequired'
  | 'localCommit'
  | 'localStateNotReady'
  | 'migrationAvailable'
  | 'migrationFailed'
  | 'missingPairing'
  | 'network'
  | 'pairingExpired'
  | 'pairingFailed'
  | 'payloadTooLarge'
  | 'quotaBlocked'
  | 'recoveryVerificationFailed'
  | 'serviceNotEnabled'
  | 'staleOperation'
  | 'tooManyAttempts'
  | 'unavailable'
  | 'unsupportedFormat'
  | 'unsupportedLegacy'
  | 'unverifiedDeletion'
  | 'wrongVaultKey';

/** An expected failure. Operations give it; they never throw it. */
export interface ProviderSyncBlocked {
  status: 'blocked';
  reason: ProviderSyncBlockedReason;
  retryAfterSeconds?: number;
}

/** The outcome of any operation. `revision` is the one of the cloud that this device agrees with afterwards. */
export type ProviderSyncResult =
  | {
      status:
        | 'uploaded'
        | 'downloaded'
        | 'upToDate'
        | 'migrated'
        | 'rotated'
        | 'created'
        | 'deleted'
        | 'pairingSuccessful';
      revision: number;
    }
  | { status: 'recoveryVerified' | 'remoteEmpty' }
  /** Applied here but not uploaded, since a provider still lacks its login. */
  | { status: 'legacyRestored'; requiresCredentials: true }
  | { status: 'pairingCode'; sessionId: string; code: string; expiresAt: number }
  | { status: 'pairingApproved' | 'pairingPending'; sessionId: string; expiresAt: number }
  | { status: 'temporaryError'; reason: 'unavailable' }
  | ProviderSyncBlocked;

export function blocked(reason: ProviderSyncBlockedReason): ProviderSyncBlocked {
  return { status: 'blocked', reason };
}
