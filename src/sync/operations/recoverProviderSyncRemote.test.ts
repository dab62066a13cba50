/*
 * Checks how a device takes over a backup that its staged key opens, and that a refused or
 * interrupted takeover changes nothing. Every test starts with one key active, another staged, and
 * an anchor that belongs to the active vault. The cloud backup belongs to the staged vault, so
 * success has to replace both key and anchor. The tests read keyring and anchor back from the real
 * local stores.
 */
import { beforeEach, expect, test } from 'vitest';
import { MemoryCloud, operationContext, sourceWith } from '../../../tests/cloud/MemoryCloud';
import { webCrypto as crypto } from '../../native/syncCrypto/webCrypto';
import { encryptProviderSyncEnvelope } from '../formats/providerSyncEncryption';
import { clearProviderSyncLocalState, getProviderSyncAnchor } from '../local/providerSyncRecords';
import { providerSyncVaultStore as vaultStore } from '../local/providerSyncVaultStore';
import { createFirstSnapshot } from './createProviderSyncBackup';
import type { ProviderSyncCloudBackup } from './ProviderSyncCloudAdapter';
import {
  getRemoteIdentity,
  recoverProviderSyncRemote,
  verifyStagedProviderSyncRecovery,
} from './recoverProviderSyncRemote';

const theirs = { vaultId: 'theirs', key: 'ab'.repeat(32) };
const mine = { vaultId: 'mine', key: 'cd'.repeat(32) };
/**
 * Of the vault 'mine' and at revision 7, so a leftover is easily told from the new anchor at
 * revision 1 of 'theirs'.
 */
const anchor = { vaultId: 'mine', revision: 7, mutationId: 'change-7', contentDigest: 'digest' };
const cloud = new MemoryCloud();
const context = operationContext(cloud, { source: sourceWith('Home') });
let remote: ProviderSyncCloudBackup;

beforeEach(async () => {
  await clearProviderSyncLocalState({ preserveRemoteBackup: true });
  const change = { mutationId: 'change-1', sourceDeviceId: 'phone', createdAt: '2024-05-01T12:00:00.000Z' };
  const snapshot = createFirstSnapshot(sourceWith('Club'), theirs, change);
  remote = {
    status: 'success',
    ...cloud.put(await encryptProviderSyncEnvelope(snapshot, theirs.key, crypto)),
  };
  await vaultStore.write(mine);
  await vaultStore.stage(theirs);
  await context.setAnchor(anchor);
});

const keys = async () => ({ active: await vaultStore.read(), staged: await vaultStore.readStaged() });

// The anchor must be marked unproven, because opening the backup does not apply its content here.
test('a staged key that opens the backup becomes the only one, without claiming to have its content', async () => {
  expect(await recoverProviderSyncRemote(context, remote)).toMatchObject({ status: 'active', vault: theirs });
  expect(await keys()).toEqual({ active: theirs, staged: null });
  expect(await getProviderSyncAnchor()).toMatchObject({ vaultId: 'theirs', revision: 1, isUnproven: true });
});

// The two cases end the operation after the first and after the second of the two local writes, so
// both halves of the rollback are exercised.
test.each(['activate', 'setAnchor'] as const)('ended after "%s", all is as it was', async (step) => {
  let isCurrent = true;
  // The step itself completes before the operation turns stale. The next check for currency then
  // fails with that step already stored, which is what the rollback must undo.
  const endAfter =
    <A extends unknown[]>(run: (...args: A) => Promise<void>) =>
    async (...args: A) => {
      await run(...args);
      isCurrent = false;
    };
  const ended = {
    ...context,
    isOperationCurrent: () => isCurrent,
    ...(step === 'setAnchor'
      ? { setAnchor: endAfter(context.setAnchor) }
      : { vaultStore: { ...vaultStore, activate: endAfter(vaultStore.activate) } }),
  };
  expect(await recoverProviderSyncRemote(ended, remote)).toEqual({
    status: 'blocked',
    reason: 'staleOperation',
  });
  expect(await keys()).toEqual({ active: mine, staged: theirs });
  expect(await getProviderSyncAnchor()).toEqual(anchor);
});

// Each case overrides one of two otherwise correct expectations. In the second, the staged vault
// is said to be 'mine' while the envelope belongs to 'theirs'.
test.each([
  ['another backup than the one that was shown', { expectedRemoteIdentity: 'other' }],
  ['another key than the one that opens it', { stagedVaultId: 'mine' }],
])('pairing refuses %s', async (_, change) => {
  const expectedRemoteIdentity = await getRemoteIdentity(remote, crypto);
  const expected = { expectedRemoteIdentity, stagedVaultId: 'theirs', ...change };
  expect(await verifyStagedProviderSyncRecovery(context, expected)).toEqual({
    status: 'blocked',
    reason: 'differentBackup',
  });
  // The refusal comes before a key is tried, so the staged one remains for another attempt.
  expect(await keys()).toEqual({ active: mine, staged: theirs });
});
