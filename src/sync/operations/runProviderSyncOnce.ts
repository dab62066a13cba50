import { blocked, type ProviderSyncResult } from '../../state/providerSync/ProviderSyncResult';
import { type ContentDigests, type DigestedSource, digestContent } from '../formats/contentDigest';
import { pick } from '../formats/jsonChecks';
import { type ProviderSyncSnapshot, type ProviderSyncSource, sourceOf } from '../formats/ProviderSyncSource';
import { createProviderSyncSnapshot } from '../formats/providerSyncSnapshot';
import { buildProviderSyncTombstones } from '../formats/tombstones';
import { anchorAt, compareWithBackup, lacksFavoriteOrder, readValidLocalSource } from './compareWithBackup';
import { createProviderSyncBackupAfterDeletion } from './createProviderSyncBackup';
import { assertCurrent, endBlocked, endingInResult, endWith, orBlocked } from './endingInResult';
import { findAddition } from './findAddition';
import { shownProviderId } from './joinSources';
import { migrateLegacyBackup } from './migrateLegacyBackup';
import type { ProviderSyncCloudBackup, ProviderSyncCloudReadResult } from './ProviderSyncCloudAdapter';
import type { ProviderSyncOperationContext } from './ProviderSyncOperationContext';
import { type ActiveProviderSyncBackup, openActiveBackup } from './recoverProviderSyncRemote';
import { writeRevision } from './writeRevision';

export interface ProviderSyncPassContext extends ProviderSyncOperationContext {
  /** "restore" takes the cloud's content where nothing has been agreed yet, and sends nothing for it. */
  mode: 'sync' | 'restore';
  allowInitialUpload: boolean;
  allowLegacyMigration: boolean;
  initialRead?: ProviderSyncCloudReadResult;
}

export interface ConflictContext extends ProviderSyncOperationContext {
  /** The change that the person has seen; another one has to be decided anew. */
  expectedRemoteMutationId?: string;
}

type OpenBackup = ActiveProviderSyncBackup & { read: ProviderSyncCloudBackup };

/** Brings this device and the backup in step, whichever has changed, or says why that needs the person. */
export function runProviderSyncOnce(context: ProviderSyncPassContext): Promise<ProviderSyncResult> {
  return endingInResult<ProviderSyncResult>(async () => {
    const read = context.initialRead ?? (await orBlocked('network', () => context.adapter.read()));
    assertCurrent(context);
    switch (read.status) {
      case 'blocked':
        return blocked(read.reason);
      case 'historical':
        return blocked('migrationAvailable');
      case 'legacy':
        return context.allowLegacyMigration
          ? migrateLegacyBackup(context, read)
          : blocked('migrationAvailable');
      case 'empty': {
        if (!context.allowInitialUpload) return { status: 'remoteEmpty' };
        const created = await createProviderSyncBackupAfterDeletion({ ...context, initialRead: read });
        return created.status === 'created' ? { ...created, status: 'uploaded' } : created;
      }
      case 'success':
        return syncWith(context, { ...(await openActiveBackup(context, read)), read });
    }
  });
}

async function syncWith(context: ProviderSyncPassContext, backup: OpenBackup): Promise<ProviderSyncResult> {
  const { crypto, mode } = context;
  const { snapshot } = backup;
  assertCurrent(context);
  const remote = { source: snapshot, digests: await digestContent(snapshot, crypto) };
  const local = await orBlocked('localStateNotReady', () => readValidLocalSource(context));
  assertCurrent(context);
  const anchor = await context.getAnchor();
  assertCurrent(context);
  const { hasAgreement, decision, joined } = compareWithBackup({ anchor, local, remote });
  if (!hasAgreement && mode === 'restore') {
    return commitRemote(context, snapshot, remote.digests, local.digests.contentDigest);
  }

  switch (decision) {
    case 'blocked':
      return blocked('corruptPayload');
    case 'conflict':
    case 'remoteBehind':
      return blocked('conflict');
    case 'sameContent':
      await context.setAnchor(anchorAt(snapshot, remote.digests));
      return { status: 'upToDate', revision: snapshot.revision };
    case 'upToDate':
      return { status: 'upToDate', revision: snapshot.revision };
    case 'uploadLocal':
      return upload(context, backup, local, findAddition(local.source, snapshot));
    case 'downloadRemote':
      if (mode === 'sync' && lacksFavoriteOrder(local.source, snapshot)) return blocked('conflict');
  }
  const currentProviderId = shownProviderId(local.source, snapshot);
  return takeOver(context, backup, remote.digests, local, joined ?? { ...snapshot, currentProviderId });
}

/**
 * Brings this device to what both sides have come to, and then the cloud, should it lack any of it. After an end between
 * the two, that is a change of this device alone.
 */
