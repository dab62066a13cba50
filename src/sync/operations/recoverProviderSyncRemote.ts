/*
 * Opens an encrypted backup, in the current or the historical format, with the keys of this
 * device. The active key is tried first and the staged one after it; if the staged one succeeds,
 * it replaces the active key and the anchor is rewritten to match. Pairing uses the same path but
 * demands the staged key and the identity of the backup that was shown. Callers that need content
 * go through openActiveBackup, which turns a deletion or a block into the end of their own
 * operation.
 */
import type { ProviderSyncCrypto } from '../../native/providerSyncCrypto';
import {
  blocked,
  type ProviderSyncBlocked,
  type ProviderSyncResult,
} from '../../state/providerSync/ProviderSyncResult';
import { digestContent } from '../formats/contentDigest';
import { decryptHistoricalProviderSyncEnvelope, stateOfHistorical } from '../formats/historicalEnvelope';
import type { ProviderSyncSnapshot } from '../formats/ProviderSyncSource';
import {
  decryptProviderSyncEnvelope,
  verifyProviderSyncDeletionEnvelope,
} from '../formats/providerSyncEncryption';
import { isAuthenticationFailure } from '../formats/providerSyncErrors';
import {
  getHistoricalProviderSyncRemoteIdentity,
  getProviderSyncV5RemoteIdentity,
} from '../formats/remoteIdentity';
import { baseOf, type ProviderSyncAnchor } from '../local/providerSyncRecords';
import type { ProviderSyncVault } from '../local/providerSyncVaultStore';
import { reasonOfDeletion } from '../status/providerSyncStatus';
import { assertCurrent, endBlocked, endingInResult, endWith, orBlocked } from './endingInResult';
import type { HistoricalProviderSyncBackup, ProviderSyncCloudBackup } from './ProviderSyncCloudAdapter';
import type { ProviderSyncOperationContext } from './ProviderSyncOperationContext';

export type ProviderSyncEncryptedRead = ProviderSyncCloudBackup | HistoricalProviderSyncBackup;

export interface ActiveProviderSyncBackup {
  status: 'active';
  snapshot: ProviderSyncSnapshot;
  /** The one that opened it. */
  vault: ProviderSyncVault;
}

export type ProviderSyncRecoveryResult =
  | ActiveProviderSyncBackup
  | { status: 'deleted'; deletionKind: 'authenticatedDeletion' | 'forcedDiscard'; revision: number }
  | ProviderSyncBlocked;

/**
 * Just what opening and promoting need; the adapter is absent because the backup arrives already
 * read.
 */
type RecoveryContext = Pick<
  ProviderSyncOperationContext,
  'crypto' | 'vaultStore' | 'getAnchor' | 'setAnchor' | 'clearAnchor' | 'isOperationCurrent'
>;

export function getRemoteIdentity(
  remote: ProviderSyncEncryptedRead,
  crypto: ProviderSyncCrypto,
): Promise<string> {
  return remote.status === 'historical'
    ? getHistoricalProviderSyncRemoteIdentity(remote.historical, crypto)
    : getProviderSyncV5RemoteIdentity(remote.envelope, crypto);
}

export const envelopeOf = (remote: ProviderSyncEncryptedRead) =>
  remote.status === 'historical' ? remote.historical.envelope : remote.envelope;

/**
 * Read from the envelope without a key, so it is a claim until decryption or verification confirms
 * it.
 */
export const stateOf = (remote: ProviderSyncEncryptedRead): 'active' | 'deleted' =>
  remote.status === 'historical' ? stateOfHistorical(remote.historical) : remote.envelope.state;

/** Gives the snapshot, or nothing for a deletion; fails when the vault does not open it. */
async function decryptProviderSyncRemote(
  remote: ProviderSyncEncryptedRead,
  { key }: ProviderSyncVault,
  crypto: ProviderSyncCrypto,
): Promise<ProviderSyncSnapshot | undefined> {
  if (remote.status === 'historical') {
    const opened = await decryptHistoricalProviderSyncEnvelope(remote.historical, key, crypto);
    return opened.state === 'active' ? opened.snapshot : undefined;
  }
  if (remote.envelope.state === 'active') return decryptProviderSyncEnvelope(remote.envelope, key, crypto);
  // Throws when the marker does not verify, so returning undefined means a deletion proven by this
  // key.
  await verifyProviderSyncDeletionEnvelope(remote.envelope, key, crypto);
  return undefined;
}

