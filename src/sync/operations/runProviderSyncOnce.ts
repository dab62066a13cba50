import { clock } from '../../native/clock';
import { blocked, type ProviderSyncResult } from '../../state/providerSync/ProviderSyncResult';
import { type ContentDigests, type DigestedSource, digestContent } from '../formats/contentDigest';
import { pick } from '../formats/jsonChecks';
import { type ProviderSyncSnapshot, type ProviderSyncSource, sourceOf } from '../formats/ProviderSyncSource';
import { createProviderSyncSnapshot, salvageProviderSyncSource } from '../formats/providerSyncSnapshot';
import { buildProviderSyncTombstones } from '../formats/tombstones';
import { anchorAt, compareWithBackup, joinWithBackup, readValidLocalSource } from './compareWithBackup';
import { createProviderSyncBackupAfterDeletion } from './createProviderSyncBackup';
import { assertCurrent, endBlocked, endingInResult, endWith, orBlocked } from './endingInResult';
import { findAddition } from './findAddition';
import { shownProviderId } from './joinContents';
import { migrateLegacyBackup } from './migrateLegacyBackup';
import type { ProviderSyncCloudBackup, ProviderSyncCloudReadResult } from './ProviderSyncCloudAdapter';
import type { ProviderSyncOperationContext } from './ProviderSyncOperationContext';
import { type ActiveProviderSyncBackup, openActiveBackup } from './recoverProviderSyncRemote';
import type { Sides } from './situations';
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
  const sides = { anchor, local, remote };
  const { decision, joined } = await compareWithBackup(sides, crypto);
  assertCurrent(context);

  switch (decision) {
    case 'blocked':
      return blocked('corruptPayload');
    case 'conflict':
      return blocked('conflict');
    case 'sameContent':
      await context.setAnchor(anchorAt(snapshot, remote.digests));
      return { status: 'upToDate', revision: snapshot.revision };
    case 'upToDate':
      return { status: 'upToDate', revision: snapshot.revision };
    case 'uploadLocal':
      return upload(context, backup, local, findAddition(local.source, snapshot));
  }
  const currentProviderId = shownProviderId(local.source, snapshot);
  const isShownThere = currentProviderId === snapshot.currentProviderId;
  const source = joined?.source ?? (isShownThere ? snapshot : { ...snapshot, currentProviderId });
  const { hasNews, result } = await takeOver(context, remote, source, local.digests.contentDigest);
  if (!hasNews || mode === 'restore') return result;
  return uploadRest(context, backup);
}

/**
 * Brings this device to what both sides have come to. Where the cloud lacks any of it, that is a change of this device
 * alone from then on, also after the end of the app.
 */
async function takeOver(
  context: ProviderSyncOperationContext,
  remote: Sides['remote'],
  source: ProviderSyncSource,
  expectedDigest?: string,
): Promise<{ result: ProviderSyncResult; hasNews: boolean }> {
  const digests = source === remote.source ? remote.digests : await digestContent(source, context.crypto);
  const hasNews = !isSameButForTheScreen(digests, remote.digests);
  const result = await commitRemote(
    context,
    { ...remote.source, ...sourceOf(source) },
    hasNews ? remote.digests : digests,
    expectedDigest,
  );
  return { result, hasNews };
}

/** Sends what the cloud lacks of what has just been joined here. */
async function uploadRest(
  context: ProviderSyncOperationContext,
  backup: OpenBackup,
): Promise<ProviderSyncResult> {
  const stored = await orBlocked('localStateNotReady', () => readValidLocalSource(context));
  assertCurrent(context);
  return upload(context, backup, stored, findAddition(stored.source, backup.snapshot));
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
  await clock.yieldToUi();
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

/**
 * Joins what is here with the backup. Where only people can tell whose change counts, it is the cloud's: they have said
 * so, or a device has just come into the household.
 */
export async function joinBackup(
  context: ProviderSyncOperationContext,
  snapshot: ProviderSyncSnapshot,
): Promise<ProviderSyncResult> {
  const { crypto } = context;
  const { anchor, local, remote } = await orBlocked('localCommit', async () => ({
    anchor: await context.getAnchor(),
    local: await readValidLocalSource(context).catch(() => null),
    remote: { source: snapshot, digests: await digestContent(snapshot, crypto) },
  }));
  // Also a device that could not sync what it holds can join.
  const sound = local ?? (await orBlocked('localCommit', () => salvageLocalSource(context, snapshot)));
  assertCurrent(context);
  const { source } = await joinWithBackup({ anchor, local: sound, remote }, crypto, 'there');
  return (await takeOver(context, remote, source, local?.digests.contentDigest)).result;
}

async function salvageLocalSource(
  { crypto, getLocalSource }: ProviderSyncOperationContext,
  { profiles }: ProviderSyncSnapshot,
): Promise<DigestedSource> {
  const source = salvageProviderSyncSource(await getLocalSource(), profiles);
  return { source, digests: await digestContent(source, crypto) };
}

export function resolveProviderSyncConflictUsingRemote(
  context: ConflictContext,
): Promise<ProviderSyncResult> {
  return endingInResult<ProviderSyncResult>(async () => {
    const { snapshot } = await openForDecision(context);
    await orBlocked('localCommit', () =>
      context.setPendingOperation({
        operation: 'download',
        phase: 'prepared',
        ...pick(snapshot, ['vaultId', 'mutationId', 'revision', 'parentRevision', 'parentMutationId']),
        startedAt: context.now().toISOString(),
      }),
    );
    const result = await joinBackup(context, snapshot);
    await orBlocked('localCommit', () => context.clearPendingOperation());
    return result;
  });
}

/** Where only people can tell whose change counts, it is that of this device. */
export function resolveProviderSyncConflictUsingLocal(context: ConflictContext): Promise<ProviderSyncResult> {
  return endingInResult<ProviderSyncResult>(async () => {
    const backup = await openForDecision(context);
    const { snapshot } = backup;
    const local = await orBlocked('localStateNotReady', () => readValidLocalSource(context));
    assertCurrent(context);
    const remote = { source: snapshot, digests: await digestContent(snapshot, context.crypto) };
    const sides = { anchor: await context.getAnchor(), local, remote };
    const { source } = await joinWithBackup(sides, context.crypto, 'here');
    const { hasNews, result } = await takeOver(context, remote, source, local.digests.contentDigest);
    return hasNews ? uploadRest(context, backup) : result;
  });
}
