import type { ProviderSyncPendingOperation } from '../../state/providerSync/ProviderSyncPendingOperation';
import type {
  ProviderSyncBlocked,
  ProviderSyncBlockedReason,
} from '../../state/providerSync/ProviderSyncResult';
import type { ContentDigests } from '../formats/contentDigest';
import type { ProviderSyncSnapshot } from '../formats/ProviderSyncSource';
import { encryptProviderSyncEnvelope } from '../formats/providerSyncEncryption';
import type { ProviderSyncVault } from '../local/providerSyncVaultStore';
import { anchorAt } from './compareWithBackup';
import {
  commitConfirmedProviderSyncWriteLocally,
  validatesConfirmedActiveWrite,
  writeFailure,
} from './confirmedWrites';
import { assertCurrent, endBlocked, endWith, orBlocked } from './endingInResult';
import type { ProviderSyncWritePermit } from './ProviderSyncCloudAdapter';
import type { ProviderSyncOperationContext } from './ProviderSyncOperationContext';

interface NewRevision {
  snapshot: ProviderSyncSnapshot;
  vault: ProviderSyncVault;
  /** The vault waits in the keyring until this revision is in the cloud. */
  isStaged: boolean;
  permit: ProviderSyncWritePermit;
  record: ProviderSyncPendingOperation;
  /** Of what this device agrees with once the revision is written. */
  digests: ContentDigests;
  /** When the cloud does not hold what was sent. */
  readBackFailure?: ProviderSyncBlockedReason;
  classify?(error: unknown): ProviderSyncBlocked;
  beforeCommit?(): void;
}

/** Removes what waits for a revision that will not come. */
export async function dropPendingRevision(
  { vaultStore, clearPendingOperation }: ProviderSyncOperationContext,
  { vault, isStaged }: Pick<NewRevision, 'isStaged'> & { vault: Pick<ProviderSyncVault, 'vaultId'> },
): Promise<void> {
  await clearPendingOperation();
  if (isStaged) await vaultStore.clearStaged(vault.vaultId);
}

/**
 * Writes a revision whose journal record stands already, and brings this device in step once the cloud has it. Ended
 * in between, the record says where to go on. Only a conflict drops it: the cloud has moved on without this revision.
 */
export async function writeRevision(
  context: ProviderSyncOperationContext,
  {
    snapshot,
    vault,
    isStaged,
    permit,
    record,
    digests,
    readBackFailure = 'corruptPayload',
    classify = writeFailure,
    beforeCommit,
  }: NewRevision,
): Promise<void> {
  const { adapter, crypto } = context;
  const envelope = await encryptProviderSyncEnvelope(snapshot, vault.key, crypto);
  const written = await adapter.write(envelope, permit).catch(async (error) => {
    const failure = classify(error);
    if (failure.reason === 'conflict') {
      await orBlocked('localCommit', () => dropPendingRevision(context, { vault, isStaged }));
    }
    assertCurrent(context);
    endWith(failure);
  });
  if (!(await validatesConfirmedActiveWrite(written, envelope, snapshot, vault.key, crypto))) {
    endBlocked(readBackFailure);
  }
  await orBlocked('localCommit', () => context.setPendingOperation({ ...record, phase: 'activeConfirmed' }));
  beforeCommit?.();
  const isCommitted = await commitConfirmedProviderSyncWriteLocally({
    ...context,
    stagedVault: isStaged ? vault : undefined,
    anchor: anchorAt(snapshot, digests),
  });
  if (!isCommitted) endBlocked('localCommit');
  await orBlocked('localCommit', () => context.clearPendingOperation());
}

/** Stages a new key and writes the record, or leaves neither. Only a reset that is ended here can still be resumed. */
export async function stageRevision(
  context: ProviderSyncOperationContext,
  vault: ProviderSyncVault,
  record: ProviderSyncPendingOperation,
): Promise<void> {
  try {
    await context.vaultStore.stage(vault);
    await context.setPendingOperation(record);
  } catch {
    await context.vaultStore.clearStaged(vault.vaultId).catch(() => {});
    endBlocked('localCommit');
  }
  if (context.isOperationCurrent()) return;
  if (record.operation !== 'reset') {
    await dropPendingRevision(context, { vault, isStaged: true }).catch(() => {});
  }
  endBlocked('staleOperation');
}