async function takeOver(
  context: ProviderSyncPassContext,
  backup: OpenBackup,
  remoteDigests: Required<ContentDigests>,
  local: DigestedSource,
  source: ProviderSyncSource,
): Promise<ProviderSyncResult> {
  const { snapshot } = backup;
  const digests = await digestContent(source, context.crypto);
  const hasNews = !isSameButForTheScreen(digests, remoteDigests);
  const result = await commitRemote(
    context,
    { ...snapshot, ...sourceOf(source) },
    hasNews ? remoteDigests : digests,
    local.digests.contentDigest,
  );
  if (!hasNews || context.mode === 'restore') return result;
  const stored = await orBlocked('localStateNotReady', () => readValidLocalSource(context));
  assertCurrent(context);
  return upload(context, backup, stored, findAddition(stored.source, snapshot));
}

const isSameButForTheScreen = (one: Required<ContentDigests>, other: Required<ContentDigests>): boolean =>
  one.providersDigest === other.providersDigest && one.things.join() === other.things.join();

/** Puts the snapshot into effect here. With a digest it does so only while the content here is still that one. */
async function commitRemote(
  context: ProviderSyncOperationContext,
  snapshot: ProviderSyncSnapshot,
  remoteDigests: ContentDigests,
  expectedDigest?: string,
): Promise<ProviderSyncResult> {
  assertCurrent(context);
  const anchor = anchorAt(snapshot, remoteDigests);
  await orBlocked('localCommit', () => context.commitRemoteSnapshot(snapshot, anchor, expectedDigest));
  assertCurrent(context);
  return { status: 'downloaded', revision: snapshot.revision };
}

/** What is here as the revision that follows the cloud's, with a mark for everything that has gone since. */
export function createNextSnapshot(
  previous: ProviderSyncSnapshot,
  source: ProviderSyncSource,
  ids: { mutationId: string; sourceDeviceId: string; createdAt: string },
): ProviderSyncSnapshot {
  const change = { ...ids, revision: previous.revision + 1 };
  return createProviderSyncSnapshot({
    ...source,
    ...change,
    vaultId: previous.vaultId,
    parentRevision: previous.revision,
    parentMutationId: previous.mutationId,
    tombstones: buildProviderSyncTombstones({ previous, current: source, ...change }),
  });
}

async function upload(
  context: ProviderSyncOperationContext,
  { snapshot: previous, vault, read }: OpenBackup,
  { source, digests }: DigestedSource,
  addition?: string,
): Promise<ProviderSyncResult> {
  const snapshot = createNextSnapshot(previous, source, {
    mutationId: context.newMutationId(),
    sourceDeviceId: context.sourceDeviceId,
    createdAt: context.now().toISOString(),
  });
  const record = {
    operation: 'upload',
    phase: 'prepared',
    ...pick(snapshot, ['vaultId', 'mutationId', 'revision', 'parentRevision', 'parentMutationId']),
    startedAt: snapshot.createdAt,
    ...digests,
    ...(addition && { addition }),
  } as const;
  await orBlocked('localCommit', () => context.setPendingOperation(record));
  assertCurrent(context);
  await writeRevision(context, {
    snapshot,
    vault,
    isStaged: false,
    permit: read.writePermit,
    record,
    digests,
    beforeCommit: () => assertCurrent(context),
  });
  return { status: 'uploaded', revision: snapshot.revision };
}

async function openForDecision(context: ConflictContext): Promise<OpenBackup> {
  const read = await orBlocked('network', () => context.adapter.read());
  assertCurrent(context);
  if (read.status === 'blocked') endWith(blocked(read.reason));
  if (read.status === 'empty') endWith({ status: 'remoteEmpty' });
  if (read.status !== 'success') endBlocked('migrationAvailable');
  const { expectedRemoteMutationId: expected } = context;
  if (expected !== undefined && expected !== read.envelope.mutationId) endBlocked('conflict');
  return { ...(await openActiveBackup(context, read)), read };
}

/** Of two versions the cloud's stays. */
export function resolveProviderSyncConflictUsingRemote(
  context: ConflictContext,
): Promise<ProviderSyncResult> {
  return endingInResult<ProviderSyncResult>(async () => {
    const { snapshot } = await openForDecision(context);
    const digests = await orBlocked('corruptPayload', () => digestContent(snapshot, context.crypto));
    await orBlocked('localCommit', () =>
      context.setPendingOperation({
        operation: 'download',
        phase: 'prepared',
        ...pick(snapshot, ['vaultId', 'mutationId', 'revision', 'parentRevision', 'parentMutationId']),
        startedAt: context.now().toISOString(),
      }),
    );
    const result = await commitRemote(context, snapshot, digests);
    await orBlocked('localCommit', () => context.clearPendingOperation());
    return result;
  });
}

/** Of two versions the one of this device stays. */
export function resolveProviderSyncConflictUsingLocal(context: ConflictContext): Promise<ProviderSyncResult> {
  return endingInResult<ProviderSyncResult>(async () => {
    const remote = await openForDecision(context);
    const local = await orBlocked('localStateNotReady', () => readValidLocalSource(context));
    assertCurrent(context);
    return upload(context, remote, local);
  });
}
