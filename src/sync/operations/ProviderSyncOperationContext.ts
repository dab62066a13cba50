import type { ProviderSyncCrypto } from '../../native/providerSyncCrypto';
import type { ProviderSyncPendingOperation } from '../../state/providerSync/ProviderSyncPendingOperation';
import type { LegacyProviderSyncPayload } from '../formats/legacy/LegacyProviderSyncPayload';
import type { ProviderSyncSnapshot, ProviderSyncSource } from '../formats/ProviderSyncSource';
import type { ProviderSyncAnchor } from '../local/providerSyncRecords';
import type { ProviderSyncVaultStore } from '../local/providerSyncVaultStore';
import type { ProviderSyncCloudAdapter } from './ProviderSyncCloudAdapter';

/** What every operation is handed of the world around it. */
export interface ProviderSyncOperationContext {
  adapter: ProviderSyncCloudAdapter;
  crypto: ProviderSyncCrypto;
  vaultStore: ProviderSyncVaultStore;
  getAnchor(): Promise<ProviderSyncAnchor | null>;
  setAnchor(anchor: ProviderSyncAnchor): Promise<void>;
  clearAnchor(): Promise<void>;
  /** The journal: what a later start has to finish. */
  getPendingOperation(): Promise<ProviderSyncPendingOperation | null>;
  setPendingOperation(record: ProviderSyncPendingOperation): Promise<void>;
  clearPendingOperation(): Promise<void>;
  getLocalSource(): Promise<ProviderSyncSource>;
  /**
   * Puts a snapshot into effect on this device, and stores the anchor in the same write: after an end between the two,
   * the cloud's content would pass for a change of this device. With `expectedDigest` it stops when the content here is
   * no longer the one that was compared.
   */
  commitRemoteSnapshot(
    snapshot: ProviderSyncSnapshot,
    anchor: ProviderSyncAnchor,
    expectedDigest?: string,
  ): Promise<void>;
  /** Merges an older plain backup into what is here, and gives the outcome. */
  commitLegacySource(legacy: LegacyProviderSyncPayload): Promise<ProviderSyncSource>;
  newMutationId(): string;
  now(): Date;
  sourceDeviceId: string;
  /** False once something else has taken the operation's place. */
  isOperationCurrent(): boolean;
}
