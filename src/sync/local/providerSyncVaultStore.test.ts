/*
 * Drives the vault store through secureStore and compares the active and the staged vault after
 * each step. The first test takes one keyring through staging, activation and clearing, so each
 * step builds on what the one before left. The table writes stored text directly, past the checks
 * of the store, and looks at what is read from it.
 */
import { beforeEach, expect, test } from 'vitest';
import { PROVIDER_SYNC_VAULT_SECURE_STORAGE_KEY as KEY } from '../../core/storage/storageKeys';
import { secureStore } from '../../native/secureStore';
import { providerSyncVaultStore as store } from './providerSyncVaultStore';

const a = { vaultId: 'a', key: 'ab'.repeat(32) };
const b = { vaultId: 'b', key: 'cd'.repeat(32) };
const keyring = async () => ({ active: await store.read(), staged: await store.readStaged() });

beforeEach(() => store.clear());

test('a key is staged beside the active one, and takes its place or goes', async () => {
  await store.stage(a);
  expect(await keyring()).toEqual({ active: null, staged: a });
  await store.activate('a');
  await store.stage(b);
  expect(await keyring()).toEqual({ active: a, staged: b });
  expect([await store.read('b'), await store.readStaged('a')]).toEqual([null, null]);
  // The staged vault is b here, so the id of the active one removes nothing.
  await store.clearStaged('a');
  expect(await keyring()).toEqual({ active: a, staged: b });
  await store.clearStaged('b');
  expect(await keyring()).toEqual({ active: a, staged: null });

  const another = { ...a, key: b.key };
  await store.stage(another);
  await expect(store.activate('a', 'ef'.repeat(32))).rejects.toThrow('Staged provider sync vault');
  // Both vaults now have the id a, so the key decides: the staged one holds "cd" repeated, the
  // active one matches and is stored alone, and the staged one goes.
  await store.activate('a', a.key);
  expect(await keyring()).toEqual({ active: a, staged: null });
  await expect(store.stage(a)).rejects.toThrow('already active');
  await expect(store.stage({ ...b, vaultId: 'b.c' })).rejects.toThrow('Invalid provider sync vault');
  expect(await keyring()).toEqual({ active: a, staged: null });
});

test.each<[string, unknown, object]>([
  ['one key alone, in capitals', { ...a, key: a.key.toUpperCase() }, { active: a, staged: null }],
  ['both', { active: a, pending: b }, { active: a, staged: b }],
  ['one that is damaged', { active: a, pending: { vaultId: 'b' } }, { active: null, staged: null }],
  ['neither', {}, { active: null, staged: null }],
])('reads %s', async (_, stored, expected) => {
  await secureStore.setItem(KEY, JSON.stringify(stored), 'afterFirstUnlockThisDeviceOnly');
  expect(await keyring()).toEqual(expected);
});
