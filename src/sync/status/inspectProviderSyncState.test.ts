/*
 * Runs the inspection against an in-memory cloud together with the local key store, anchor and
 * journal, and compares the status it returns. Tests move the two sides apart by replacing
 * device.source here and by writing encrypted envelopes as another device would. Inspecting can
 * itself store an anchor or activate a key, so the order of the calls within a test is part of
 * what is tested.
 */
import { beforeEach, expect, test } from 'vitest';
import { MemoryCloud, operationContext, sourceWith } from '../../../tests/cloud/MemoryCloud';
import { webCrypto as crypto } from '../../native/syncCrypto/webCrypto';
import { blocked } from '../../state/providerSync/ProviderSyncResult';
import type { ProviderSyncConnectionState } from '../../state/providerSync/ProviderSyncState';
import { encryptProviderSyncEnvelope } from '../formats/providerSyncEncryption';
import { createProviderSyncSnapshot } from '../formats/providerSyncSnapshot';
import { clearProviderSyncLocalState, getProviderSyncAnchor } from '../local/providerSyncRecords';
import { providerSyncVaultStore } from '../local/providerSyncVaultStore';
import { createProviderSyncBackupAfterDeletion } from '../operations/createProviderSyncBackup';
import { deleteProviderSyncBackup } from '../operations/deleteProviderSyncBackup';
import type { ProviderSyncCloudReadResult } from '../operations/ProviderSyncCloudAdapter';
import { inspectAppleProviderSyncState } from './inspectProviderSyncState';

let cloud: MemoryCloud;
const device = { source: sourceWith('Home') };

beforeEach(async () => {
  // Key, anchor and journal live outside the cloud object and would otherwise carry over from one
  // test into the next.
  await clearProviderSyncLocalState({ preserveRemoteBackup: true });
  cloud = new MemoryCloud();
  device.source = sourceWith('Home');
});

/**
 * Built anew for each call around the same device object, so a test changes the local content by
 * assigning device.source.
 */
const context = () => operationContext(cloud, device);
const inspect = async (connectionState: ProviderSyncConnectionState = 'connected') =>
  inspectAppleProviderSyncState({
    ...context(),
    connectionState,
    pendingOperation: await context().getPendingOperation(),
  });

/** Another device has the key, and writes what it holds as one of the next revisions. */
async function writeElsewhere(revision: number, ...names: string[]): Promise<void> {
  // After a backup was made here, the active vault is shared, so this device can open what is
  // written. Without one, the envelope is locked with a key that this device has yet to get.
  const vault = (await providerSyncVaultStore.read()) ?? { vaultId: 'theirs', key: 'ab'.repeat(32) };
  const anchor = await getProviderSyncAnchor();
  // Only the direct successor of the anchor names the anchor's mutation as its parent. With an
  // anchor at revision 1, revision 2 does so, while revision 3 gets 'before', a parent this device
  // has not seen.
  const isNext = revision === (anchor?.revision ?? 0) + 1;
  const snapshot = createProviderSyncSnapshot({
    ...sourceWith(...names),
    vaultId: vault.vaultId,
    revision,
    parentRevision: revision === 1 ? null : revision - 1,
    parentMutationId: revision === 1 ? null : (isNext && anchor?.mutationId) || 'before',
    mutationId: `change-${revision}`,
    sourceDeviceId: 'phone',
    createdAt: '2024-05-01T12:00:00.000Z',
    tombstones: [],
  });
  cloud.put(await encryptProviderSyncEnvelope(snapshot, vault.key, crypto));
}

test.each<[ProviderSyncConnectionState, object]>([
  ['disconnected', { kind: 'accountUnavailable', accountState: 'disconnected' }],
  ['couldNotDetermine', { kind: 'temporaryError', reason: 'icloudSettling' }],
  ['unavailable', { kind: 'temporaryError', reason: 'unavailable' }],
])('of an account that is "%s" nothing is read', async (connectionState, status) => {
  // A read would reject and fail the test, so the expected status proves that the connection state
  // alone decided.
  cloud.read = () => Promise.reject(new Error('read'));
  expect(await inspect(connectionState)).toEqual(status);
});

test.each<[ProviderSyncCloudReadResult, object]>([
  [blocked('network'), { kind: 'temporaryError', reason: 'network' }],
  [blocked('accountUnavailable'), { kind: 'accountUnavailable', accountState: 'noAccount' }],
  [
    blocked('unverifiedDeletion'),
    { kind: 'deleted', deletionKind: 'unverifiedDeletion', remoteRevision: 0, remoteMutationId: '' },
  ],
  [blocked('corruptPayload'), { kind: 'unreadable', reason: 'corruptPayload', stagedKeyPresent: false }],
])('a cloud that answers %o', async (answer, status) => {
  cloud.read = async () => answer;
  expect(await inspect()).toMatchObject(status);
});

