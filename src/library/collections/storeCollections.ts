import { setStorageEntries } from '../../core/storage/asyncStorage';
import { jsonInTurns } from '../../core/storage/jsonInTurns';
import {
  FAVORITES_STORAGE_KEY,
  LIBRARY_CUSTOMIZATION_STORAGE_KEY,
  RECENTLY_WATCHED_KEY,
} from '../../core/storage/storageKeys';
import type { FavoriteItem, RecentlyWatchedItem } from '../collectionTypes';
import type { LibraryCustomizationState } from '../customization/customizationTypes';
import { getPersistedProviderPlaybackLocator } from '../playback/providerPlaybackLocator';
import { normalizeFavorite, normalizeWatchedItem } from './collectionFields';
import { writeWithSources } from './recentlyWatchedSources';

export interface StoredCollections {
  favorites?: readonly FavoriteItem[];
  recentlyWatched?: readonly RecentlyWatchedItem[];
  libraryCustomization?: LibraryCustomizationState;
}

type StorageEntry = [key: string, text: string];

/**
 * Stores the given values in one batch. Whoever has to change more together with them writes the batch himself.
 * An item whose key does not fit its type throws: reading it would drop the whole list.
 */
export async function storeCollections(
  { favorites, recentlyWatched, libraryCustomization }: StoredCollections,
  write: (entries: StorageEntry[]) => Promise<void> = setStorageEntries,
): Promise<void> {
  const values: [string, unknown][] = [];
  if (favorites) {
    values.push([FAVORITES_STORAGE_KEY, favorites.map((favorite) => normalizeFavorite(favorite))]);
  }
  if (recentlyWatched) {
    const stored = recentlyWatched.map((entry) => ({
      ...normalizeWatchedItem(entry),
      playbackLocator: getPersistedProviderPlaybackLocator(entry.playbackLocator),
      directSource: undefined,
    }));
    values.push([RECENTLY_WATCHED_KEY, stored]);
  }
  if (libraryCustomization) values.push([LIBRARY_CUSTOMIZATION_STORAGE_KEY, libraryCustomization]);
  const entries: StorageEntry[] = [];
  // A household can have megabytes of them.
  for (const [key, value] of values) entries.push([key, await jsonInTurns(value)]);
  await (recentlyWatched ? writeWithSources(recentlyWatched, () => write(entries)) : write(entries));
}
