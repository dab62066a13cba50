/*
 * Works out the one status that describes how this device stands to its cloud backup. The checks
 * run from cheap to costly: the connection, then an unfinished operation, then the cloud read,
 * then opening the envelope, and last comparing its content with the local source. The first check
 * that settles the matter ends the path. Looking is not free of effects, since equal content
 * writes an anchor that later comparisons build on. Failures that are foreseen on the way become
 * statuses and are not thrown.
 */
import type { ProviderSyncPendingOperation } from '../../state/providerSync/ProviderSyncPendingOperation';
import type { ProviderSyncBlockedReason } from '../../state/providerSync/ProviderSyncResult';
import type {
  ProviderSyncConnectionState,
  ProviderSyncStatus,
} from '../../state/providerSync/ProviderSyncState';
import { digestContent } from '../formats/contentDigest';
import type { ProviderSyncSnapshot } from '../formats/ProviderSyncSource';
import { getProviderSyncRemoteObservationId } from '../formats/remoteIdentity';
import { anchorAt, compareWithBackup, readValidLocalSource } from '../operations/compareWithBackup';
import { isOwnDeletion } from '../operations/createProviderSyncBackup';
import { selectProviderSyncMigrationCandidate } from '../operations/migrateHistoricalProviderSyncBackup';
import type {
  ProviderSyncCloudBackup,
  ProviderSyncCloudReadResult,
} from '../operations/ProviderSyncCloudAdapter';
import type { ProviderSyncOperationContext } from '../operations/ProviderSyncOperationContext';
import { recoverProviderSyncRemote } from '../operations/recoverProviderSyncRemote';

export interface ProviderSyncInspection
  extends Pick<
    ProviderSyncOperationContext,
    'adapter' | 'crypto' | 'vaultStore' | 'getLocalSource' | 'getAnchor' | 'setAnchor' | 'clearAnchor'
  > {
  /**
   * Both this and the pending operation are taken as given, so the caller has to read them just
   * before the inspection.
   */
  connectionState: ProviderSyncConnectionState;
  pendingOperation: ProviderSyncPendingOperation | null;
}

/** A key that only now opens the backup becomes the active one, and an anchor is set where both sides hold the same. */
export async function inspectAppleProviderSyncState(
  input: ProviderSyncInspection,
): Promise<ProviderSyncStatus> {
  const { connectionState, pendingOperation, crypto } = input;
  if (connectionState !== 'connected') return statusOfConnection(connectionState);
  // An operation in any earlier phase hides the cloud's state until it is resumed. One whose
  // cleanup is confirmed lets the read go on, and statusOfBackup still uses it to recognise this
  // device's own deletion.
  if (pendingOperation && pendingOperation.phase !== 'cleanupConfirmed') {
    return { kind: 'pendingCommit', pending: pendingOperation };
  }
  const read = await selectProviderSyncMigrationCandidate(input);
  // The id is an extra: if it cannot be computed, the status goes out without it.
  const observationId = await getProviderSyncRemoteObservationId(read, crypto).catch(() => undefined);
  const status = await statusOfRead(input, read);
  // These two kinds say that the cloud could not be looked at, so there is no observation for an
  // id to name.
  const isObservation = status.kind !== 'accountUnavailable' && status.kind !== 'temporaryError';
  return isObservation && observationId ? ({ ...status, observationId } as ProviderSyncStatus) : status;
}

function statusOfConnection(state: ProviderSyncConnectionState): ProviderSyncStatus {
  switch (state) {
    case 'couldNotDetermine':
    case 'temporarilyUnavailable':
      return { kind: 'temporaryError', reason: 'icloudSettling' };
    case 'unavailable':
      return { kind: 'temporaryError', reason: 'unavailable' };
    // The remaining states are passed on as the accountState, for example 'disconnected'.
    default:
      return { kind: 'accountUnavailable', accountState: state };
  }
}

async function statusOfRead(
  input: ProviderSyncInspection,
  read: ProviderSyncCloudReadResult,
): Promise<ProviderSyncStatus> {
  switch (read.status) {
    case 'empty':
      return { kind: 'empty' };
    case 'legacy':
      return { kind: 'legacy', format: 'legacy' };
    case 'historical':
      return { kind: 'legacy', format: read.historical.variant };
    case 'blocked':
      return statusOfBlockedRead(input, read.reason);
    case 'success':
      return statusOfBackup(input, read);
  }
}

async function unreadable(
  { vaultStore }: ProviderSyncInspection,
  reason: ProviderSyncBlockedReason,
): Promise<ProviderSyncStatus> {
  // A key store that fails counts as holding no staged key, so the reason for the unreadable
  // backup is kept and not replaced by a second error.
  const staged = await vaultStore.readStaged().catch(() => null);
  return { kind: 'unreadable', reason, stagedKeyPresent: staged !== null };
}

