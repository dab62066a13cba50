/*
 * Describes the cloud's backup from its outer envelope and, for pairing, goes one step further and
 * opens it. The first function needs only the adapter and the crypto module and changes nothing in
 * the cloud. The second builds on its result, turns away whatever is not an active encrypted
 * backup, and passes the same read on, so that the description and the opened backup belong
 * together.
 */
import type { ProviderSyncDeletionKind } from '../../state/providerSync/ProviderSyncPendingOperation';
import { blocked, type ProviderSyncBlocked } from '../../state/providerSync/ProviderSyncResult';
import type { ProviderSyncFormat } from '../formats/historicalEnvelope';
import type { ProviderSyncVault } from '../local/providerSyncVaultStore';
import { endingInResult, orBlocked } from './endingInResult';
import type { ProviderSyncOperationContext } from './ProviderSyncOperationContext';
import {
  envelopeOf,
  getRemoteIdentity,
  openActiveBackup,
  type ProviderSyncEncryptedRead,
  stateOf,
} from './recoverProviderSyncRemote';

/** What the cloud holds, as far as it can be told without a key. */
export type ProviderSyncOuterBackup =
  | ProviderSyncBlocked
  | { status: 'empty' | 'legacy' }
  | {
      status: 'encrypted';
      format: ProviderSyncFormat;
      remoteIdentity: string;
      vaultId: string;
      revision: number;
      state: 'active' | 'deleted';
      deletionKind?: ProviderSyncDeletionKind;
      /**
       * Kept so that a later step can open exactly what was described, without reading the cloud
       * again.
       */
      read: ProviderSyncEncryptedRead;
    };

export function readProviderSyncOuterBackup({
  adapter,
  crypto,
}: Pick<ProviderSyncOperationContext, 'adapter' | 'crypto'>): Promise<ProviderSyncOuterBackup> {
  return endingInResult<ProviderSyncOuterBackup>(async () => {
    const read = await orBlocked('network', () => adapter.read());
    if (read.status === 'blocked') return blocked(read.reason);
    // These two have no envelope to take an id or revision from, so they leave before envelopeOf.
    if (read.status === 'empty' || read.status === 'legacy') return { status: read.status };
    const { vaultId, revision } = envelopeOf(read);
    // Only a current envelope can bring a deletion kind; for a historical one the member is left
    // out.
    const deletionKind = read.status === 'success' ? read.deletionKind : undefined;
    return {
      status: 'encrypted',
      format: read.status === 'historical' ? read.historical.variant : 'final-v5',
      remoteIdentity: await getRemoteIdentity(read, crypto),
      vaultId,
      revision,
      state: stateOf(read),
      ...(deletionKind && { deletionKind }),
      read,
    };
  });
}

export type ProviderSyncPairingSource =
  | ProviderSyncBlocked
  | { status: 'verified'; remoteIdentity: string; format: ProviderSyncFormat; vault: ProviderSyncVault };

/** Proves that this device opens the backup with the key that it is about to hand over. */
export function verifyProviderSyncPairingSource(
  context: ProviderSyncOperationContext,
): Promise<ProviderSyncPairingSource> {
  return endingInResult<ProviderSyncPairingSource>(async () => {
    const backup = await readProviderSyncOuterBackup(context);
    if (backup.status === 'blocked') return backup;
    // An empty cloud gets this reason too, not only a legacy one.
    if (backup.status !== 'encrypted') return blocked('migrationAvailable');
    const { remoteIdentity, format, state, deletionKind, read } = backup;
    if (state === 'deleted') {
      return blocked(deletionKind === 'forcedDiscard' ? 'forcedDiscard' : 'cloudDeleted');
    }
    // A backup that does not open ends the operation inside this call, so 'verified' is reached
    // only with a vault that has opened it.
    const { vault } = await openActiveBackup(context, read);
    return { status: 'verified', remoteIdentity, format, vault };
  });
}