/**
 * Opens the backup with the keys of this device. One that only a staged key opens makes that key the active one: from
 * then on this device belongs to the backup.
 */
export function recoverProviderSyncRemote(
  context: RecoveryContext,
  remote: ProviderSyncEncryptedRead,
  {
    expectedRemoteIdentity,
    requiredStagedVaultId,
  }: { expectedRemoteIdentity?: string; requiredStagedVaultId?: string } = {},
): Promise<ProviderSyncRecoveryResult> {
  const { crypto, vaultStore } = context;
  const { vaultId, revision } = envelopeOf(remote);
  const isDeletion = stateOf(remote) === 'deleted';

  const opened = (
    snapshot: ProviderSyncSnapshot | undefined,
    vault: ProviderSyncVault,
  ): ProviderSyncRecoveryResult =>
    snapshot
      ? { status: 'active', snapshot, vault }
      : { status: 'deleted', deletionKind: 'authenticatedDeletion', revision };

  return endingInResult<ProviderSyncRecoveryResult>(async () => {
    // Checked before a key is touched: a backup that was exchanged since it was shown must not
    // cause a change of keys.
    if (expectedRemoteIdentity !== undefined) {
      const identity = await orBlocked('corruptPayload', () => getRemoteIdentity(remote, crypto));
      if (identity !== expectedRemoteIdentity) endBlocked('differentBackup');
    }
    if (requiredStagedVaultId !== undefined && requiredStagedVaultId !== vaultId) {
      endBlocked('differentBackup');
    }
    // A forced discard is reported without trying a key, and keyring and anchor stay untouched.
    if (isDeletion && remote.status === 'success' && remote.deletionKind === 'forcedDiscard') {
      return { status: 'deleted', deletionKind: 'forcedDiscard', revision };
    }

    let failure: unknown;
    // Pairing skips the active key, because success with it would say nothing about the key that
    // pairing brought.
    const active =
      requiredStagedVaultId === undefined && (await orBlocked('localCommit', () => vaultStore.read(vaultId)));
    if (active) {
      try {
        return opened(await decryptProviderSyncRemote(remote, active, crypto), active);
      } catch (error) {
        // Kept rather than thrown, since a staged key for the same vault may still open the
        // backup. It matters only when there is none.
        failure = error;
      }
    }

    const staged = await orBlocked('localCommit', () => vaultStore.readStaged(vaultId));
    if (!staged) {
      // The order decides the reason. A deletion that no key here confirms is
      // 'unverifiedDeletion', even when there was no active key at all. For a live backup, no key
      // means 'missingPairing', and a failed active key is told apart from broken content.
      if (isDeletion) endBlocked('unverifiedDeletion');
      if (!active) endBlocked('missingPairing');
      endBlocked(isAuthenticationFailure(failure) ? 'wrongVaultKey' : 'corruptPayload');
    }
    const snapshot = await orBlocked(isDeletion ? 'unverifiedDeletion' : 'recoveryVerificationFailed', () =>
      decryptProviderSyncRemote(remote, staged, crypto),
    );
    // Decryption takes time; nothing may be stored for an operation that has been replaced
    // meanwhile.
    assertCurrent(context);
    await promote(context, staged, snapshot);
    return opened(snapshot, staged);
  });
}

