/*
 * Lets this device take over a vault key that was handed to it. The present keys and anchor are
 * read, the new key is staged, the backup is verified with it, and the snapshot from the cloud is
 * applied. One flag, set just before the providers are replaced, divides the run: until then a
 * failure after staging leads to an undo, afterwards nothing is undone. Between these stages it
 * asks whether the operation is still the current one.
 */
import type { ProviderSyncPendingOperation } from '../../state/providerSync/ProviderSyncPendingOperation';
import { blocked, type ProviderSyncResult } from '../../state/providerSync/ProviderSyncResult';
import type { GoogleDrivePairingVault } from '../cloud/ProviderSyncRuntime';
import type { ProviderSyncSnapshot } from '../formats/ProviderSyncSource';
import type { ProviderSyncAnchor } from '../local/providerSyncRecords';
import type { ProviderSyncOperationContext } from '../operations/ProviderSyncOperationContext';
import { verifyStagedProviderSyncRecovery } from '../operations/recoverProviderSyncRemote';
import { resolveProviderSyncConflictUsingRemote } from '../operations/runProviderSyncOnce';

/**
 * Has to call beforeCommit right before the providers are replaced, and to stop where it throws:
 * the undoing below relies on it.
 */
export type ApplySnapshot = (
  snapshot: ProviderSyncSnapshot,
  anchor: ProviderSyncAnchor,
  beforeCommit: () => void,
) => Promise<void>;

/**
 * Takes over a key that another device has sent, and the backup that it opens. Whatever stops it before the providers
 * are replaced leaves keys, anchor and journal as they were; from then on the key has to stay with its content.
 */
export async function completePairing(
  context: ProviderSyncOperationContext,
  { vaultId, vaultKey, expectedRemoteIdentity }: GoogleDrivePairingVault & { expectedRemoteIdentity: string },
  applySnapshot: ApplySnapshot,
): Promise<ProviderSyncResult> {
  const { vaultStore, isOperationCurrent } = context;
  const stale = blocked('staleOperation');
  // Read before anything is staged, since this is what an undo writes back. If one of the reads
  // fails, nothing has been touched yet.
  const before = await Promise.all([vaultStore.readStaged(), vaultStore.read(), context.getAnchor()]).catch(
    () => null,
  );
  if (!before) return blocked('localCommit');
  if (!isOperationCurrent()) return stale;
  try {
    await vaultStore.stage({ vaultId, key: vaultKey });
  } catch {
    return blocked('localCommit');
  }

  const [staged, active, anchor] = before;
  let isCommitted = false;
  let download: ProviderSyncPendingOperation | undefined;

  async function forgetDownload(): Promise<void> {
    const record = await context.getPendingOperation();
    // Only the record that this run has made may go: one of another mutation, or one past the
    // prepared phase, stays.
    const isOurs =
      record?.operation === 'download' &&
      record.phase === 'prepared' &&
      record.vaultId === download?.vaultId &&
      record.mutationId === download.mutationId &&
      record.startedAt === download.startedAt;
    if (isOurs) await context.clearPendingOperation();
  }

  async function restoreKeys(): Promise<void> {
    await (active ? vaultStore.write(active) : vaultStore.clear());
    await (anchor ? context.setAnchor(anchor) : context.clearAnchor());
    if (staged) await vaultStore.stage(staged);
  }

  async function restorePairingBeforeCommit(result: ProviderSyncResult): Promise<ProviderSyncResult> {
    if (isCommitted) return result;
    const steps = await Promise.allSettled([forgetDownload(), restoreKeys()]);
    return steps.every(({ status }) => status === 'fulfilled') ? result : blocked('localCommit');
  }

  if (!isOperationCurrent()) return restorePairingBeforeCommit(stale);
  const verified = await verifyStagedProviderSyncRecovery(context, {
    expectedRemoteIdentity,
    stagedVaultId: vaultId,
  });
  if (!isOperationCurrent()) {
    const restored = await restorePairingBeforeCommit(stale);
    return verified.status === 'blocked' && verified.reason === 'localCommit' ? verified : restored;
  }
  if (verified.status !== 'recoveryVerified') return restorePairingBeforeCommit(verified);

  const commitRemoteSnapshot = (snapshot: ProviderSyncSnapshot, next: ProviderSyncAnchor) =>
    applySnapshot(snapshot, next, () => {
      // No await stands between check and flag, so the operation cannot end between them. A throw
      // here leaves the flag false, and the catch below puts the keys back.
      if (!isOperationCurrent()) throw new Error('Pairing cancelled before provider commit');
      isCommitted = true;
    });
  try {
    const result = await resolveProviderSyncConflictUsingRemote({
      ...context,
      commitRemoteSnapshot,
      setPendingOperation(record) {
        // Noted before it is stored, so that forgetDownload knows the record even if storing it
        // fails.
        if (record.operation === 'download') download = record;
        return context.setPendingOperation(record);
      },
    });
    // If the run was ended after the commit, it still reports stale but keeps the new key, as the
    // undo then only hands the result through.
    if (!isOperationCurrent()) return restorePairingBeforeCommit(stale);
    if (result.status !== 'downloaded') return restorePairingBeforeCommit(result);
    return { status: 'pairingSuccessful', revision: result.revision };
  } catch (error) {
    if (isCommitted) throw error;
    return restorePairingBeforeCommit(isOperationCurrent() ? blocked('localCommit') : stale);
  }
}
