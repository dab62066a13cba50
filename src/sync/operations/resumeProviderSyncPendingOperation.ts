/*
 * Finishes, repeats or drops a change whose pending record was left behind. A deletion is decided
 * by its phase alone; for the other operations the cloud is read and compared with the record. If
 * it holds the announced revision, only local bookkeeping is left; if it still holds the parent,
 * the write is repeated under the recorded ids; otherwise the record is dropped and the result is
 * a conflict, unless an upload can be shown to have arrived earlier. Failures that prove nothing
 * about the cloud leave the record in place for another attempt. Helpers may end the whole
 * operation from within, and endingInResult turns that into the returned result.
 */
import type { ProviderSyncPendingOperation } from '../../state/providerSync/ProviderSyncPendingOperation';
import { blocked, type ProviderSyncResult } from '../../state/providerSync/ProviderSyncResult';
import { digestContent } from '../formats/contentDigest';
import type { Thing } from '../formats/syncedThings';
import type { ProviderSyncVault } from '../local/providerSyncVaultStore';
import { anchorAt, readValidLocalSource } from './compareWithBackup';
import { resetWriteFailure } from './confirmedWrites';
import { createFirstSnapshot } from './createProviderSyncBackup';
import { assertCurrent, endBlocked, endingInResult, endWith, orBlocked } from './endingInResult';
import { hasAddition } from './findAddition';
import { idsOf } from './joinContents';
import type { ProviderSyncCloudReadResult, ProviderSyncWritePermit } from './ProviderSyncCloudAdapter';
import type { ProviderSyncOperationContext } from './ProviderSyncOperationContext';
import {
  type ActiveProviderSyncBackup,
  envelopeOf,
  type ProviderSyncEncryptedRead,
  recoverProviderSyncRemote,
} from './recoverProviderSyncRemote';
import { discardForReset, isResetMarker } from './resetAndRecreateProviderSync';
import { createRotatedSnapshot } from './rotateProviderSyncVault';
import { createNextSnapshot, joinBackup } from './runProviderSyncOnce';
import { dropPendingRevision, writeRevision } from './writeRevision';

type JournalRecord = ProviderSyncPendingOperation;
type ReadRemote = Extract<ProviderSyncCloudReadResult, { status: 'success' }>;

/**
 * These operations keep their new key in the staged slot, so dropping their record has to drop
 * that key too. An upload goes on under the key already in use.
 */
const STAGES_A_KEY = new Set<JournalRecord['operation']>(['create', 'reset', 'rotation']);

/** The cloud holds the very revision that the record announces. */
function holdsRevisionOf(
  { vaultId, mutationId, revision }: JournalRecord,
  read: ProviderSyncCloudReadResult,
): read is ReadRemote {
  // The revision number alone proves nothing: with a record for revision 2 by "mine", a cloud at
  // revision 2 by "theirs" was written by somebody else.
  return (
    read.status === 'success' &&
    read.envelope.state === 'active' &&
    read.envelope.vaultId === vaultId &&
    read.envelope.mutationId === mutationId &&
    read.envelope.revision === revision
  );
}

/** The cloud is as it was when the change began. */
function holdsParentOf(
  { parentRevision, parentMutationId }: JournalRecord,
  read: ProviderSyncCloudReadResult,
): boolean {
  // A blocked read offers no revision to compare, so it never passes for the parent.
  if (read.status === 'blocked') return false;
  // Without an envelope only a change that started from nothing fits. A record with parentRevision
  // 1 does not match an empty cloud: its parent is gone.
  if (read.status === 'empty' || read.status === 'legacy') return parentRevision === 0 && !parentMutationId;
  const { revision, mutationId } = envelopeOf(read);
  return revision === parentRevision && mutationId === parentMutationId;
}

const isInState = (read: ProviderSyncCloudReadResult, state: 'active' | 'deleted'): read is ReadRemote =>
  read.status === 'success' && read.envelope.state === state;

/**
 * Takes up a change that was cut off. What the cloud has already is only completed here; what it still waits for is
 * written under the ids of the record; and where another device has gone on meanwhile, the record is dropped.
 */
