import { expect, test } from 'vitest';
import { AsyncStorage } from '../../core/storage/asyncStorage';
import {
  PROVIDER_SYNC_ANCHOR_STORAGE_KEY,
  PROVIDER_SYNC_DEVICE_ID_STORAGE_KEY,
  PROVIDER_SYNC_PENDING_OPERATION_STORAGE_KEY,
} from '../../core/storage/storageKeys';
import { webCrypto as crypto } from '../../native/syncCrypto/webCrypto';
import * as records from './providerSyncRecords';

const anchor = { vaultId: 'vault', revision: 1, mutationId: 'change-1', contentDigest: 'digest' };
const record = {
  operation: 'upload',
  phase: 'prepared',
  vaultId: 'vault',
  mutationId: 'change-2',
  revision: 2,
  parentRevision: 0,
  parentMutationId: null,
  startedAt: '2024-05-01T12:00:00.000Z',
} as const;

test.each([
  ['{', null],
  [JSON.stringify({ ...anchor, revision: 0 }), null],
  [JSON.stringify({ ...anchor, revision: 1.5 }), null],
  [JSON.stringify({ ...anchor, isUnproven: true }), { ...anchor, isUnproven: true }],
])('of a stored anchor %s', async (text, expected) => {
  await AsyncStorage.setItem(PROVIDER_SYNC_ANCHOR_STORAGE_KEY, text);
  expect(await records.getProviderSyncAnchor()).toEqual(expected);
});

test('the journal keeps only what it could resume', async () => {
  await records.setProviderSyncPendingOperation(record);
  for (const change of [{ startedAt: 'soon' }, { vaultId: '' }, { deletionKind: 'unverifiedDeletion' }]) {
    await expect(records.setProviderSyncPendingOperation({ ...record, ...change } as never)).rejects.toThrow(
      'Invalid provider sync pending operation',
    );
  }
  expect(await records.getProviderSyncPendingOperation()).toEqual(record);
  await AsyncStorage.setItem(PROVIDER_SYNC_PENDING_OPERATION_STORAGE_KEY, '{"operation":"upload"}');
  expect(await records.getProviderSyncPendingOperation()).toBeNull();
});

test('a device keeps its name until sync is forgotten here', async () => {
  await AsyncStorage.setItem(PROVIDER_SYNC_DEVICE_ID_STORAGE_KEY, 'A'.repeat(31));
  const deviceId = await records.getProviderSyncDeviceId(crypto);
  expect(deviceId).toMatch(/^[\da-f]{32}$/);
  await records.setProviderSyncConsent(true);
  await expect(records.clearProviderSyncLocalState({} as never)).rejects.toThrow(
    'must preserve the remote backup',
  );
  expect(await records.getProviderSyncDeviceId(crypto)).toBe(deviceId);
  await records.clearProviderSyncLocalState({ preserveRemoteBackup: true });
  expect(await records.hasProviderSyncConsent()).toBe(false);
  expect(await records.getProviderSyncDeviceId(crypto)).not.toBe(deviceId);
});
