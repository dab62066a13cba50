import { AsyncStorage } from './asyncStorage';
import { PENDING_PROVIDER_PROFILE_INVALIDATION_STORAGE_KEY } from './storageKeys';

const namesProfile = (id: unknown): id is string => typeof id === 'string' && id.trim() !== '';

export function serializePendingProviderProfileInvalidations(ids: Iterable<unknown>): string {
  return JSON.stringify([...new Set([...ids].filter(namesProfile))].sort());
}

/** For a batch with whatever must change together with the set. */
export const pendingInvalidationsEntry = (ids: Iterable<string>) =>
  [
    PENDING_PROVIDER_PROFILE_INVALIDATION_STORAGE_KEY,
    serializePendingProviderProfileInvalidations(ids),
  ] as const;

/** The profiles whose stored library has to be loaded anew. */
export function parsePendingProviderProfileInvalidations(text: string | null | undefined): Set<string> {
  try {
    const ids: unknown = JSON.parse(text || '[]');
    return new Set(Array.isArray(ids) ? ids.filter(namesProfile) : []);
  } catch {
    return new Set();
  }
}

export function persistPendingProviderProfileInvalidations(ids: Iterable<unknown>): Promise<void> {
  const text = serializePendingProviderProfileInvalidations(ids);
  return text === '[]'
    ? AsyncStorage.removeItem(PENDING_PROVIDER_PROFILE_INVALIDATION_STORAGE_KEY)
    : AsyncStorage.setItem(PENDING_PROVIDER_PROFILE_INVALIDATION_STORAGE_KEY, text);
}
