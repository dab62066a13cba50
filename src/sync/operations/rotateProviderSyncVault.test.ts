/*
 * Checks the change of key against an in-memory cloud that starts with one backup at revision 1.
 * The first test follows a rotation that succeeds, down to the anchor it leaves. The others make
 * it end early or fail on writing, and compare cloud, staged key and pending record with the state
 * before.
 */
import { beforeEach, expect, test } from 'vitest';
import { MemoryCloud, operationContext, sourceWith } from '../../../tests/cloud/MemoryCloud';
import { clearProviderSyncLocalState, getProviderSyncAnchor } from '../local/providerSyncRecords';
import { providerSyncVaultStore as vaultStore } from '../local/providerSyncVaultStore';
import { createProviderSyncBackupAfterDeletion } from './createProviderSyncBackup';
import { type ProviderSyncCloudReadResult, ProviderSyncCloudWriteError } from './ProviderSyncCloudAdapter';
import type { ProviderSyncOperationContext } from './ProviderSyncOperationContext';
import { openActiveBackup } from './recoverProviderSyncRemote';
import { rotateProviderSyncVault } from './rotateProviderSyncVault';

let cloud: MemoryCloud;
let context: ProviderSyncOperationContext;
const device = { source: sourceWith('Home') };

beforeEach(async () => {
  await clearProviderSyncLocalState({ preserveRemoteBackup: true });
  cloud = new MemoryCloud();
  context = operationContext(cloud, device);
  device.source = sourceWith('Home');
  await createProviderSyncBackupAfterDeletion(context);
});

/**
 * All three must hold: the same cloud content, no staged key and no record. As a failed write
 * leaves this cloud as it was, false then means that something prepared was kept.
 */
const isUntouched = async (before: ProviderSyncCloudReadResult) =>
  JSON.stringify(await cloud.read()) === JSON.stringify(before) &&
  (await vaultStore.readStaged()) === null &&
  (await context.getPendingOperation()) === null;

test('the cloud’s content goes on under a new key, and what is new here stays to be uploaded', async () => {
  const before = await vaultStore.read();
  const anchor = await getProviderSyncAnchor();
  // "Club" exists only on this device. It must not reach the rotated snapshot, or the rotation
  // would have uploaded it unnoticed.
  device.source = sourceWith('Home', 'Club');
  expect(await rotateProviderSyncVault(context)).toEqual({ status: 'rotated', revision: 2 });
  const vault = await vaultStore.read();
  expect(vault?.vaultId).not.toBe(before?.vaultId);
  const read = await cloud.read();
  const { snapshot } = await openActiveBackup(context, read as never);
  expect(snapshot).toMatchObject({ ...sourceWith('Home'), revision: 2, vaultId: vault?.vaultId });
  // The content is the same under both keys, so the digests and things equal those of the old
  // anchor. "Club" therefore still counts as not uploaded.
  expect(await getProviderSyncAnchor()).toEqual({
    vaultId: vault?.vaultId,
    revision: 2,
    mutationId: snapshot.mutationId,
    createdAt: snapshot.createdAt,
    contentDigest: anchor?.contentDigest,
    providersDigest: anchor?.providersDigest,
    providerThings: anchor?.providerThings,
    things: anchor?.things,
  });
});

test('a key that has only just arrived is not renewed before its content has', async () => {
  const before = await cloud.read();
  // The anchor still names the right vault and revision; the flag alone has to stop the rotation.
  await context.setAnchor({ ...(await getProviderSyncAnchor())!, isUnproven: true });
  expect(await rotateProviderSyncVault(context)).toEqual({ status: 'blocked', reason: 'conflict' });
  expect(await isUntouched(before)).toBe(true);
});

test('ended right after the new key was staged, it leaves nothing', async () => {
  const before = await cloud.read();
  let isStaged = false;
  const ended: ProviderSyncOperationContext = {
    ...context,
    // Turns the operation stale the moment its record is stored, which is after staging and before
    // the cloud is written.
    async setPendingOperation(record) {
      await context.setPendingOperation(record);
      isStaged = true;
    },
    isOperationCurrent: () => !isStaged,
  };
  expect(await rotateProviderSyncVault(ended)).toEqual({ status: 'blocked', reason: 'staleOperation' });
  expect(await isUntouched(before)).toBe(true);
});

// Each row gives the error of the write, the reason reported and whether the preparations are
// dropped. After an unclear failure the new revision may have arrived, so its key must not be
// lost.
test.each([
  [new ProviderSyncCloudWriteError('conflict'), 'conflict', true],
  [new Error('Cloud revision changed after read'), 'conflict', true],
  [new Error('Cloud write confirmation failed'), 'network', false],
  [new Error('Request is Unauthorized'), 'accountUnavailable', false],
  ['no error at all', 'network', false],
])(
  'a write that fails with "%s" is told as "%s"; only a conflict drops what was prepared',
  async (error, reason, drops) => {
    const before = await cloud.read();
    cloud.write = () => Promise.reject(error);
    expect(await rotateProviderSyncVault(context)).toEqual({ status: 'blocked', reason });
    expect(await isUntouched(before)).toBe(drops);
  },
);
