/*
 * Moves the backup to a new key without changing its content. The cloud is read and opened, and
 * the local anchor is checked against it; then the content is wrapped as the next revision under a
 * generated vault, staged together with a pending record, and written with the permit of that same
 * read. Staging has to come first, since otherwise an interruption after the write could leave a
 * backup whose key is lost. The snapshot builder is exported so that a resumed rotation creates
 * its revision in the same way.
 */
import type { ProviderSyncPendingOperation } from '../../state/providerSync/ProviderSyncPendingOperation';
import { blocked, type ProviderSyncResult } from '../../state/providerSync/ProviderSyncResult';
import { digestContent } from '../formats/contentDigest';
import type { ProviderSyncSnapshot } from '../formats/ProviderSyncSource';
import { createProviderSyncSnapshot } from '../formats/providerSyncSnapshot';
import type { ProviderSyncVault } from '../local/providerSyncVaultStore';
import { agreementWith } from './compareWithBackup';
import { assertCurrent, endingInResult, orBlocked } from './endingInResult';
import { generateProviderSyncVault } from './generateProviderSyncVault';
import type { ProviderSyncOperationContext } from './ProviderSyncOperationContext';
import { openActiveBackup } from './recoverProviderSyncRemote';
import { stageRevision, writeRevision } from './writeRevision';

/** The cloud's content, unchanged, as the next revision under another key. */
export function createRotatedSnapshot(
  previous: ProviderSyncSnapshot,
  { vaultId }: ProviderSyncVault,
  change: { mutationId: string; sourceDeviceId: string; createdAt: string },
): ProviderSyncSnapshot {
  // The order of the spreads matters: the old snapshot comes first, so that its id, device, time
  // and vault are replaced. From revision 4 this makes revision 5 with parentRevision 4.
  return createProviderSyncSnapshot({
    ...previous,
    ...change,
    vaultId,
    revision: previous.revision + 1,
    parentRevision: previous.revision,
    parentMutationId: previous.mutationId,
  });
}

/** Encrypts the backup under a new key, which only this device has: all others have to pair again. */
export function rotateProviderSyncVault(context: ProviderSyncOperationContext): Promise<ProviderSyncResult> {
  return endingInResult<ProviderSyncResult>(async () => {
    const read = await orBlocked('network', () => context.adapter.read());
    assertCurrent(context);
    // Only a current backup can be rotated. The other states end here, before a key is generated
    // or anything is staged.
    if (read.status === 'blocked') return blocked(read.reason);
    if (read.status === 'empty') return { status: 'remoteEmpty' };
    if (read.status === 'historical') return blocked('migrationAvailable');
    if (read.status === 'legacy') return blocked('unsupportedLegacy');
    const { snapshot: previous } = await openActiveBackup(context, read);
    assertCurrent(context);
    const anchor = await orBlocked('localCommit', () => context.getAnchor());
    // An anchor at the new revision would claim content that was never taken over: another device has written since, or
    // only the key has arrived.
    const isAgreed = agreementWith(anchor, previous.vaultId)?.mutationId === previous.mutationId;
    // A missing anchor or one for another vault does not stop the rotation, because neither claims
    // an agreement that could be wrong.
    if (anchor?.vaultId === previous.vaultId && !isAgreed) return blocked('conflict');

    const vault = await generateProviderSyncVault(context.crypto);
    const snapshot = createRotatedSnapshot(previous, vault, {
      mutationId: context.newMutationId(),
      sourceDeviceId: context.sourceDeviceId,
      createdAt: context.now().toISOString(),
    });
    // Digests of the cloud's content, not of the local source, so that local changes still differ
    // from the anchor and get uploaded later.
    const digests = await orBlocked('localCommit', () => digestContent(snapshot, context.crypto));
    assertCurrent(context);
    // The id and time are those of the snapshot, so a resume that builds it again from the same
    // parent gives it the same ones.
    const record: ProviderSyncPendingOperation = {
      operation: 'rotation',
      phase: 'prepared',
      vaultId: vault.vaultId,
      mutationId: snapshot.mutationId,
      revision: snapshot.revision,
      parentRevision: previous.revision,
      parentMutationId: previous.mutationId,
      startedAt: snapshot.createdAt,
    };
    // From here on an interruption leaves both the key and the record, which is what a resume
    // needs to finish.
    await stageRevision(context, vault, record);
    await writeRevision(context, {
      snapshot,
      vault,
      isStaged: true,
      permit: read.writePermit,
      record,
      digests,
      readBackFailure: 'keyRotationRequired',
    });
    assertCurrent(context);
    return { status: 'rotated', revision: snapshot.revision };
  });
}
