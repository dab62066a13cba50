/*
 * Finds the older encrypted backup that this device can open and writes it again in the current
 * format. The selection reads the cloud, tries the keys of this device on each historical
 * candidate and answers with one backup or a reason for refusing. The migration takes that answer,
 * opens the backup again, writes it, confirms what was written, and then commits key and anchor
 * locally. The local commit comes last, so a failed write or confirmation leaves keyring and
 * anchor as they were. Steps end early by way of the helpers that endingInResult turns into a
 * blocked result.
 */
import type { ProviderSyncCrypto } from '../../native/providerSyncCrypto';
import { blocked, type ProviderSyncResult } from '../../state/providerSync/ProviderSyncResult';
import { digestContent } from '../formats/contentDigest';
import {
  decryptHistoricalProviderSyncEnvelope,
  type OpenedProviderSyncEnvelope,
} from '../formats/historicalEnvelope';
import {
  encryptProviderSyncDeletionMarker,
  encryptProviderSyncEnvelope,
} from '../formats/providerSyncEncryption';
import { isAuthenticationFailure } from '../formats/providerSyncErrors';
import type { ProviderSyncVault, ProviderSyncVaultStore } from '../local/providerSyncVaultStore';
import { reasonOfDeletion } from '../status/providerSyncStatus';
import { anchorAt } from './compareWithBackup';
import {
  commitConfirmedProviderSyncWriteLocally,
  validatesConfirmedActiveWrite,
  validatesConfirmedDeletionWrite,
  writeFailure,
} from './confirmedWrites';
import { assertCurrent, endBlocked, endingInResult, endWith, orBlocked } from './endingInResult';
import {
  cloudReadBlocked,
  type HistoricalProviderSyncBackup,
  type ProviderSyncCloudReadResult,
  ProviderSyncCloudWriteError,
} from './ProviderSyncCloudAdapter';
import type { ProviderSyncOperationContext } from './ProviderSyncOperationContext';
import { envelopeOf, stateOf } from './recoverProviderSyncRemote';

type Selection = Pick<ProviderSyncOperationContext, 'adapter' | 'crypto' | 'vaultStore'>;

/** The keys of this device that could open a backup of this vault, each once. */
async function vaultsOf(vaultStore: ProviderSyncVaultStore, vaultId: string): Promise<ProviderSyncVault[]> {
  // Both reads name the vault of the backup, so a backup of a vault unknown here ends up with an
  // empty list.
  const [active, staged] = await Promise.all([vaultStore.read(vaultId), vaultStore.readStaged(vaultId)]);
  const vaults = [active, staged].filter((vault) => vault !== null);
  // The first of two equal keys stays, which is the active one. With active and staged both
  // holding key K, K is tried once.
  return vaults.filter((vault, index) => vaults.findIndex(({ key }) => key === vault.key) === index);
}

type Opened = { opened: OpenedProviderSyncEnvelope; vault: ProviderSyncVault };

/** Tries the keys in turn; a failure that is not of the key ends it. */
async function openWithAny(
  { historical }: HistoricalProviderSyncBackup,
  vaults: readonly ProviderSyncVault[],
  crypto: ProviderSyncCrypto,
): Promise<Opened | 'wrongVaultKey' | 'migrationFailed'> {
  for (const vault of vaults) {
    try {
      return { opened: await decryptHistoricalProviderSyncEnvelope(historical, vault.key, crypto), vault };
    } catch (error) {
      // Only a failed authentication means that another key may fit. Any other failure would come
      // back with the right key too, so it counts as damage.
      if (!isAuthenticationFailure(error)) return 'migrationFailed';
    }
  }
  // Also the outcome of an empty list, which is why migrate checks for that first.
  return 'wrongVaultKey';
}

/** What the cloud holds; of several older backups the newest that a key of this device opens. */
export function selectProviderSyncMigrationCandidate({
  adapter,
  crypto,
  vaultStore,
}: Selection): Promise<ProviderSyncCloudReadResult> {
  return endingInResult<ProviderSyncCloudReadResult>(async () => {
    const read = await orBlocked('network', () => adapter.read());
    // Empty, blocked and current backups pass through unchanged; older forms alone need a choice.
    if (read.status !== 'historical' && read.status !== 'legacy') return read;
    // An adapter that cannot list several backups is treated as holding just the one that was
    // read.
    const candidates = await orBlocked('network', async () =>
      adapter.readMigrationCandidates ? adapter.readMigrationCandidates() : [read],
    );
    const accepted: HistoricalProviderSyncBackup[] = [];
    let hasDamaged = false;
    for (const candidate of candidates) {
      if (candidate.status !== 'historical') continue;
      const { vaultId } = envelopeOf(candidate);
      const vaults = await orBlocked('localCommit', () => vaultsOf(vaultStore, vaultId));
      const outcome = await openWithAny(candidate, vaults, crypto);
      // The candidate is kept and its opened content dropped; migrate decrypts the chosen one
      // anew.
      if (typeof outcome === 'object') accepted.push(candidate);
      else hasDamaged ||= outcome === 'migrationFailed';
    }
    if (accepted.length === 0) {
      // A plain backup is the fallback when no encrypted one opens; it does not compete with those
      // that do.
      const plain = candidates.find(({ status }) => status === 'legacy');
      // Damage outweighs a missing key: with one damaged backup and one of an unknown vault the
      // reason is 'migrationFailed'.
      return plain ?? cloudReadBlocked(hasDamaged ? 'migrationFailed' : 'wrongVaultKey');
    }
    return newestOf(accepted) ?? cloudReadBlocked('conflict');
  });
}