export function resumeProviderSyncPendingOperation(
  context: ProviderSyncOperationContext,
): Promise<ProviderSyncResult> {
  return endingInResult<ProviderSyncResult>(async () => {
    const record = await context.getPendingOperation();
    if (!record) return blocked('unavailable');
    // Comes before the read, so a deletion can be completed locally even while the cloud is out of
    // reach.
    if (record.operation === 'delete') return resumeDelete(context, record);
    const read = await orBlocked('network', () => context.adapter.read());
    // A blocked read that still has a permit goes on to the handlers, where the operation decides;
    // without a permit nothing could be written, and the record stays.
    if (read.status === 'blocked' && !read.writePermit) return blocked(read.reason);
    assertCurrent(context);
    // Has to precede the switch: once the revision has arrived, the handlers below would no longer
    // find the parent and would drop the change.
    if (holdsRevisionOf(record, read)) return finalizeConfirmedActive(context, record, read);
    switch (record.operation) {
      case 'reset':
        return resumeReset(context, record, read);
      case 'create':
        return resumeCreate(context, record, read);
      case 'upload':
        return resumeUpload(context, record, read);
      case 'rotation':
        return resumeRotation(context, record, read);
      // Downloads and migrations end here when their revision is not in the cloud. This function
      // has nothing to write again for them.
      default:
        return abandon(context, record);
    }
  });
}

async function resumeDelete(
  { clearAnchor, vaultStore, setPendingOperation }: ProviderSyncOperationContext,
  record: JournalRecord,
): Promise<ProviderSyncResult> {
  const deleted = { status: 'deleted', revision: record.revision } as const;
  if (record.phase === 'cleanupConfirmed') return deleted;
  // Without a confirmed deletion the local key and anchor must not be cleared, as the backup may
  // still exist. The record stays.
  if (record.phase !== 'deletionConfirmed') return blocked('recoveryVerificationFailed');
  // The phase is stored last. If this is cut off earlier, the record still says
  // "deletionConfirmed" and the next attempt repeats the clearing.
  await orBlocked('localCommit', async () => {
    await clearAnchor();
    await vaultStore.clear();
    await setPendingOperation({ ...record, phase: 'cleanupConfirmed' });
  });
  return deleted;
}

async function finalizeConfirmedActive(
  context: ProviderSyncOperationContext,
  { operation }: JournalRecord,
  read: ProviderSyncEncryptedRead,
): Promise<ProviderSyncResult> {
  // Opening the backup proves that its content can be read with the key at hand. If that is
  // blocked, the record is kept.
  const recovered = await recoverProviderSyncRemote(context, read);
  if (recovered.status === 'blocked') return recovered;
  if (recovered.status === 'deleted') return blocked('differentBackup');
  const { snapshot } = recovered;
  const isDownload = operation === 'download';
  // A download still has to bring the content to this device, whereas for a written revision
  // reading it back is enough.
  const result: ProviderSyncResult = isDownload
    ? await joinBackup(context, snapshot)
    : { status: 'recoveryVerified' };
  // The anchor is set before the record is cleared, so that an interruption between the two leaves
  // a record from which this step can run again.
  await orBlocked('localCommit', async () => {
    if (!isDownload) {
      await context.setAnchor(anchorAt(snapshot, await digestContent(snapshot, context.crypto)));
    }
    await context.clearPendingOperation();
  });
  return result;
}

/**
 * It never returns normally, as endBlocked ends the operation; callers can therefore return it
 * whatever their own result type is.
 */
async function abandon(context: ProviderSyncOperationContext, record: JournalRecord): Promise<never> {
  const isStaged = STAGES_A_KEY.has(record.operation);
  await orBlocked('localCommit', () => dropPendingRevision(context, { vault: record, isStaged }));
  return endBlocked('conflict');
}

async function readStagedVault(
  context: ProviderSyncOperationContext,
  record: JournalRecord,
): Promise<ProviderSyncVault> {
  // The staged key is looked up by the record's vault id. If it is missing, the revision cannot be
  // encrypted as announced, and the operation ends without dropping the record.
  const staged = await orBlocked('recoveryVerificationFailed', () =>
    context.vaultStore.readStaged(record.vaultId),
  );
  return staged ?? endBlocked('recoveryVerificationFailed');
}

/** The backup that the change builds on. A deletion means that somebody else has gone on. */
async function openParent(
  context: ProviderSyncOperationContext,
  record: JournalRecord,
  read: ReadRemote,
): Promise<ActiveProviderSyncBackup> {
  // A deletion drops the record, while a blocked recovery only ends this attempt, since the parent
  // may open another time.
  const recovered = await recoverProviderSyncRemote(context, read);
  if (recovered.status === 'deleted') return abandon(context, record);
  return recovered.status === 'blocked' ? endWith(recovered) : recovered;
}

/**
 * Shared by reset and create, which both write a first snapshot under the staged key. The content
 * is what the device has now, not what it had when the change began; only the ids come from the
 * record.
 */