async function statusOfBlockedRead(
  input: ProviderSyncInspection,
  reason: ProviderSyncBlockedReason,
): Promise<ProviderSyncStatus> {
  switch (reason) {
    case 'accountUnavailable':
      return { kind: 'accountUnavailable', accountState: 'noAccount' };
    case 'network':
    case 'unavailable':
    case 'icloudSettling':
    case 'quotaBlocked':
    case 'serviceNotEnabled':
      return { kind: 'temporaryError', reason };
    case 'unverifiedDeletion':
      // A blocked read brings no envelope to take a revision from, so 0 stands in for it.
      return { kind: 'deleted', deletionKind: reason, remoteRevision: 0, remoteMutationId: '' };
    // Whatever is neither an account matter, a passing trouble nor a deletion concerns the backup
    // itself, for example 'corruptPayload'.
    default:
      return unreadable(input, reason);
  }
}

async function statusOfBackup(
  input: ProviderSyncInspection,
  read: ProviderSyncCloudBackup,
): Promise<ProviderSyncStatus> {
  const { pendingOperation } = input;
  const { revision: remoteRevision, mutationId: remoteMutationId, state } = read.envelope;
  const remote = { remoteRevision, remoteMutationId };
  // Must come before the recovery: deleting removes the key here, so afterwards the journal is
  // what shows that the deletion was this device's own.
  if (state === 'deleted' && isOwnDeletion(pendingOperation, read)) {
    const deletionKind = pendingOperation?.deletionKind ?? 'authenticatedDeletion';
    return { kind: 'deleted', deletionKind, ...remote };
  }
  // A look has no operation that could be overtaken, so this check passes at all times.
  const recovered = await recoverProviderSyncRemote({ ...input, isOperationCurrent: () => true }, read);
  if (recovered.status === 'active') return statusOfContent(input, recovered.snapshot);
  if (recovered.status === 'deleted') {
    return { kind: 'deleted', deletionKind: recovered.deletionKind, ...remote };
  }
  const { reason } = recovered;
  // Both reasons mean that the backup is there but not with a key that opens it, which pairing can
  // mend.
  if (reason === 'missingPairing' || reason === 'wrongVaultKey') {
    return { kind: 'needsPairing', reason, ...remote };
  }
  if (reason === 'unverifiedDeletion') return { kind: 'deleted', deletionKind: reason, ...remote };
  return unreadable(input, reason);
}

async function statusOfContent(
  input: ProviderSyncInspection,
  snapshot: ProviderSyncSnapshot,
): Promise<ProviderSyncStatus> {
  const { revision, mutationId: remoteMutationId } = snapshot;
  let sides: Parameters<typeof compareWithBackup>[0];
  // The local source, the digests and the anchor are needed together. If one of them fails, the
  // status blames the local state, although the backup has been opened by then.
  try {
    const local = await readValidLocalSource(input);
    const remote = { source: snapshot, digests: await digestContent(snapshot, input.crypto) };
    sides = { local, remote, anchor: await input.getAnchor() };
  } catch {
    return unreadable(input, 'localStateNotReady');
  }
  const { local, remote } = sides;
  // The anchor tells which side has moved since both last agreed; the decision rests on that and
  // on the digests.
  const { hasAgreement, decision, joined } = await compareWithBackup(sides, input.crypto);
  switch (decision) {
    case 'blocked':
      return unreadable(input, 'corruptPayload');
    case 'conflict':
      return {
        kind: 'conflict',
        remoteRevision: revision,
        remoteMutationId,
        localDigest: local.digests.contentDigest,
        remoteDigest: remote.digests.contentDigest,
        anchorStatus: hasAgreement ? 'stale' : 'missing',
        ...(joined?.askedProviders && { askedProviders: joined.askedProviders }),
      };
    // Fetching and joining look alike from here: the backup holds something that this device has
    // yet to take over.
    case 'downloadRemote':
    case 'join':
      return { kind: 'remoteChanged', revision, remoteMutationId };
    case 'sameContent':
      // The anchor has to be stored before ready is reported, because the next comparison starts
      // from it. If that fails, the status is unreadable with 'localCommit'.
      try {
        await input.setAnchor(anchorAt(snapshot, remote.digests));
      } catch {
        return unreadable(input, 'localCommit');
      }
      return { kind: 'ready', revision, remoteMutationId };
    // Other decisions are ready as well, but leave the anchor alone: the contents differ, so this
    // is no new point of agreement.
    default:
      return { kind: 'ready', revision, remoteMutationId };
  }
}
