/*
 * Keeps up to two vaults as one JSON text under a single secure storage key. Reads fetch, parse
 * and check that text anew, with no copy held in memory. Staging, activating and clearing a staged
 * vault first read the keyring and then replace or delete it whole. A vault stored alone counts as
 * the active one, and that is the form a write or an activation leaves behind.
 */
import { PROVIDER_SYNC_VAULT_SECURE_STORAGE_KEY as KEY } from '../../core/storage/storageKeys';
import { secureStore } from '../../native/secureStore';
import { isRecord } from '../formats/jsonChecks';
import { isVaultKey } from '../formats/providerSyncEncryption';

/** A key that devices share, by its name. */
export interface ProviderSyncVault {
  vaultId: string;
  /** 64 hexadecimal digits. */
  key: string;
}

/** The active vault opens the current backup; a staged one waits until a backup under it is there. */
interface ProviderSyncVaultKeyring {
  active?: ProviderSyncVault;
  pending?: ProviderSyncVault;
}

function parseVaultValue(value: unknown): ProviderSyncVault | null {
  if (!isRecord(value) || typeof value.vaultId !== 'string' || typeof value.key !== 'string') return null;
  // An id has 1 to 64 ASCII letters, digits, underscores or hyphens, so "b.c" fails. Lower case
  // gives a key one form: "AB" repeated is read as "ab" repeated.
  const isValid = /^[\w-]{1,64}$/.test(value.vaultId) && isVaultKey(value.key);
  return isValid ? { vaultId: value.vaultId, key: value.key.toLowerCase() } : null;
}

function parseVaultKeyring(text: string | null): ProviderSyncVaultKeyring | null {
  let value: unknown;
  try {
    value = JSON.parse(text ?? 'null');
  } catch {
    return null;
  }
  // This has to come before the loop: a vault stored alone is a record too, but has neither name
  // in it, and would end as null.
  const alone = parseVaultValue(value);
  if (alone) return { active: alone };
  if (!isRecord(value)) return null;
  const keyring: ProviderSyncVaultKeyring = {};
  for (const name of ['active', 'pending'] as const) {
    if (value[name] === undefined) continue;
    const vault = parseVaultValue(value[name]);
    // One damaged entry voids the whole keyring, so the other vault reads as null too, even if it
    // is sound.
    if (!vault) return null;
    keyring[name] = vault;
  }
  return keyring.active || keyring.pending ? keyring : null;
}

const readKeyring = async () => parseVaultKeyring(await secureStore.getItem(KEY));

function store(value: ProviderSyncVault | ProviderSyncVaultKeyring): Promise<void> {
  return secureStore.setItem(KEY, JSON.stringify(value), 'afterFirstUnlockThisDeviceOnly');
}

function valid(vault: ProviderSyncVault): ProviderSyncVault {
  const parsed = parseVaultValue(vault);
  if (!parsed) throw new Error('Invalid provider sync vault');
  return parsed;
}

const named = (vault: ProviderSyncVault | undefined, vaultId: string | undefined) =>
  vault && (vaultId === undefined || vault.vaultId === vaultId) ? vault : null;

/** Each call reads and writes the whole keyring: operations run one at a time. */
export const providerSyncVaultStore = {
  /** The active vault, or `null` when it has another id. */
  read: async (vaultId?: string) => named((await readKeyring())?.active, vaultId),
  readStaged: async (vaultId?: string) => named((await readKeyring())?.pending, vaultId),

  /** Makes it the only vault. */
  write: async (vault: ProviderSyncVault) => store(valid(vault)),

  async stage(vault: ProviderSyncVault): Promise<void> {
    const active = (await readKeyring())?.active;
    if (active?.vaultId === vault.vaultId && active.key === vault.key) {
      throw new Error('Provider sync vault material is already active');
    }
    // An earlier staged vault is replaced, while the active one is carried over. An invalid vault
    // throws before the write, so what is stored stays as it was.
    await store({ ...(active && { active }), pending: valid(vault) });
  },

  /** Makes the staged vault the only one, or confirms the active one. */
  async activate(vaultId: string, key?: string): Promise<void> {
    const keyring = await readKeyring();
    if (!keyring) throw new Error('Provider sync vault material is unavailable');
    // The staged vault is tried first, so without a key it wins over an active one of the same id.
    // Where only the active one matches, the write below still drops the staged one.
    const vault = [keyring.pending, keyring.active].find(
      (candidate) => candidate?.vaultId === vaultId && (key === undefined || candidate.key === key),
    );
    if (!vault) throw new Error('Staged provider sync vault material is unavailable');
    await store(vault);
  },

  async clearStaged(vaultId: string): Promise<void> {
    const keyring = await readKeyring();
    // With nothing readable stored, or another id staged, storage is left untouched.
    if (keyring?.pending?.vaultId !== vaultId) return;
    await (keyring.active ? store(keyring.active) : secureStore.deleteItem(KEY));
  },

  clear: () => secureStore.deleteItem(KEY),
};

export type ProviderSyncVaultStore = typeof providerSyncVaultStore;
