import { beforeEach, expect, test } from 'vitest';
import { MemoryCloud, operationContext, sourceWith } from '../../../tests/cloud/MemoryCloud';
import { webCrypto as crypto } from '../../native/syncCrypto/webCrypto';
import { encryptProviderSyncEnvelope } from '../formats/providerSyncEncryption';
import { getProviderSyncV5RemoteIdentity } from '../formats/remoteIdentity';
import { clearProviderSyncLocalState } from '../local/providerSyncRecords';
import { createFirstSnapshot } from '../operations/createProviderSyncBackup';
import type { ProviderSyncOperationContext } from '../operations/ProviderSyncOperationContext';
import { completePairing } from './completePairing';
import { providerSyncPairingFailureResult } from './PairingAndMigration';

const theirs = { vaultId: 'theirs', key: 'ab'.repeat(32) };
const mine = { vaultId: 'mine', key: 'cd'.repeat(32) };
const waiting = { vaultId: 'waiting', key: 'ef'.repeat(32) };
const anchor = { vaultId: 'mine', revision: 7, mutationId: 'change-7', contentDigest: 'digest' };
const cloud = new MemoryCloud();
const device = { source: sourceWith('Cabin') };
const context = operationContext(cloud, device);
let received: Parameters<typeof completePairing>[1];

beforeEach(prepare);
async function prepare(): Promise<void> {
  await clearProviderSyncLocalState({ preserveRemoteBackup: true });
  device.source = sourceWith('Cabin');
  const change = { mutationId: 'change-1', sourceDeviceId: 'phone', createdAt: '2024-05-01T12:00:00.000Z' };
  const snapshot = createFirstSnapshot(sourceWith('Club'), theirs, change);
  const envelope = await encryptProviderSyncEnvelope(snapshot, theirs.key, crypto);
  cloud.put(envelope);
  const expectedRemoteIdentity = await getProviderSyncV5RemoteIdentity(envelope, crypto);
  received = { vaultId: theirs.vaultId, vaultKey: theirs.key, expectedRemoteIdentity };
  await context.vaultStore.write(mine);
  await context.vaultStore.stage(waiting);
  await context.setAnchor(anchor);
}

const complete = (change: Partial<ProviderSyncOperationContext> = {}, store = async () => {}) =>
  completePairing({ ...context, ...change }, received, async (snapshot, anchor, beforeCommit) => {
    beforeCommit();
    await store();
    await context.commitRemoteSnapshot(snapshot, anchor);
  });

const left = async () => ({
  has: device.source.profiles.map(({ name }) => name),
  active: await context.vaultStore.read(),
  staged: await context.vaultStore.readStaged(),
  anchor: await context.getAnchor(),
  record: await context.getPendingOperation(),
});
const before = { has: ['Cabin'], active: mine, staged: waiting, anchor, record: null };
const joined = { has: ['Club'], active: theirs, staged: null, record: null };

test('cancelled at any moment, a device has joined or is what it was', async () => {
  for (let moment = 0; ; moment += 1) {
    await prepare();
    let asked = 0;
    const isOperationCurrent = () => {
      asked += 1;
      return asked <= moment;
    };
    const result = await complete({ isOperationCurrent });
    const told = `cancelled at ${moment}: ${JSON.stringify(result)}`;
    if (result.status === 'pairingSuccessful') {
      expect(await left(), told).toMatchObject(joined);
      expect(moment).toBeGreaterThan(8);
      return;
    }
    expect(result, told).toEqual({ status: 'blocked', reason: 'staleOperation' });
    const now = await left();
    // Once the providers are those of the cloud, its key has to stay with them.
    if (now.has[0] === 'Club') expect(now.active, told).toEqual(theirs);
    else expect(now, told).toEqual(before);
  }
});

test('a key that does not open the backup, or another backup, leaves all as it was', async () => {
  received = { ...received, vaultKey: mine.key };
  expect(await complete()).toEqual({ status: 'blocked', reason: 'recoveryVerificationFailed' });
  expect(await left()).toEqual(before);
  received = { ...received, vaultKey: theirs.key, expectedRemoteIdentity: 'other' };
  expect(await complete()).toEqual({ status: 'blocked', reason: 'differentBackup' });
  expect(await left()).toEqual(before);
});

test('a store that fails keeps key and journal, so that the next start goes on', async () => {
  const full = () => Promise.reject(new Error('full'));
  expect(await complete({}, full)).toEqual({ status: 'blocked', reason: 'localCommit' });
  expect(await left()).toMatchObject({
    has: ['Cabin'],
    active: theirs,
    anchor: { vaultId: 'theirs', isUnproven: true },
    record: { operation: 'download' },
  });
});

test.each([
  [
    { reason: 'tooManyAttempts', retryAfterSeconds: 12.2 },
    { reason: 'tooManyAttempts', retryAfterSeconds: 13 },
  ],
  [{ reason: 'pairingExpired', retryAfterSeconds: 0 }, { reason: 'pairingExpired' }],
  [{ reason: 7, retryAfterSeconds: Number.POSITIVE_INFINITY }, { reason: 'pairingFailed' }],
  ['no', { reason: 'pairingFailed' }],
  [undefined, { reason: 'pairingFailed' }],
])('a pairing that fails with %o', (error, expected) => {
  expect(providerSyncPairingFailureResult(error)).toEqual({ status: 'blocked', ...expected });
});
