/*
 * Runs the resuming of cut-off changes against an in-memory cloud. The first table pairs a pending
 * record with a state of the cloud and checks the result, the name stored in the cloud, the name
 * on the device and the cleared record. The second table covers the cases in which the record has
 * to survive. Both build their records by overriding fields of one base upload.
 */
import { beforeEach, expect, test } from 'vitest';
import { MemoryCloud, operationContext, sourceWith } from '../../../tests/cloud/MemoryCloud';
import { webCrypto as crypto } from '../../native/syncCrypto/webCrypto';
import type { ProviderSyncPendingOperation } from '../../state/providerSync/ProviderSyncPendingOperation';
import { blocked, type ProviderSyncResult } from '../../state/providerSync/ProviderSyncResult';
import { encryptProviderSyncEnvelope } from '../formats/providerSyncEncryption';
import { createProviderSyncSnapshot } from '../formats/providerSyncSnapshot';
import { clearProviderSyncLocalState } from '../local/providerSyncRecords';
import { createFirstSnapshot } from './createProviderSyncBackup';
import type { ProviderSyncOperationContext } from './ProviderSyncOperationContext';
import { openActiveBackup } from './recoverProviderSyncRemote';
import { resumeProviderSyncPendingOperation } from './resumeProviderSyncPendingOperation';

/**
 * The key that the device already has. The other one, "next", is used for records that bring a new
 * key.
 */
const vault = { vaultId: 'vault', key: 'ab'.repeat(32) };
const next = { vaultId: 'next', key: 'cd'.repeat(32) };
const createdAt = '2024-05-01T12:00:00.000Z';
const startedAt = '2024-05-02T12:00:00.000Z';
/**
 * An upload of revision 2 on top of revision 1 by "first". It has no contentDigest, so no
 * agreement with a later revision can be anchored from it.
 */
const record: ProviderSyncPendingOperation = {
  operation: 'upload',
  phase: 'prepared',
  vaultId: 'vault',
  mutationId: 'mine',
  revision: 2,
  parentRevision: 1,
  parentMutationId: 'first',
  startedAt,
};

let cloud: MemoryCloud;
let context: ProviderSyncOperationContext;
/**
 * Shared by reference with the context, so replacing its source changes what the operation reads,
 * and a download shows up here.
 */
const device = { source: sourceWith('Here') };

/** The cloud holds what "first" has written, unless somebody has gone on. */
type Cloud = 'first' | 'mine' | 'theirs' | 'empty';

/**
 * Every state but "empty" and "first" stores revision 2 with the state's own name as mutation id.
 * "mine" therefore matches the base record, while "theirs" has the same revision and parent but
 * another id.
 */
async function fill(state: Cloud): Promise<void> {
  cloud = new MemoryCloud();
  context = operationContext(cloud, device);
  if (state === 'empty') return;
  const first = createFirstSnapshot(sourceWith('First'), vault, {
    mutationId: 'first',
    sourceDeviceId: 'phone',
    createdAt,
  });
  const second = createProviderSyncSnapshot({
    ...first,
    ...sourceWith('Second'),
    revision: 2,
    parentRevision: 1,
    parentMutationId: 'first',
    mutationId: state,
  });
  cloud.put(await encryptProviderSyncEnvelope(state === 'first' ? first : second, vault.key, crypto));
}

// The local records outlive a single test, so they are cleared, and the source that a download may
// have replaced is set again.
beforeEach(async () => {
  await clearProviderSyncLocalState({ preserveRemoteBackup: true });
  device.source = sourceWith('Here');
});

const nameIn = ({ profiles }: typeof device.source) => profiles[0]?.name;

// Columns: title, changes to the base record, state of the cloud, expected result, name expected
// in the cloud (null for an empty one) and name expected on the device, "Here" by default.
test.each<
  [
    string,
    Partial<ProviderSyncPendingOperation>,
    Cloud,
    ProviderSyncResult,
    there: string | null,
    here?: string,
  ]
