/*
 * Starts a backup over from local content, whatever the cloud holds. A first write puts a deletion
 * marker in the cloud, and a second one, made with the permit that the marker returned, stores
 * revision 1 under a newly generated vault. The new vault and a pending record are staged before
 * the first write, and the record moves to "markerConfirmed" between the two, so that a reset cut
 * off at either point can be taken up again. The marker helpers are exported because resuming a
 * reset repeats the same steps.
 */
import type { ProviderSyncPendingOperation } from '../../state/providerSync/ProviderSyncPendingOperation';
import { blocked, type ProviderSyncResult } from '../../state/providerSync/ProviderSyncResult';
import { readValidLocalSource } from './compareWithBackup';
import { resetWriteFailure } from './confirmedWrites';
import { createFirstSnapshot } from './createProviderSyncBackup';
import { assertExpected, type ExpectedRemote, mutationIdOf } from './deleteProviderSyncBackup';
import { assertCurrent, endBlocked, endingInResult, endWith, orBlocked } from './endingInResult';
import { generateProviderSyncVault } from './generateProviderSyncVault';
import type { ProviderSyncCloudReadResult, ProviderSyncCloudWriteResult } from './ProviderSyncCloudAdapter';
import type { ProviderSyncOperationContext } from './ProviderSyncOperationContext';
import { envelopeOf } from './recoverProviderSyncRemote';
import { dropPendingRevision, stageRevision, writeRevision } from './writeRevision';

/**
 * The marker's id is mandatory here, since it alone tells this reset's marker from another one.
 */
type ResetRecord = ProviderSyncPendingOperation & { markerMutationId: string };

/**
 * A historical backup counts too: its envelope also has a revision that the record can name as
 * parent.
 */
const isBackup = (read: ProviderSyncCloudReadResult) =>
  read.status === 'success' || read.status === 'historical';

/** The marker of this very reset, which needs no key to be believed. */
export function isResetMarker(
  { envelope, deletionKind }: Pick<ProviderSyncCloudWriteResult, 'envelope' | 'deletionKind'>,
  markerMutationId: string,
): boolean {
  return (
    envelope.state === 'deleted' &&
    envelope.mutationId === markerMutationId &&
    deletionKind === 'forcedDiscard'
  );
}

/** Puts the reset's marker over whatever the cloud holds. Only a cloud that offers it can be reset. */
export async function discardForReset(
  context: ProviderSyncOperationContext,
  read: ProviderSyncCloudReadResult,
  record: ResetRecord,
): Promise<ProviderSyncCloudWriteResult> {
  const { writePermit } = read;
  if (!writePermit || !context.adapter.discardUnreadable) return endBlocked('unavailable');
  return context.adapter
    .discardUnreadable(writePermit, {
      mutationId: record.markerMutationId,
      sourceDeviceId: context.sourceDeviceId,
      createdAt: record.startedAt,
    })
    .catch(async (error) => {
      // Only a conflict drops the record and the staged key. After any other failure the marker
      // may or may not have arrived, so both stay for a resume to find out.
      const failure = resetWriteFailure(error);
      if (failure.reason === 'conflict') {
        await orBlocked('localCommit', () => dropPendingRevision(context, { vault: record, isStaged: true }));
      }
      return endWith(failure);
    });
}

/** Discards whatever the cloud holds, readable or not, and starts a new backup from what is here. */
export function resetAndRecreateProviderSyncFromLocal(
  context: ProviderSyncOperationContext & ExpectedRemote,
): Promise<ProviderSyncResult> {
  return endingInResult<ProviderSyncResult>(async () => {
    // Local content is read first, so that nothing in the cloud is discarded when there is nothing
    // valid to replace it with.
    const local = await orBlocked('localStateNotReady', () => readValidLocalSource(context));
    assertCurrent(context);
    const read = await orBlocked('network', () => context.adapter.read());
    assertCurrent(context);
    await assertExpected(context, read);
    // Decided before a key is generated or staged, so a refusal leaves no record behind.
    if (!read.writePermit || !context.adapter.discardUnreadable) {
      return blocked(read.status === 'blocked' ? read.reason : 'unavailable');
    }

    const vault = await generateProviderSyncVault(context.crypto);
    // Two ids are drawn, one for the marker and one for the backup after it. The count starts
    // again: over a backup at revision 7 the record has revision 1 and parentRevision 7, and over
    // an empty cloud parentRevision 0. The parent fields let a resume check that the cloud is
    // still as it was read here.
    const record: ResetRecord = {
      operation: 'reset',
      phase: 'prepared',
      vaultId: vault.vaultId,
      markerMutationId: context.newMutationId(),
      mutationId: context.newMutationId(),
      revision: 1,
      parentRevision: isBackup(read) ? envelopeOf(read).revision : 0,
      parentMutationId: mutationIdOf(read) ?? null,
      startedAt: context.now().toISOString(),
    };
    await stageRevision(context, vault, record);
    const marker = await discardForReset(context, read, record);
    if (!isResetMarker(marker, record.markerMutationId)) return blocked('conflict');
    const confirmed: ResetRecord = { ...record, phase: 'markerConfirmed' };
    // Stored before the second write: from this phase on, a resume looks for the marker but does
    // not write it again.
    await orBlocked('localCommit', () => context.setPendingOperation(confirmed));
    assertCurrent(context);
    // The permit has to come from the marker, because the one in the first read belongs to the
    // state that the marker has replaced.
    await writeRevision(context, {
      snapshot: createFirstSnapshot(local.source, vault, {
        mutationId: record.mutationId,
        sourceDeviceId: context.sourceDeviceId,
        createdAt: context.now().toISOString(),
      }),
      vault,
      isStaged: true,
      permit: marker.writePermit,
      record: confirmed,
      digests: local.digests,
      classify: resetWriteFailure,
    });
    return { status: 'created', revision: 1 };
  });
}
