import { AsyncStorage } from '../../core/storage/asyncStorage';
import { FAVORITES_STORAGE_KEY, RECENTLY_WATCHED_KEY } from '../../core/storage/storageKeys';
import { storeCollections } from './storeCollections';

/** Stands for several keys that change together; it never reaches the store. */
export const COLLECTIONS_SNAPSHOT_KEY = '__collections_snapshot__';

/** Stores a text of the persistence queue. */
export async function writeCollectionPersistence(key: string, text: string): Promise<void> {
  if (key === COLLECTIONS_SNAPSHOT_KEY) await storeCollections(JSON.parse(text));
  else if (key === FAVORITES_STORAGE_KEY) await storeCollections({ favorites: JSON.parse(text) });
  else if (key === RECENTLY_WATCHED_KEY) await storeCollections({ recentlyWatched: JSON.parse(text) });
  else await AsyncStorage.setItem(key, text);
}
