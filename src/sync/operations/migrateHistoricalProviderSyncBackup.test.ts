/*
 * Checks how an older backup is chosen and rewritten in the current form. A helper builds real
 * version 4 envelopes, encrypted and parsed as production code does, so that a key that fits and
 * one that does not behave as in use. The table test gives such envelopes to the selection through
 * a bare adapter, and the last test runs the whole migration against a memory cloud. Local state
 * is cleared before each test, since keyring and anchor outlive a single test.
 */
import { beforeEach, expect, test } from 'vitest';
import { MemoryCloud, operationContext, sourceWith } from '../../../tests/cloud/MemoryCloud';
import { webCrypto as crypto } from '../../native/syncCrypto/webCrypto';
import { parseHistoricalProviderSyncEnvelope } from '../formats/historicalEnvelope';
import { clearProviderSyncLocalState, getProviderSyncAnchor } from '../local/providerSyncRecords';
import { providerSyncVaultStore as vaultStore } from '../local/providerSyncVaultStore';
import {
  migrateHistoricalProviderSyncBackup,
  selectProviderSyncMigrationCandidate,
} from './migrateHistoricalProviderSyncBackup';
import { cloudReadHistorical, type ProviderSyncCloudReadResult } from './ProviderSyncCloudAdapter';

const KEY = 'ab'.repeat(32);
let cloud: MemoryCloud;

beforeEach(async () => {
  await clearProviderSyncLocalState({ preserveRemoteBackup: true });
  cloud = new MemoryCloud();
});

interface Older {
  vaultId?: string;
  revision?: number;
  mutationId?: string;
  state?: 'active' | 'deleted';
  isDamaged?: boolean;
}

async function older({
  vaultId = 'vault',
  revision = 3,
  mutationId = `change-${revision}`,
  state = 'active',
  isDamaged = false,
}: Older): Promise<ProviderSyncCloudReadResult> {
  const lineage = {
    vaultId,
    revision,
    parentRevision: revision - 1,
    parentMutationId: 'before',
    mutationId,
    sourceDeviceId: 'tv',
    createdAt: '2023-02-01T08:00:00.000Z',
  };
  // The same metadata is the outer envelope and, as JSON, the additional data of the encryption,
  // so a difference between the two would make decryption fail.
  const metadata = { schemaVersion: 4, state, ...lineage };
  const content = { schemaVersion: 4, ...lineage, ...sourceWith('Home'), tombstones: [] };
  // A damaged backup is an empty object under the right key: it decrypts, but its content is
  // refused. That sets it apart from one whose key is missing.
  const plaintext = JSON.stringify(isDamaged ? {} : state === 'active' ? content : metadata);
  const encrypted = await crypto.encrypt({ key: KEY, plaintext, additionalData: JSON.stringify(metadata) });
  const historical = parseHistoricalProviderSyncEnvelope(JSON.stringify({ ...metadata, ...encrypted }));
  return cloudReadHistorical(historical, '0');
}

// An empty entry stands for the defaults: vault 'vault', revision 3, mutation 'change-3'. The
// deletion therefore shares revision and mutation with the backup beside it, whereas the rivals
// share revision 3 but differ in mutation.
test.each<[string, Older[], object | string]>([
  ['the newest', [{ revision: 2 }, { revision: 4 }, { revision: 3 }], { mutationId: 'change-4' }],
  [
    'the newest that a key of this device opens',
    [{ revision: 9, vaultId: 'x' }, {}],
    { mutationId: 'change-3' },
  ],
  ['a deletion before a backup of its number', [{}, { state: 'deleted' }], { state: 'deleted' }],
  ['none of two rivals', [{}, { mutationId: 'other' }], 'conflict'],
  ['none of what no key opens', [{ vaultId: 'x' }], 'wrongVaultKey'],
  ['none that is damaged', [{ isDamaged: true }, { vaultId: 'x' }], 'migrationFailed'],
])('of several older backups it takes %s', async (_, listed, expected) => {
  await vaultStore.write({ vaultId: 'vault', key: KEY });
  const candidates = await Promise.all(listed.map(older));
  const adapter = {
    read: async () => candidates[0]!,
    readMigrationCandidates: async () => candidates,
    // Selecting must not write; if it did, this error would surface.
    write: () => Promise.reject(new Error('written')),
  };
  const taken = await selectProviderSyncMigrationCandidate({ adapter, crypto, vaultStore });
  expect(taken).toMatchObject(
    typeof expected === 'string'
      ? { status: 'blocked', reason: expected }
      : { status: 'historical', historical: { envelope: expected } },
  );
});

test('the backup keeps key, place and content, and a staged key that opens it becomes the active one', async () => {
  // Both keys are for the same vault, but the active one does not fit, so the migration has to go
  // on to the staged one.
  await vaultStore.write({ vaultId: 'vault', key: 'cd'.repeat(32) });
  await vaultStore.stage({ vaultId: 'vault', key: KEY });
  const context = operationContext(cloud, { source: sourceWith('Cabin') });
  // Passing the read skips the selection; the memory cloud itself starts empty.
  const initialRead = await older({});
  expect(await migrateHistoricalProviderSyncBackup({ ...context, initialRead })).toEqual({
    status: 'migrated',
    revision: 3,
  });
  expect(await cloud.read()).toMatchObject({ envelope: { schemaVersion: 5, vaultId: 'vault', revision: 3 } });
  expect(await vaultStore.read()).toEqual({ vaultId: 'vault', key: KEY });
  expect(await vaultStore.readStaged()).toBeNull();
  expect(await getProviderSyncAnchor()).toMatchObject({ revision: 3, mutationId: 'change-3' });
});
