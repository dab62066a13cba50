/*
 * Deletes a backup by putting a marker in its place and only then forgetting the local anchor and
 * keys. How the marker comes about depends on the read: a backup that opens gets one encrypted
 * with its key, one that is already deleted keeps its own, and any other goes through the
 * adapter's discard, if it has one. All three paths return the marker and its kind, from which the
 * pending record is built.
 */
import type { ProviderSyncPendingOperation } from '../../state/providerSync/ProviderSyncPendingOperation';
import {
  blocked,
  type ProviderSyncBlockedReason,
  type ProviderSyncResult,
} from '../../state/providerSync/ProviderSyncResult';
import { pick } from '../formats/jsonChecks';
import { createProviderSyncDeletionMarker, type ProviderSyncEnvelope } from '../formats/ProviderSyncEnvelope';
import { encryptProviderSyncDeletionMarker } from '../formats/providerSyncEncryption';
import { getProviderSyncRemoteObservationId } from '../formats/remoteIdentity';
import { validatesConfirmedDeletionWrite, writeFailure } from './confirmedWrites';
import { assertCurrent, endBlocked, endingInResult, endWith, orBlocked } from './endingInResult';
import type { ProviderSyncCloudBackup, ProviderSyncCloudReadResult } from './ProviderSyncCloudAdapter';
import type { ProviderSyncOperationContext } from './ProviderSyncOperationContext';
import { type ActiveProviderSyncBackup, recoverProviderSyncRemote } from './recoverProviderSyncRemote';

/** What the person has seen of the cloud when they decided. */
export interface ExpectedRemote {
  /**
   * Either expectation may be left out, and one that is undefined is not checked.
   */
  expectedRemoteMutationId?: string;
  expectedRemoteObservationId?: string;
}

interface Deletion {
  marker: ProviderSyncEnvelope;
  deletionKind: NonNullable<ProviderSyncPendingOperation['deletionKind']>;
}

/**
 * Blocked, legacy and empty reads have no mutation id, so they cannot meet an expected one.
 */
export function mutationIdOf(read: ProviderSyncCloudReadResult): string | undefined {
  if (read.status === 'success') return read.envelope.mutationId;
  return read.status === 'historical' ? read.historical.envelope.mutationId : undefined;
}

/** Ends the operation when the cloud is no longer what the person has seen. */
export async function assertExpected(
  {
    crypto,
    expectedRemoteMutationId,
    expectedRemoteObservationId,
  }: ExpectedRemote & Pick<ProviderSyncOperationContext, 'crypto'>,
  read: ProviderSyncCloudReadResult,
): Promise<void> {
  const isExpected =
    (expectedRemoteObservationId === undefined ||
      (await getProviderSyncRemoteObservationId(read, crypto)) === expectedRemoteObservationId) &&
    (expectedRemoteMutationId === undefined || mutationIdOf(read) === expectedRemoteMutationId);
  if (!isExpected) endBlocked('conflict');
}

/** Puts a marker in the place of the backup, then removes the keys from this device. */
export function deleteProviderSyncBackup(
  context: ProviderSyncOperationContext & ExpectedRemote,
): Promise<ProviderSyncResult> {
  return endingInResult<ProviderSyncResult>(async () => {
    const read = await orBlocked('network', () => context.adapter.read());
    assertCurrent(context);
    // An empty cloud ends the operation before the expectations are compared, and local keys and
    // anchor stay as they are.
    if (read.status === 'empty') return { status: 'remoteEmpty' };
    await assertExpected(context, read);
    const { marker, deletionKind } = await markDeleted(context, read);
    assertCurrent(context);
    // Called once for each phase, so both records describe the same marker, but startedAt is taken
    // anew.
    const record = (phase: ProviderSyncPendingOperation['phase']): ProviderSyncPendingOperation => ({
      operation: 'delete',
      phase,
      ...pick(marker, ['vaultId', 'mutationId', 'revision', 'parentRevision', 'parentMutationId']),
      deletionKind,
      startedAt: context.now().toISOString(),
    });
    // The order matters. The first record notes that the cloud has the marker before anything
    // local goes, so a failure halfway still leaves that trace. The last phase is set only once
    // anchor and keys are gone, as isOwnDeletion relies on it.
    await orBlocked('localCommit', async () => {
      await context.setPendingOperation(record('deletionConfirmed'));
      await context.clearAnchor();
      await context.vaultStore.clear();
      // It stays: a later backup of this device may take the marker's place without the key.
      await context.setPendingOperation(record('cleanupConfirmed'));
    });
    return { status: 'deleted', revision: marker.revision };
  });
}

