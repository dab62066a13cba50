/*
 * Starts a new chain at revision 1 from local content, once the cloud is known to be empty or to
 * hold a marker whose deletion can be accounted for. The cloud is read and judged first, then the
 * local data, and only then is a key chosen or taken over from an interrupted try. The key and the
 * pending record are staged before anything is sent, because the next try looks for both. A step
 * that cannot go on throws, and endingInResult turns that into the result.
 */
import type { ProviderSyncPendingOperation } from '../../state/providerSync/ProviderSyncPendingOperation';
import { blocked, type ProviderSyncResult } from '../../state/providerSync/ProviderSyncResult';
import type { ProviderSyncSource } from '../formats/ProviderSyncSource';
import { createProviderSyncSnapshot } from '../formats/providerSyncSnapshot';
import type { ProviderSyncVault } from '../local/providerSyncVaultStore';
import { readValidLocalSource } from './compareWithBackup';
import { assertCurrent, endBlocked, endingInResult, endWith, orBlocked } from './endingInResult';
import { generateProviderSyncVault } from './generateProviderSyncVault';
import type { ProviderSyncCloudBackup, ProviderSyncCloudReadResult } from './ProviderSyncCloudAdapter';
import type { ProviderSyncOperationContext } from './ProviderSyncOperationContext';
import { recoverProviderSyncRemote } from './recoverProviderSyncRemote';
import { stageRevision, writeRevision } from './writeRevision';

/** The record says that this device wrote the marker itself, and need not prove it with a key that is gone. */
export function isOwnDeletion(
  record: ProviderSyncPendingOperation | null,
  { envelope }: ProviderSyncCloudBackup,
): boolean {
  // Only the last phase counts, the one that deleteProviderSyncBackup records after it has cleared
  // the keys. Before that phase the marker still has to be opened with the key. Without a record
  // the first comparison already fails.
  return (
    record?.operation === 'delete' &&
    record.phase === 'cleanupConfirmed' &&
    record.vaultId === envelope.vaultId &&
    record.mutationId === envelope.mutationId &&
    record.revision === envelope.revision
  );
}

/** The first revision of a new chain. */
export function createFirstSnapshot(
  source: ProviderSyncSource,
  { vaultId }: ProviderSyncVault,
  change: { mutationId: string; sourceDeviceId: string; createdAt: string },
) {
  // The parents stay null even when a deletion marker is being replaced; the link to the marker is
  // kept in the pending record alone.
  return createProviderSyncSnapshot({
    ...source,
    ...change,
    vaultId,
    revision: 1,
    parentRevision: null,
    parentMutationId: null,
    tombstones: [],
  });
}

/** Starts a backup from what is here, under a new key. The cloud has to be empty, or the old backup deleted. */
export function createProviderSyncBackupAfterDeletion(
  context: ProviderSyncOperationContext & { initialRead?: ProviderSyncCloudReadResult },
): Promise<ProviderSyncResult> {
  return endingInResult<ProviderSyncResult>(async () => {
    // A caller that has already read the cloud can hand that read over, and its write permit is
    // then the one used below.
    const read = context.initialRead ?? (await orBlocked('network', () => context.adapter.read()));
    assertCurrent(context);
    if (read.status === 'blocked') return blocked(read.reason);
    if (read.status === 'historical') return blocked('migrationAvailable');
    if (read.status === 'legacy') return blocked('unsupportedLegacy');
    // The refusals above leave only an empty cloud or a readable envelope, so no marker means
    // empty from here on.
    const marker = read.status === 'success' ? read : undefined;
    if (marker?.envelope.state === 'active') return blocked('conflict');
    if (marker) await assertDeleted(context, marker);

    const local = await orBlocked('localCommit', () => readValidLocalSource(context));
    assertCurrent(context);
    // Null stands for an empty cloud, so a try begun against an empty cloud is not taken up again
    // over a marker.
    const parentMutationId = marker?.envelope.mutationId ?? null;
    const earlier = await orBlocked('localCommit', () => readEarlierTry(context, parentMutationId));
    const vault = earlier?.vault ?? (await generateProviderSyncVault(context.crypto));
    const snapshot = createFirstSnapshot(local.source, vault, {
      mutationId: earlier?.mutationId ?? context.newMutationId(),
      sourceDeviceId: context.sourceDeviceId,
      createdAt: context.now().toISOString(),
    });
    assertCurrent(context);
    // Every other kind, a missing one too, counts as authenticated: assertDeleted has let it pass
    // through the device's own record or by opening it.
    const deletionKind = marker?.deletionKind === 'forcedDiscard' ? 'forcedDiscard' : 'authenticatedDeletion';
    // Over a marker of revision 7 the record says revision 1 with parentRevision 7, while the
    // snapshot itself has no parent. For an empty cloud parentRevision is 0.
    const record: ProviderSyncPendingOperation = {
      operation: 'create',
      phase: 'prepared',
      vaultId: vault.vaultId,
      mutationId: snapshot.mutationId,
      revision: 1,
      parentRevision: marker?.envelope.revision ?? 0,
      parentMutationId,
      ...(marker && { deletionKind }),
      startedAt: snapshot.createdAt,
    };
    await stageRevision(context, vault, record);
    await writeRevision(context, {
      snapshot,
      vault,
      isStaged: true,
      permit: read.writePermit,
      record,
      digests: local.digests,
    });
    assertCurrent(context);
    return { status: 'created', revision: 1 };
  });
}

/** What it has sent may still be on its way. Whichever arrives, this device has to have the key. */
async function readEarlierTry(
  { getPendingOperation, vaultStore }: ProviderSyncOperationContext,
  parentMutationId: string | null,
): Promise<{ vault: ProviderSyncVault; mutationId: string } | null> {
  const record = await getPendingOperation();
  // A record that names another parent belongs to a try against a different cloud state, so its
  // key and mutation id are not used again.
  const isSame = record?.operation === 'create' && record.parentMutationId === parentMutationId;
  const vault = isSame && (await vaultStore.readStaged(record.vaultId));
  return vault ? { vault, mutationId: record.mutationId } : null;
}

async function assertDeleted(
  context: ProviderSyncOperationContext,
  marker: ProviderSyncCloudBackup,
): Promise<void> {
  // The record is read before the kind is looked at, so a failure here ends the operation even for
  // a forced discard.
  const record = await orBlocked('localCommit', () => context.getPendingOperation());
  if (marker.deletionKind === 'forcedDiscard' || isOwnDeletion(record, marker)) return;
  const recovered = await recoverProviderSyncRemote(context, marker);
  if (recovered.status === 'blocked') endWith(recovered);
  if (recovered.status !== 'deleted') endBlocked('conflict');
}
