/*
 * Keeps one sync envelope in memory behind a version number, and builds the context that sync
 * operations run with. A read gives out the current version, and a write or discard has to bring
 * the same one back, or it fails as a conflict. The context joins such an adapter to the real
 * crypto and record stores, while the device's source lives in a plain object that the caller can
 * look into.
 */
import { webCrypto } from '../../src/native/syncCrypto/webCrypto';
import type { ProviderSyncEnvelope } from '../../src/sync/formats/ProviderSyncEnvelope';
import { type ProviderSyncSource, sourceOf } from '../../src/sync/formats/ProviderSyncSource';
import * as records from '../../src/sync/local/providerSyncRecords';
import { providerSyncVaultStore } from '../../src/sync/local/providerSyncVaultStore';
import {
  cloudReadEmpty,
  cloudReadSuccess,
  type ProviderSyncCloudAdapter,
  type ProviderSyncCloudReadResult,
  ProviderSyncCloudWriteError,
  type ProviderSyncCloudWriteResult,
  type ProviderSyncWritePermit,
} from '../../src/sync/operations/ProviderSyncCloudAdapter';
import type { ProviderSyncOperationContext } from '../../src/sync/operations/ProviderSyncOperationContext';

/** A cloud that can do all that one may offer: Drive cannot put a marker over what nobody can open. */
export class MemoryCloud implements ProviderSyncCloudAdapter {
  /**
   * Undefined until the first `put`; `read` then reports an empty cloud, at version "0".
   */
  #held: Omit<ProviderSyncCloudWriteResult, 'writePermit'> | undefined;
  #version = 0;

  /** As another device would, without asking what is there. */
  put(envelope: ProviderSyncEnvelope, deletionKind?: 'forcedDiscard'): ProviderSyncCloudWriteResult {
    // Replaces the whole record, so an ordinary envelope put over a forced discard also drops its
    // `deletionKind`.
    this.#held = { envelope, ...(deletionKind && { deletionKind }) };
    // Raised before the permit is built, so the result permits the next write. After a first `put`
    // it carries "1", and a permit with "0" from an earlier read is refused.
    this.#version += 1;
    return { ...this.#held, writePermit: this.#permit };
  }

  get #permit(): ProviderSyncWritePermit {
    return { readVersion: String(this.#version) };
  }

  async read(): Promise<ProviderSyncCloudReadResult> {
    const { readVersion } = this.#permit;
    const { envelope, deletionKind } = this.#held ?? {};
    return envelope ? cloudReadSuccess(envelope, readVersion, deletionKind) : cloudReadEmpty(readVersion);
  }

  async write(envelope: ProviderSyncEnvelope, permit: ProviderSyncWritePermit) {
    // Nothing is awaited between this check and `put`, so of two writes with the same permit the
    // second one conflicts.
    if (permit.readVersion !== this.#permit.readVersion) throw new ProviderSyncCloudWriteError('conflict');
    return this.put(envelope);
  }

  async discardUnreadable(
    permit: ProviderSyncWritePermit,
    marker: Pick<ProviderSyncEnvelope, 'mutationId' | 'sourceDeviceId' | 'createdAt'>,
  ) {
    // The same check as in `write`: a marker must not cover an envelope that arrived after the
    // caller's read.
    if (permit.readVersion !== this.#permit.readVersion) throw new ProviderSyncCloudWriteError('conflict');
    return this.put(
      {
        schemaVersion: 5,
        state: 'deleted',
        vaultId: 'discarded',
        revision: 1,
        parentRevision: null,
        parentMutationId: null,
        ...marker,
        ciphertext: '-',
        nonce: '-',
        authenticationTag: '-',
      },
      'forcedDiscard',
    );
  }
}

/** What operations are handed on a device that holds this source, with its real stores. */
export function operationContext(
  adapter: ProviderSyncCloudAdapter,
  device: { source: ProviderSyncSource },
): ProviderSyncOperationContext {
  // The store functions are handed on as they are, so contexts built from the same modules share
  // anchors, vaults and pending operations. Only the adapter and the source are their own.
  return {
    adapter,
    crypto: webCrypto,
    vaultStore: providerSyncVaultStore,
    getAnchor: records.getProviderSyncAnchor,
    setAnchor: records.setProviderSyncAnchor,
    clearAnchor: records.clearProviderSyncAnchor,
    getPendingOperation: records.getProviderSyncPendingOperation,
    setPendingOperation: records.setProviderSyncPendingOperation,
    clearPendingOperation: records.clearProviderSyncPendingOperation,
    // Reads the property at each call, so a snapshot committed below is what the next call
    // returns.
    getLocalSource: async () => device.source,
    async commitRemoteSnapshot(snapshot, anchor) {
      device.source = sourceOf(snapshot);
      // Goes through `this`, so an anchor function replaced on the context is used here too, and
      // the method must be called on the context. If it rejects, the source has already changed.
      await this.setAnchor(anchor);
    },
    async commitLegacySource() {
      throw new Error('There is no older backup here');
    },
    newMutationId: () => crypto.randomUUID(),
    now: () => new Date(),
    sourceDeviceId: 'tv',
    isOperationCurrent: () => true,
  };
}

/**
 * `sourceWith('Alpha')` gives one profile with the id `alpha`. Names that differ only in case get
 * the same id and address.
 */
export const sourceWith = (...names: string[]): ProviderSyncSource => ({
  profiles: names.map((name) => ({
    id: name.toLowerCase(),
    name,
    url: `http://${name.toLowerCase()}.example/list.m3u`,
    type: 'm3u',
  })),
  currentProviderId: null,
  providerUserAgent: '',
  libraryCustomization: { version: 1, profiles: {} },
  favorites: [],
  recentlyWatched: [],
});
