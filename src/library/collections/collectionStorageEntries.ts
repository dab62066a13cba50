import {
  FAVORITES_STORAGE_KEY,
  LIBRARY_CUSTOMIZATION_STORAGE_KEY,
  RECENTLY_WATCHED_KEY,
} from '../../core/storage/storageKeys';
import type { FavoriteItem, RecentlyWatchedItem } from '../collectionTypes';
import type { LibraryCustomizationState } from '../customization/customizationTypes';
import { getPersistedProviderPlaybackLocator } from '../playback/providerPlaybackLocator';
import { normalizeFavorite, normalizeWatchedItem } from './collectionFields';
import { storeRecentlyWatchedSources } from './recentlyWatchedSources';

export interface StoredCollections {
  favorites?: readonly FavoriteItem[];
  recentlyWatched?: readonly RecentlyWatchedItem[];
  libraryCustomization?: LibraryCustomizationState;
}

/**
 * The texts to store for the given values, for one batch together with whatever else must change with them.
 * An item whose key does not fit its type throws: reading it would drop the whole list.
 */
export async function collectionStorageEntries({
  favorites,
  recentlyWatched,
  libraryCustomization,
}: StoredCollections): Promise<[key: string, text: string][]> {
  const entries: [string, unknown][] = [];
  if (favorites) {
    entries.push([FAVORITES_STORAGE_KEY, favorites.map((favorite) => normalizeFavorite(favorite))]);
  }
  if (recentlyWatched) {
    const stored = recentlyWatched.map((entry) => ({
      ...normalizeWatchedItem(entry),
      playbackLocator: getPersistedProviderPlaybackLocator(entry.playbackLocator),
      directSource: undefined,
    }));
    entries.push([RECENTLY_WATCHED_KEY, stored]);
  }
  if (libraryCustomization) entries.push([LIBRARY_CUSTOMIZATION_STORAGE_KEY, libraryCustomization]);
  if (recentlyWatched) await storeRecentlyWatchedSources(recentlyWatched);
  return entries.map(([key, value]) => [key, JSON.stringify(value)]);
}
