import type { ProviderProfile } from '../../core/providerProfile';
import type { FavoriteItem, RecentlyWatchedItem } from '../../library/collectionTypes';
import type { LibraryCustomizationState } from '../../library/customization/customizationTypes';
import type { ProviderSyncLineage } from './lineage';
import type { ProviderSyncTombstone } from './tombstones';

/** What all devices of a person have alike. */
export interface ProviderSyncSource {
  profiles: ProviderProfile[];
  currentProviderId: string | null;
  providerUserAgent: string;
  globalAdditionalEpgUrls?: string[];
  libraryCustomization: LibraryCustomizationState;
  favorites: FavoriteItem[];
  recentlyWatched: RecentlyWatchedItem[];
}

export const PROVIDER_SYNC_SCHEMA_VERSION = 5;

/** One revision of it, as the cloud keeps it. */
export interface ProviderSyncSnapshot extends ProviderSyncLineage, ProviderSyncSource {
  schemaVersion: typeof PROVIDER_SYNC_SCHEMA_VERSION;
  tombstones: ProviderSyncTombstone[];
}

/** The provider of a favourite or watched item; older ones name it only in their key. */
export function providerOfEntry({ providerId, libraryKey }: { providerId?: string; libraryKey: string }) {
  return providerId ?? libraryKey.split(':', 1)[0] ?? '';
}

export function sourceOf(snapshot: ProviderSyncSource): ProviderSyncSource {
  const { profiles, currentProviderId, providerUserAgent, globalAdditionalEpgUrls } = snapshot;
  const { libraryCustomization, favorites, recentlyWatched } = snapshot;
  return {
    profiles,
    currentProviderId,
    providerUserAgent,
    ...(globalAdditionalEpgUrls && { globalAdditionalEpgUrls }),
    libraryCustomization,
    favorites,
    recentlyWatched,
  };
}