/** Nothing when they are rivals: then nobody can say which one is the newest. */
function newestOf(
  candidates: readonly HistoricalProviderSyncBackup[],
): HistoricalProviderSyncBackup | undefined {
  const envelopes = candidates.map(envelopeOf);
  // With revisions 2, 4 and 3 the top is 4, and one candidate is left. The list is not empty here,
  // because the caller has dealt with that case.
  const top = Math.max(...envelopes.map(({ revision }) => revision));
  const newest = candidates.filter((candidate) => envelopeOf(candidate).revision === top);
  const isOne = (values: string[]) => new Set(values).size === 1;
  // Compared over all accepted candidates, not just the newest: revision numbers of different
  // vaults belong to different chains and say nothing about each other.
  if (!isOne(envelopes.map(({ vaultId }) => vaultId))) return undefined;
  // Two mutations under the same top revision are a fork. Older revisions may differ freely, since
  // each change has its own mutation.
  if (!isOne(newest.map((candidate) => envelopeOf(candidate).mutationId))) return undefined;
  // At equal revision and mutation a deletion wins, so that migrating does not bring a deleted
  // backup back.
  return newest.find((candidate) => stateOf(candidate) === 'deleted') ?? newest[0];
}

/** Writes a historical backup in today's form, with the same key and in the same place of its chain. */
export function migrateHistoricalProviderSyncBackup(
  context: ProviderSyncOperationContext & { initialRead?: ProviderSyncCloudReadResult },
): Promise<ProviderSyncResult> {
  return endingInResult<ProviderSyncResult>(async () => {
    // A caller that has already read hands its result in and so skips the selection; nothing here
    // looks for a newer candidate then.
    const read = context.initialRead ?? (await selectProviderSyncMigrationCandidate(context));
    assertCurrent(context);
    switch (read.status) {
      case 'blocked':
        return blocked(read.reason);
      case 'empty':
        return { status: 'remoteEmpty' };
      case 'legacy':
        return blocked('unsupportedLegacy');
      case 'success':
        // The cloud already holds the current format, so there is nothing to write.
        return read.envelope.state === 'active'
          ? { status: 'upToDate', revision: read.envelope.revision }
          : blocked(reasonOfDeletion(read.deletionKind));
      case 'historical':
        return migrate(context, read);
    }
  });
}

async function migrate(
  context: ProviderSyncOperationContext,
  read: HistoricalProviderSyncBackup,
): Promise<ProviderSyncResult> {
  const { adapter, crypto, vaultStore } = context;
  const { vaultId } = envelopeOf(read);
  const vaults = await orBlocked('localCommit', () => vaultsOf(vaultStore, vaultId));
  // Without this check a device with no key for the vault would be told 'wrongVaultKey' instead of
  // being asked to pair.
  if (vaults.length === 0) endBlocked('missingPairing');
  const outcome = await openWithAny(read, vaults, crypto);
  if (typeof outcome === 'string') endBlocked(outcome);
  assertCurrent(context);

  const { opened, vault } = outcome;
  const snapshot = opened.state === 'active' ? opened.snapshot : undefined;
  // Revision and mutation come from the opened content, and the key is the one that opened it.
  // Other devices with that key can still read the result.
  const envelope =
    opened.state === 'active'
      ? await encryptProviderSyncEnvelope(opened.snapshot, vault.key, crypto)
      : await encryptProviderSyncDeletionMarker(opened.marker, vault.key, crypto);
  const written = await adapter.write(envelope, read.writePermit).catch((error) => {
    // A network failure or an unknown error becomes 'migrationFailed'; the other named write
    // errors keep their own reason.
    const isNamed = error instanceof ProviderSyncCloudWriteError && error.reason !== 'network';
    endWith(isNamed ? writeFailure(error) : blocked('migrationFailed'));
  });
  assertCurrent(context);
  // The answer to the write is checked against what was sent before anything local relies on it.
  const isConfirmed = snapshot
    ? await validatesConfirmedActiveWrite(written, envelope, snapshot, vault.key, crypto)
    : await validatesConfirmedDeletionWrite(written, envelope, vault.key, crypto);
  if (!isConfirmed) endBlocked('migrationFailed');

  const staged = await orBlocked('localCommit', () => vaultStore.readStaged(vaultId));
  const digests = snapshot && (await orBlocked('localCommit', () => digestContent(snapshot, crypto)));
  // Keys are compared by value because vaultsOf drops a staged duplicate of the active key; the
  // staged entry is still handed over then. The anchor is unproven, as the content was rewritten
  // in the cloud but not applied on this device. A deletion gets no anchor.
  const isCommitted = await commitConfirmedProviderSyncWriteLocally({
    ...context,
    stagedVault: staged?.key === vault.key ? vault : undefined,
    anchor: snapshot && digests ? { ...anchorAt(snapshot, digests), isUnproven: true } : undefined,
  });
  if (!isCommitted) endBlocked('localCommit');
  return { status: 'migrated', revision: envelope.revision };
}