/** Keyring and anchor lie in two stores: whatever stops the change between them puts both back. */
async function promote(
  context: RecoveryContext,
  staged: ProviderSyncVault,
  snapshot: ProviderSyncSnapshot | undefined,
): Promise<void> {
  const { crypto, vaultStore } = context;
  // Read without a vault id, unlike above: what is wanted is whichever vault is active now, often
  // a different one, so that it can be put back.
  const [active, anchor] = await orBlocked('localCommit', () =>
    Promise.all([vaultStore.read(), context.getAnchor()]),
  );
  assertCurrent(context);
  // Stays undefined for a deletion, and then the anchor is cleared. With a proven anchor at
  // revision 7, that state becomes the base. An unproven anchor passes on its own base instead, as
  // its content was never agreed with here.
  const next: ProviderSyncAnchor | undefined = snapshot && {
    vaultId: snapshot.vaultId,
    revision: snapshot.revision,
    mutationId: snapshot.mutationId,
    ...(await orBlocked('localCommit', () => digestContent(snapshot, crypto))),
    // What it holds has not been applied here: nothing says that this device agrees with it.
    isUnproven: true,
    // By what it last agreed with, it joins; after the end of the app nothing else tells of that.
    base: anchor ? (anchor.isUnproven ? anchor.base : baseOf(anchor)) : undefined,
  };
  assertCurrent(context);
  try {
    // First: with the key alone, a device whose app ends here would pass for a member that has lost its memory.
    await (next ? context.setAnchor(next) : context.clearAnchor());
    assertCurrent(context);
    await vaultStore.activate(staged.vaultId, staged.key);
    // Inside the try on purpose: an operation that turns stale after activation is rolled back as
    // well.
    assertCurrent(context);
  } catch {
    // The old key and anchor are written back, or cleared if there were none. The staged key is
    // staged again because activating takes it out of its place, and a later attempt needs it. If
    // restoring fails, the result is 'localCommit'.
    await orBlocked('localCommit', async () => {
      await (active ? vaultStore.write(active) : vaultStore.clear());
      await (anchor ? context.setAnchor(anchor) : context.clearAnchor());
      await vaultStore.stage(staged);
    });
    // Both causes arrive in the same catch, so the reason is worked out from whether the operation
    // still counts.
    endBlocked(context.isOperationCurrent() ? 'localCommit' : 'staleOperation');
  }
}

/** Opens the backup and gives its content; a deleted one ends the operation with its reason. */
export async function openActiveBackup(
  context: RecoveryContext,
  remote: ProviderSyncEncryptedRead,
): Promise<ActiveProviderSyncBackup> {
  const recovered = await recoverProviderSyncRemote(context, remote);
  if (recovered.status === 'deleted') endBlocked(reasonOfDeletion(recovered.deletionKind));
  // Passes the blocked result on unchanged, ending the calling operation with the same reason.
  if (recovered.status === 'blocked') endWith(recovered);
  return recovered;
}

/** Proves that the key which pairing has brought opens the current backup, and makes it the active one. */
export function verifyStagedProviderSyncRecovery(
  context: RecoveryContext & Pick<ProviderSyncOperationContext, 'adapter'>,
  { expectedRemoteIdentity, stagedVaultId }: { expectedRemoteIdentity: string; stagedVaultId: string },
): Promise<ProviderSyncResult> {
  return endingInResult<ProviderSyncResult>(async () => {
    const remote = await orBlocked('network', () => context.adapter.read());
    assertCurrent(context);
    if (remote.status === 'blocked') return blocked(remote.reason);
    // An empty cloud or a plain backup cannot be the encrypted one that was shown for pairing.
    if (remote.status === 'empty' || remote.status === 'legacy') return blocked('differentBackup');
    const recovered = await recoverProviderSyncRemote(context, remote, {
      expectedRemoteIdentity,
      requiredStagedVaultId: stagedVaultId,
    });
    if (recovered.status === 'active') return { status: 'recoveryVerified' };
    // By now the staged key may already be the active one: a deletion that it verifies is promoted
    // before it is reported.
    if (recovered.status === 'deleted') return blocked(reasonOfDeletion(recovered.deletionKind));
    // During pairing a missing key means that the staged one is gone, and asking the user to pair
    // would lead in a circle.
    return recovered.reason === 'missingPairing' ? blocked('pairingFailed') : recovered;
  });
}