test('from an empty cloud over a backup to its deletion', async () => {
  expect(await inspect()).toMatchObject({ kind: 'empty' });
  await createProviderSyncBackupAfterDeletion(context());
  const ready = await inspect();
  expect(ready).toMatchObject({ kind: 'ready', revision: 1 });
  // The second look must give the same answer, although the first may have written an anchor.
  expect(await inspect()).toEqual(ready);
  // A change on this side alone leaves the status ready, since the backup itself has not moved.
  device.source = sourceWith('Home', 'Club');
  expect(await inspect()).toEqual(ready);
  await deleteProviderSyncBackup(context());
  // The key is gone, and the journal knows whose deletion it is.
  expect(await inspect()).toMatchObject({
    kind: 'deleted',
    deletionKind: 'authenticatedDeletion',
    remoteRevision: 2,
  });
  // Without the journal entry nothing ties the deletion to this device any more, so the same
  // envelope now counts as unverified.
  await context().clearPendingOperation();
  expect(await inspect()).toMatchObject({
    kind: 'deleted',
    deletionKind: 'unverifiedDeletion',
    remoteRevision: 2,
  });
});

// All rows start from a backup of 'Home' at revision 1. Revision 3 skips one that was not seen
// here, yet equal content is enough for ready. Different additions on both sides are no conflict
// either, but a change to fetch.
test.each<[string, revision: number, there: string[], here: string[], object]>([
  ['the cloud alone', 2, ['Club'], ['Home'], { kind: 'remoteChanged', revision: 2 }],
  ['both', 2, ['Club'], ['Cabin'], { kind: 'remoteChanged', revision: 2 }],
  ['both, to the same,', 3, ['Club'], ['Club'], { kind: 'ready', revision: 3 }],
  ['another device, which has begun anew,', 1, ['Club'], ['Home'], { kind: 'remoteChanged', revision: 1 }],
])('%s has changed', async (_, revision, there, here, status) => {
  await createProviderSyncBackupAfterDeletion(context());
  await writeElsewhere(revision, ...there);
  device.source = sourceWith(...here);
  expect(await inspect()).toMatchObject(status);
});

test('people are asked between two new logins of one provider', async () => {
  await createProviderSyncBackupAfterDeletion(context());
  const [home] = device.source.profiles;
  await writeElsewhere(2, 'Home');
  // The same profile now has one login here and another in the backup.
  device.source = { ...device.source, profiles: [{ ...home!, url: 'http://new.example/here' }] };
  expect(await inspect()).toMatchObject({ kind: 'remoteChanged' });
  // With the anchor gone there is no agreed state to measure the two logins against, so the answer
  // turns from remoteChanged into a conflict.
  await context().clearAnchor();
  expect(await inspect()).toMatchObject({ kind: 'conflict', anchorStatus: 'missing', remoteRevision: 2 });
});

test('a backup without its key asks for pairing, and one that a staged key opens takes that key', async () => {
  await writeElsewhere(1, 'Home');
  expect(await inspect()).toMatchObject({
    kind: 'needsPairing',
    reason: 'missingPairing',
    remoteRevision: 1,
  });
  // An active key for the right vault that does not open the envelope is told apart from having no
  // key at all.
  await providerSyncVaultStore.write({ vaultId: 'theirs', key: 'cd'.repeat(32) });
  expect(await inspect()).toMatchObject({ kind: 'needsPairing', reason: 'wrongVaultKey' });
  await providerSyncVaultStore.stage({ vaultId: 'theirs', key: 'ab'.repeat(32) });
  device.source = sourceWith('Cabin');
  // What the backup holds was never taken over here, so nobody may call it agreed.
  expect(await inspect()).toMatchObject({ kind: 'remoteChanged', revision: 1 });
  // Asked twice, because an anchor wrongly set by the first look would make the second one say
  // ready.
  expect(await inspect()).toMatchObject({ kind: 'remoteChanged', revision: 1 });
  device.source = sourceWith('Home');
  expect(await inspect()).toMatchObject({ kind: 'ready', revision: 1 });
  // The look before found equal content and set the anchor, so 'Cabin' now counts as a local
  // change on agreed ground, and no longer as a difference from an unknown backup.
  device.source = sourceWith('Cabin');
  expect(await inspect()).toMatchObject({ kind: 'ready', revision: 1 });
});
