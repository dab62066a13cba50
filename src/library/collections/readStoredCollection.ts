import { logger } from '../../core/logging/logger';
import { AsyncStorage } from '../../core/storage/asyncStorage';
import { forgetProviderSyncAgreement } from '../../core/storage/forgetProviderSyncAgreement';
import { FAVORITES_STORAGE_KEY, RECENTLY_WATCHED_KEY } from '../../core/storage/storageKeys';

const STORED = {
  favorites: {
    key: FAVORITES_STORAGE_KEY,
    notAList: 'favorites payload is not an array',
    corrupted: 'Favorites data corrupted, cleaning up...',
    notRemoved: 'Failed to remove corrupted favorites',
  },
  recentlyWatched: {
    key: RECENTLY_WATCHED_KEY,
    notAList: 'recently watched payload is not an array',
    corrupted: 'Recently watched data corrupted, cleaning up...',
    notRemoved: 'Failed to remove corrupted recently watched data',
  },
} as const;

/** A text that is no such list is removed from the store and counts as an empty one. */
export async function readStoredCollection<T>(
  name: keyof typeof STORED,
  text: string,
  normalize: (stored: T[]) => T[],
  onRemovalFailed: (message: string, error: unknown) => void,
): Promise<T[]> {
  const { key, notAList, corrupted, notRemoved } = STORED[name];
  try {
    const stored = JSON.parse(text);
    if (!Array.isArray(stored)) throw new Error(notAList);
    return normalize(stored);
  } catch (error) {
    logger.error(corrupted, error);
    await forgetProviderSyncAgreement()
      .then(() => AsyncStorage.removeItem(key))
      .catch((failure) => onRemovalFailed(notRemoved, failure));
    return [];
  }
}