>([
  ['an upload that never arrived', {}, 'first', { status: 'uploaded', revision: 2 }, 'Here'],
  ['an upload that had arrived', {}, 'mine', { status: 'recoveryVerified' }, 'Second'],
  ['an upload that came too late', {}, 'theirs', blocked('conflict'), 'Second'],
  [
    'a download',
    { operation: 'download', mutationId: 'first', revision: 1 },
    'first',
    { status: 'downloaded', revision: 1 },
    'First',
    'First',
  ],
  [
    'a download of what is gone',
    { operation: 'download', revision: 1 },
    'theirs',
    blocked('conflict'),
    'Second',
  ],
  [
    'a new key that never arrived',
    { operation: 'rotation', vaultId: 'next' },
    'first',
    { status: 'rotated', revision: 2 },
    'First',
  ],
  [
    'a new key that is gone',
    { operation: 'rotation', vaultId: 'next', phase: 'activeConfirmed' },
    'first',
    blocked('conflict'),
    'First',
  ],
  [
    'a first backup',
    { operation: 'create', vaultId: 'next', revision: 1, parentRevision: 0, parentMutationId: null },
    'empty',
    { status: 'created', revision: 1 },
    'Here',
  ],
  [
    'a first backup over a deletion that is gone',
    { operation: 'create', vaultId: 'next', revision: 1 },
    'empty',
    blocked('conflict'),
    null,
  ],
  [
    'a migration that had arrived',
    { operation: 'migration', phase: 'activeConfirmed' },
    'mine',
    { status: 'recoveryVerified' },
    'Second',
  ],
])('%s', async (_, change, state, result, there, here = 'Here') => {
  await fill(state);
  await context.vaultStore.write(vault);
  // Creating and rotating read their key from the staged slot; without it they would end as
  // "recoveryVerificationFailed" and keep the record.
  if (change.vaultId === 'next') await context.vaultStore.stage(next);
  await context.setPendingOperation({ ...record, ...change });
  expect(await resumeProviderSyncPendingOperation(context)).toEqual(result);
  // Completed or dropped, each of these cases must leave neither a record nor a staged key.
  expect(await context.getPendingOperation()).toBeNull();
  expect(await context.vaultStore.readStaged()).toBeNull();
  expect(nameIn(device.source)).toBe(here);

  const read = await cloud.read();
  // Comparing the pair makes both mistakes visible: a cloud that is empty against expectation, and
  // one that is filled although null was expected.
  if (there === null || read.status !== 'success')
    return expect([there, read.status]).toEqual([null, 'empty']);
  const { snapshot } = await openActiveBackup(context, read);
  expect(nameIn(snapshot)).toBe(there);
  const isWritten =
    result.status === 'uploaded' || result.status === 'rotated' || result.status === 'created';
  // A resumed write keeps the id and the start time of the record instead of drawing new ones.
  if (isWritten) expect(snapshot).toMatchObject({ mutationId: 'mine', createdAt: startedAt });
  // After success the anchor has to name the very revision that the cloud now holds, be it
  // written, verified or downloaded.
  if (result.status !== 'blocked') {
    expect(await context.getAnchor()).toMatchObject({
      mutationId: snapshot.mutationId,
      revision: snapshot.revision,
    });
  }
});

// Three ways to leave the record alone: the cloud cannot be read, the deletion was already cleaned
// up, or the deletion was never confirmed.
test.each<[Partial<ProviderSyncPendingOperation>, ProviderSyncResult]>([
  [{}, blocked('accountUnavailable')],
  [
    { operation: 'delete', phase: 'cleanupConfirmed' },
    { status: 'deleted', revision: 2 },
  ],
  [{ operation: 'delete' }, blocked('recoveryVerificationFailed')],
])('the record %o stays', async (change, result) => {
  await fill('empty');
  // This blocked read has no write permit, so the upload ends at once. The two deletions are
  // decided before the cloud is read and give results of their own.
  cloud.read = async () => blocked('accountUnavailable');
  await context.setPendingOperation({ ...record, ...change });
  expect(await resumeProviderSyncPendingOperation(context)).toEqual(result);
  expect(await context.getPendingOperation()).toEqual({ ...record, ...change });
});