async function writeFirst(
  context: ProviderSyncOperationContext,
  record: JournalRecord,
  permit: ProviderSyncWritePermit,
  createdAt: string,
): Promise<ProviderSyncResult> {
  const vault = await readStagedVault(context, record);
  const local = await orBlocked('localStateNotReady', () => readValidLocalSource(context));
  const { sourceDeviceId } = context;
  await writeRevision(context, {
    snapshot: createFirstSnapshot(local.source, vault, {
      mutationId: record.mutationId,
      sourceDeviceId,
      createdAt,
    }),
    vault,
    isStaged: true,
    permit,
    record,
    digests: local.digests,
    classify: resetWriteFailure,
  });
  return { status: 'created', revision: record.revision };
}

async function resumeReset(
  context: ProviderSyncOperationContext,
  record: JournalRecord,
  read: ProviderSyncCloudReadResult,
): Promise<ProviderSyncResult> {
  const { markerMutationId } = record;
  if (!markerMutationId || !context.adapter.discardUnreadable) return blocked('recoveryVerificationFailed');
  // The marker may have arrived before the interruption; then it is not written a second time, and
  // its permit is used directly.
  let marker = read.status === 'success' && isResetMarker(read, markerMutationId) ? read : undefined;
  // Discarding again is allowed only while the marker is unconfirmed and the cloud is unchanged.
  // Otherwise it would wipe out what another device has written since.
  if (!marker && record.phase === 'prepared' && holdsParentOf(record, read)) {
    const written = await discardForReset(context, read, { ...record, markerMutationId });
    // Given the form of a successful read, so that a marker just written and one found in the
    // cloud supply their permit in the same way.
    if (isResetMarker(written, markerMutationId)) marker = { status: 'success', ...written };
  }
  if (!marker) return abandon(context, record);
  // The phase is stored before the new backup is written, so another interruption cannot lead to a
  // second discarding.
  const confirmed: JournalRecord = { ...record, phase: 'markerConfirmed' };
  await orBlocked('localCommit', () => context.setPendingOperation(confirmed));
  return writeFirst(context, confirmed, marker.writePermit, context.now().toISOString());
}

async function resumeCreate(
  context: ProviderSyncOperationContext,
  record: JournalRecord,
  read: ProviderSyncCloudReadResult,
): Promise<ProviderSyncResult> {
  // A deletion marker leaves room for a first backup just as an empty cloud does, but it must be
  // the one that the record names as parent. A record with parentRevision 1 is dropped if the
  // cloud is now empty.
  const isFree = read.status === 'empty' || isInState(read, 'deleted');
  if (!isFree || !holdsParentOf(record, read)) return abandon(context, record);
  return writeFirst(context, record, read.writePermit, record.startedAt);
}

/** A revision names the one before it alone. Later ones are known by what the upload has brought or removed. */
async function buildsOnUpload(
  context: ProviderSyncOperationContext,
  { revision, mutationId, addition }: JournalRecord,
  read: ReadRemote,
): Promise<boolean> {
  const { parentRevision, parentMutationId } = read.envelope;
  // For an uploaded revision 2, a cloud at revision 3 names 2 as its parent, and the ids settle
  // the matter without decrypting. A cloud at revision 4 names 3, so its content has to be
  // searched for traces of the upload.
  if (parentRevision === revision) return parentMutationId === mutationId;
  const recovered = await recoverProviderSyncRemote(context, read);
  // What cannot be opened gives no proof, and the upload is then treated as not arrived.
  if (recovered.status !== 'active') return false;
  const { snapshot } = recovered;
  return (
    hasAddition(snapshot, addition) ||
    snapshot.tombstones.some((tombstone) => tombstone.mutationId === mutationId)
  );
}

/** It may have arrived all the same: what the cloud has of it is then no change of somebody else. */
async function rememberSent(
  { getAnchor, setAnchor }: ProviderSyncOperationContext,
  { vaultId, things = [], providerThings = [] }: JournalRecord,
): Promise<void> {
  const anchor = await getAnchor();
  // An anchor for another vault, or none at all, says nothing about this upload and is left as it
  // is.
  if (anchor?.vaultId !== vaultId) return;
  const known = new Set<Thing>([...(anchor.things ?? []), ...(anchor.providerThings ?? [])]);
  // Only things the anchor does not know yet are added. With anchor things [a], sent [b] and
  // record things [a, b, c], the filter leaves [b, c] and the stored list becomes [b, c] without
  // duplicates.
  const sent = [...things, ...providerThings].filter((thing) => !known.has(thing));
  await setAnchor({ ...anchor, sent: [...new Set([...(anchor.sent ?? []), ...sent])] });
}

