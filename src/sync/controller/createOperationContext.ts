/*
 * Gathers what a sync operation works with into one context: cloud adapter, crypto, vault store,
 * stored records and local state. One abort signal runs through it: it is handed to reads and
 * writes in the cloud, and makes isOperationCurrent answer false. Anchors pass through withHistory
 * on their way into storage, whether they are set alone or together with a snapshot.
 */
import { clock } from '../../native/clock';
import { cryptoService } from '../../native/crypto';
import { providerSyncCrypto } from '../../native/providerSyncCrypto';
import * as records from '../local/providerSyncRecords';
import { providerSyncVaultStore } from '../local/providerSyncVaultStore';
import { readValidLocalSource } from '../operations/compareWithBackup';
import type { ProviderSyncCloudAdapter } from '../operations/ProviderSyncCloudAdapter';
import type { ProviderSyncOperationContext } from '../operations/ProviderSyncOperationContext';
import type { LocalSyncState } from './LocalSyncState';

/** An operation that has been ended must not wait for a network that swallows its requests. */
function untilEnded(adapter: ProviderSyncCloudAdapter, ended: AbortSignal): ProviderSyncCloudAdapter {
  return {
    ...adapter,
    // The signal goes in as the last argument, so operations call read and write without knowing
    // of it.
    read: () => adapter.read(ended),
    write: (envelope, permit) => adapter.write(envelope, permit, ended),
  };
}

/** This device and its cloud, as operations see them. */
export async function createOperationContext({
  adapter,
  local,
  ended,
}: {
  adapter: ProviderSyncCloudAdapter;
  local: LocalSyncState;
  ended: AbortSignal;
}): Promise<ProviderSyncOperationContext> {
  const getLocalSource = local.readLocalProviderSyncSource;
  const now = () => new Date(clock.now());
  return {
    adapter: untilEnded(adapter, ended),
    crypto: providerSyncCrypto,
    vaultStore: providerSyncVaultStore,
    getAnchor: records.getProviderSyncAnchor,
    setAnchor: async (anchor) => records.setProviderSyncAnchor(await records.withHistory(anchor)),
    clearAnchor: records.clearProviderSyncAnchor,
    getPendingOperation: records.getProviderSyncPendingOperation,
    setPendingOperation: records.setProviderSyncPendingOperation,
    clearPendingOperation: records.clearProviderSyncPendingOperation,
    getLocalSource,
    commitRemoteSnapshot: async (source, anchor, expectedDigest) =>
      local.applyProviderSyncSource({
        source,
        anchor: await records.withHistory(anchor),
        changedAt: source.createdAt,
        async beforeCommit() {
          // Local content is read again at the last moment before the commit. If its digest is no
          // longer the one the operation has worked from, the throw is to keep the snapshot from
          // replacing newer changes. Without an expected digest nothing is compared.
          if (expectedDigest === undefined) return;
          const { digests } = await readValidLocalSource({ crypto: providerSyncCrypto, getLocalSource });
          if (digests.contentDigest !== expectedDigest)
            throw new Error('Something has been changed here meanwhile');
        },
      }),
    commitLegacySource: (legacy) => local.commitLegacySource(legacy, now().toISOString()),
    newMutationId: cryptoService.randomUUID,
    now,
    sourceDeviceId: await records.getProviderSyncDeviceId(providerSyncCrypto),
    // An abort signal does not go back, so an operation that has once ended stays ended.
    isOperationCurrent: () => !ended.aborted,
  };
}