async function markDeleted(
  context: ProviderSyncOperationContext,
  read: Exclude<ProviderSyncCloudReadResult, { status: 'empty' }>,
): Promise<Deletion> {
  if (read.status === 'success') {
    const opened = await recoverProviderSyncRemote(context, read);
    // Nothing is written when the backup is already deleted, but the local cleanup still follows.
    if (opened.status === 'deleted') return { marker: read.envelope, deletionKind: opened.deletionKind };
    if (opened.status === 'active') return writeMarker(context, read, opened);
    return discard(context, read, opened.reason);
  }
  // A blocked read keeps its own reason; historical and legacy ones both become
  // 'migrationAvailable'. The reason is reported only if discarding is not possible.
  return discard(context, read, read.status === 'blocked' ? read.reason : 'migrationAvailable');
}

async function writeMarker(
  context: ProviderSyncOperationContext,
  { envelope: { vaultId, revision, mutationId }, writePermit }: ProviderSyncCloudBackup,
  { vault }: ActiveProviderSyncBackup,
): Promise<Deletion> {
  const { adapter, crypto } = context;
  // The marker continues the chain: over revision 4 it becomes revision 5 with parentRevision 4
  // and that backup's mutation as parent.
  const content = createProviderSyncDeletionMarker({
    vaultId,
    revision: revision + 1,
    parentRevision: revision,
    parentMutationId: mutationId,
    mutationId: context.newMutationId(),
    sourceDeviceId: context.sourceDeviceId,
    createdAt: context.now().toISOString(),
  });
  const marker = await encryptProviderSyncDeletionMarker(content, vault.key, crypto);
  const written = await adapter.write(marker, writePermit).catch((error) => endWith(writeFailure(error)));
  // The answer of the cloud has to match what was sent and open with the key. This comes before
  // the keys are cleared, since the check could not be made afterwards.
  if (!(await validatesConfirmedDeletionWrite(written, marker, vault.key, crypto))) {
    endBlocked('corruptPayload');
  }
  return { marker, deletionKind: 'authenticatedDeletion' };
}

/** Over a backup that this device cannot open; few clouds offer it. */
async function discard(
  context: ProviderSyncOperationContext,
  read: Exclude<ProviderSyncCloudReadResult, { status: 'empty' }>,
  reason: ProviderSyncBlockedReason,
): Promise<Deletion> {
  const { adapter } = context;
  // Both are needed: a permit from this very read and an adapter that offers the discard.
  // Otherwise the operation ends with the reason why the backup did not open.
  if (!read.writePermit || !adapter.discardUnreadable) endWith(blocked(reason));
  const mutationId = context.newMutationId();
  const { envelope, deletionKind } = await adapter
    .discardUnreadable(read.writePermit, {
      mutationId,
      sourceDeviceId: context.sourceDeviceId,
      createdAt: context.now().toISOString(),
    })
    .catch((error) => endWith(writeFailure(error)));
  // The adapter makes this marker and no key is at hand to verify it, so the fresh mutation id has
  // to come back. A marker with another id stems from another change.
  if (
    envelope.state !== 'deleted' ||
    envelope.mutationId !== mutationId ||
    deletionKind !== 'forcedDiscard'
  ) {
    endBlocked('conflict');
  }
  return { marker: envelope, deletionKind };
}
