import { fingerprint } from '../fingerprint';
import { createAsyncMutationQueue } from '../timing/createAsyncMutationQueue';
import { getJsonItem, removeJsonItem, setJsonItem } from './asyncStorage';
import { M3U_IDENTITY_MIGRATION_STATE_STORAGE_KEY } from './storageKeys';

// Profile ids never hold it.
const SEPARATOR = '\0';

// A removal writes what it has read: a mark that is stored in between would be gone.
const inOrder = createAsyncMutationQueue();

/** Names one migration: a profile and the source that it had then. */
export function getM3UIdentityMigrationKey(profileId: string, sourceText: string): string {
  return profileId + SEPARATOR + fingerprint(sourceText);
}

/** Profile id to the fingerprint of the source that was migrated last. */
async function loadFingerprints(): Promise<Map<string, string>> {
  const stored = await getJsonItem<unknown>(M3U_IDENTITY_MIGRATION_STATE_STORAGE_KEY);
  if (typeof stored !== 'object' || stored === null || Array.isArray(stored)) return new Map();
  return new Map(
    Object.entries(stored).filter(([id, value]) => id !== '' && typeof value === 'string' && value !== ''),
  );
}

const storeFingerprints = (fingerprints: Map<string, string>) =>
  setJsonItem(M3U_IDENTITY_MIGRATION_STATE_STORAGE_KEY, Object.fromEntries(fingerprints));

export async function loadM3UIdentityMigrationKeys(): Promise<Set<string>> {
  const fingerprints = await loadFingerprints();
  return new Set(Array.from(fingerprints, ([profileId, value]) => profileId + SEPARATOR + value));
}

/** A later key of the same profile replaces the earlier one. */
export function persistM3UIdentityMigrationKeys(keys: Iterable<string>): Promise<void> {
  const fingerprints = new Map<string, string>();
  for (const key of keys) {
    const end = key.indexOf(SEPARATOR);
    if (end > 0 && end < key.length - 1) fingerprints.set(key.slice(0, end), key.slice(end + 1));
  }
  return inOrder(() => storeFingerprints(fingerprints));
}

export function clearM3UIdentityMigrationStateForProfile(profileId: string): Promise<void> {
  return inOrder(async () => {
    const fingerprints = await loadFingerprints();
    if (!fingerprints.delete(profileId)) return;
    if (fingerprints.size > 0) await storeFingerprints(fingerprints);
    else await removeJsonItem(M3U_IDENTITY_MIGRATION_STATE_STORAGE_KEY);
  });
}
