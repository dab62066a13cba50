import { fileStore } from '../../native/fileStore';
import { secureStore } from '../../native/secureStore';
import { logger } from '../logging/logger';
import { AsyncStorage, removeStorageKeys } from './asyncStorage';
import { clearGoogleProviderSyncTokens } from './googleProviderSyncTokens';
import { clearM3UIdentityMigrationStateForProfile } from './m3uIdentityMigrationState';
import {
  CURRENT_PROFILE_STORAGE_KEY,
  EPG_REFRESH_STATUS_STORAGE_KEY_PREFIX,
  FAVORITES_STORAGE_KEY,
  GOOGLE_TOKEN_STORAGE_KEY,
  LEGACY_COLLECTION_STORAGE_KEYS,
  LIBRARY_CUSTOMIZATION_STORAGE_KEY,
  LOCKED_CHANNELS_KEY,
  M3U_IDENTITY_MIGRATION_STATE_STORAGE_KEY,
  PENDING_PROVIDER_PROFILE_INVALIDATION_STORAGE_KEY,
  PIN_STORAGE_KEY,
  PLAYLIST_LAST_REFRESH_STORAGE_KEY_PREFIX,
  PROFILES_STORAGE_KEY,
  PROVIDER_SYNC_LAST_SYNC_AT_STORAGE_KEY,
  RECENTLY_WATCHED_KEY,
  RECENTLY_WATCHED_SOURCES_SECURE_KEY,
  SEARCH_SNAPSHOT_STORAGE_KEY_PREFIX,
  TV_TOP_SHELF_KEY,
} from './storageKeys';

export interface ClearOptions {
  /** Also deletes the folders for lists and guides on their way into the databases. */
  includeNativeCacheFiles?: boolean;
}

const PROFILE_KEY_PREFIXES = [
  SEARCH_SNAPSHOT_STORAGE_KEY_PREFIX,
  PLAYLIST_LAST_REFRESH_STORAGE_KEY_PREFIX,
  EPG_REFRESH_STATUS_STORAGE_KEY_PREFIX,
];

const DATA_KEYS = [
  PROFILES_STORAGE_KEY,
  CURRENT_PROFILE_STORAGE_KEY,
  FAVORITES_STORAGE_KEY,
  RECENTLY_WATCHED_KEY,
  PIN_STORAGE_KEY,
  LOCKED_CHANNELS_KEY,
  LIBRARY_CUSTOMIZATION_STORAGE_KEY,
  M3U_IDENTITY_MIGRATION_STATE_STORAGE_KEY,
  PENDING_PROVIDER_PROFILE_INVALIDATION_STORAGE_KEY,
  TV_TOP_SHELF_KEY,
  PROVIDER_SYNC_LAST_SYNC_AT_STORAGE_KEY,
  GOOGLE_TOKEN_STORAGE_KEY,
  ...LEGACY_COLLECTION_STORAGE_KEYS,
];

const IMPORT_FOLDERS = ['epg-imports', 'xtream-json-imports', 'm3u-imports'];

/** Removes the keys and what every profile keeps under a key of its own. */
async function removeWithProfileKeys(keys: readonly string[]): Promise<void> {
  const storedKeys = await AsyncStorage.getAllKeys();
  const profileKeys = storedKeys.filter((key) =>
    PROFILE_KEY_PREFIXES.some((prefix) => key.startsWith(prefix)),
  );
  await removeStorageKeys([...keys, ...profileKeys]);
}

/** Deletes lists and guides that an interrupted import has left; they hold logins. */
export async function clearProviderCacheFiles(): Promise<void> {
  const cacheDirectory = await fileStore.cacheDirectory();
  if (!cacheDirectory) return;
  const deletions = IMPORT_FOLDERS.map((folder) =>
    fileStore.delete(cacheDirectory + folder).catch((error) => {
      logger.warn('[providerDataCleanup] failed to delete temp import directory', error);
    }),
  );
  await Promise.all(deletions);
}

/** What one profile keeps beside the databases. */
export async function clearProviderProfilePersistence(profileId: string): Promise<void> {
  if (!profileId) return;
  // Whole keys, not beginnings: an id may begin another one.
  await removeStorageKeys(PROFILE_KEY_PREFIXES.map((prefix) => prefix + profileId));
  await clearM3UIdentityMigrationStateForProfile(profileId);
}

export async function clearProviderCachePersistence(options: ClearOptions = {}): Promise<void> {
  await removeWithProfileKeys([TV_TOP_SHELF_KEY]);
  if (options.includeNativeCacheFiles) await clearProviderCacheFiles();
}

/** All that people and their providers have left in the plain store, and the tokens of the cloud. */
export async function clearProviderDataPersistence(options: ClearOptions = {}): Promise<void> {
  const [removal] = await Promise.allSettled([removeWithProfileKeys(DATA_KEYS)]);
  // The secrets go in any case.
  const secrets = await Promise.allSettled([
    clearGoogleProviderSyncTokens(),
    secureStore.deleteItem(RECENTLY_WATCHED_SOURCES_SECURE_KEY),
  ]);
  for (const step of [removal, ...secrets]) {
    if (step.status === 'rejected') throw step.reason;
  }
  if (options.includeNativeCacheFiles) await clearProviderCacheFiles();
}
