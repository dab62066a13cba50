/*
 * Draws the id and the key of a new vault separately at random; 16 bytes become 32 hex characters,
 * 32 bytes become 64.
 */
import type { ProviderSyncCrypto } from '../../native/providerSyncCrypto';
import { providerSyncBytesToHex } from '../local/providerSyncBytesToHex';
import type { ProviderSyncVault } from '../local/providerSyncVaultStore';

export async function generateProviderSyncVault(crypto: ProviderSyncCrypto): Promise<ProviderSyncVault> {
  const vaultId = providerSyncBytesToHex(await crypto.randomBytes(16));
  return { vaultId, key: providerSyncBytesToHex(await crypto.randomBytes(32)) };
}