/** What it was to bring is a change of this device for the next pass. */
async function abandonUpload(context: ProviderSyncOperationContext, record: JournalRecord): Promise<never> {
  // Done while the record is still stored: if it is cut off before the record is dropped, the next
  // attempt can repeat it, and adding the same things twice changes nothing.
  await orBlocked('localCommit', () => rememberSent(context, record));
  return abandon(context, record);
}

/** The revision was in the cloud before another device went on: with that one this device has agreed. */
async function agreeWithUpload(
  context: ProviderSyncOperationContext,
  record: JournalRecord,
  read: ReadRemote,
): Promise<ProviderSyncResult> {
  const { vaultId, revision, mutationId, startedAt } = record;
  const { contentDigest, providersDigest, providerThings, things } = record;
  // A phase of "activeConfirmed" is proof enough and spares opening the cloud's content.
  const hasArrived = record.phase === 'activeConfirmed' || (await buildsOnUpload(context, record, read));
  // Without a recorded digest no anchor can be built, even if the upload did arrive.
  if (!hasArrived || contentDigest === undefined) return abandonUpload(context, record);
  await orBlocked('localCommit', async () => {
    const digests = { contentDigest, providersDigest, providerThings, things };
    // The anchor names the uploaded revision, not the one now in the cloud: with the upload at 2
    // and the cloud at 4 it stays at 2, so what came later still counts as a difference. The
    // digests are those of the record, as local content may have changed since.
    await context.setAnchor({ vaultId, revision, mutationId, createdAt: startedAt, ...digests });
    await context.clearPendingOperation();
  });
  return { status: 'recoveryVerified' };
}

async function resumeUpload(
  context: ProviderSyncOperationContext,
  earlier: JournalRecord,
  read: ProviderSyncCloudReadResult,
): Promise<ProviderSyncResult> {
  if (!isInState(read, 'active')) return abandon(context, earlier);
  // The cloud is active but not at the parent, so either the upload arrived and was built upon, or
  // another device was faster.
  if (!holdsParentOf(earlier, read)) return agreeWithUpload(context, earlier, read);
  const { snapshot: previous, vault } = await openParent(context, earlier, read);
  const { source, digests } = await orBlocked('localStateNotReady', () => readValidLocalSource(context));
  const listed = idsOf(source.profiles);
  // A record without this digest takes the current one, which makes the comparison below equal and
  // lets the upload go on.
  const { providersDigest = digests.providersDigest } = earlier;
  // One deleted since then may be typed anew, and all devices would forget what was made of it: a pass waits, and joins.
  if (providersDigest !== digests.providersDigest && previous.profiles.some(({ id }) => !listed.has(id))) {
    return abandonUpload(context, earlier);
  }
  // The content sent now may differ from what was recorded, so the fresh digests are stored before
  // the write. If this attempt is cut off as well, the next one would otherwise anchor digests of
  // content that was never sent.
  const record = { ...earlier, ...digests };
  await orBlocked('localCommit', () => context.setPendingOperation(record));
  await writeRevision(context, {
    snapshot: createNextSnapshot(previous, source, {
      mutationId: record.mutationId,
      sourceDeviceId: context.sourceDeviceId,
      createdAt: record.startedAt,
    }),
    vault,
    isStaged: false,
    permit: read.writePermit,
    record,
    digests,
    classify: resetWriteFailure,
  });
  return { status: 'uploaded', revision: record.revision };
}

async function resumeRotation(
  context: ProviderSyncOperationContext,
  record: JournalRecord,
  read: ProviderSyncCloudReadResult,
): Promise<ProviderSyncResult> {
  // A record at "activeConfirmed" whose revision is not in the cloud has been overtaken; only an
  // unconfirmed one may be written again, and only over its own parent.
  const isUnfinished =
    record.phase === 'prepared' && isInState(read, 'active') && holdsParentOf(record, read);
  if (!isUnfinished) return abandon(context, record);
  const { snapshot: previous } = await openParent(context, record, read);
  const vault = await readStagedVault(context, record);
  // The digests are taken from the cloud's content, since a rotation carries that on and sends
  // nothing new from this device.
  const digests = await orBlocked('localCommit', () => digestContent(previous, context.crypto));
  await writeRevision(context, {
    snapshot: createRotatedSnapshot(previous, vault, {
      mutationId: record.mutationId,
      sourceDeviceId: context.sourceDeviceId,
      createdAt: record.startedAt,
    }),
    vault,
    isStaged: true,
    permit: read.writePermit,
    record,
    digests,
    classify: resetWriteFailure,
  });
  return { status: 'rotated', revision: record.revision };
}
