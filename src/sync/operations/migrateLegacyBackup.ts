/*
 * Merges an unencrypted backup into the data of this device and writes the merged outcome as
 * revision 1 of an encrypted backup. The local commit comes first, and what it returns is what
 * gets encrypted. A newly generated key is staged before the cloud is written, and writeRevision
 * then does the write using the permit from the read. If a later step fails, the merged data stays
 * on the device.
 */
import type { ProviderSyncPendingOperation } from '../../state/providerSync/ProviderSyncPendingOperation';
import { blocked, type ProviderSyncResult } from '../../state/providerSync/ProviderSyncResult';
import { digestContent } from '../formats/contentDigest';
import type { ProviderSyncSource } from '../formats/ProviderSyncSource';
import { normalizeProviderSyncSource } from '../formats/providerSyncSnapshot';
import { createFirstSnapshot } from './createProviderSyncBackup';
import { assertCurrent, endBlocked, orBlocked } from './endingInResult';
import { generateProviderSyncVault } from './generateProviderSyncVault';
import type { ProviderSyncCloudReadResult } from './ProviderSyncCloudAdapter';
import type { ProviderSyncOperationContext } from './ProviderSyncOperationContext';
import { writeRevision } from './writeRevision';

/**
 * For an xtream profile a password of blanks alone counts as none; other types lack a login only
 * when they are marked so.
 */
const lacksLogin = ({ type, password, credentialsRequired }: ProviderSyncSource['profiles'][0]) =>
  credentialsRequired === true || (type === 'xtream' && !password?.trim());

/** Takes an older plain backup over into this device, and starts an encrypted one from the outcome. */
export async function migrateLegacyBackup(
  context: ProviderSyncOperationContext,
  { legacy, writePermit }: Extract<ProviderSyncCloudReadResult, { status: 'legacy' }>,
): Promise<ProviderSyncResult> {
  assertCurrent(context);
  const merged = await orBlocked('localCommit', () => context.commitLegacySource(legacy));
  assertCurrent(context);
  let source: ProviderSyncSource;
  try {
    source = normalizeProviderSyncSource(merged);
  } catch {
    // The merged data is already saved here. If a missing login may explain the refusal, the user
    // is asked for it and no encrypted backup is started.
    return merged.profiles.some(lacksLogin)
      ? { status: 'legacyRestored', requiresCredentials: true }
      : blocked('localCommit');
  }
  const digests = await orBlocked('localCommit', () => digestContent(source, context.crypto));
  const active = await orBlocked('localCommit', () => context.vaultStore.read());
  assertCurrent(context);
  // A key that this device already has is used again; a new one is made only when there is none.
  const vault = active ?? (await generateProviderSyncVault(context.crypto));
  const snapshot = createFirstSnapshot(source, vault, {
    mutationId: context.newMutationId(),
    sourceDeviceId: context.sourceDeviceId,
    createdAt: context.now().toISOString(),
  });
  // A first revision has no parent: revision 1 follows 0, and the parent mutation is null.
  const record: ProviderSyncPendingOperation = {
    operation: 'migration',
    phase: 'activeConfirmed',
    vaultId: vault.vaultId,
    mutationId: snapshot.mutationId,
    revision: 1,
    parentRevision: 0,
    parentMutationId: null,
    startedAt: snapshot.createdAt,
  };
  // Staged before the write, so that the cloud never holds this backup while its key exists in
  // memory alone.
  if (!active) await orBlocked('localCommit', () => context.vaultStore.stage(vault));
  if (!context.isOperationCurrent()) {
    // Takes back the key staged just above. A failure to do so is swallowed, so the result is
    // 'staleOperation' either way.
    if (!active) await context.vaultStore.clearStaged(vault.vaultId).catch(() => {});
    endBlocked('staleOperation');
  }
  await writeRevision(context, {
    snapshot,
    vault,
    isStaged: !active,
    permit: writePermit,
    record,
    digests,
    readBackFailure: 'migrationFailed',
  });
  assertCurrent(context);
  return { status: 'migrated', revision: 1 };
}
