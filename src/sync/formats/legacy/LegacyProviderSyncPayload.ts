import type { ProviderType } from '../../../core/providerProfile';
import type { FavoriteItem, RecentlyWatchedItem } from '../../../library/collectionTypes';
import type { LibraryCustomizationState } from '../../../library/customization/customizationTypes';
import type { ProviderSyncSource } from '../ProviderSyncSource';

/** A provider without its login: what the second plain form kept of one. */
export interface ProviderSyncProfileDescriptor {
  id: string;
  name: string;
  type: ProviderType;
  /** The address without secrets; of a portal with its path. */
  serverOrigin: string;
  icon?: string;
  syncPriority?: 'normal' | 'live' | 'vod' | 'series';
}

export interface ProviderSyncPayload {
  schemaVersion: 2;
  exportedAt: string;
  profiles: ProviderSyncProfileDescriptor[];
  libraryCustomization: LibraryCustomizationState;
  favorites: FavoriteItem[];
  recentlyWatched: RecentlyWatchedItem[];
}

/** The plain file from before backups were encrypted. It is read to be taken over, never written. */
export type LegacyProviderSyncPayload =
  | {
      profileFormat: 'complete';
      schemaVersion: 1;
      importMode: 'merge';
      hasProviderUserAgent: boolean;
      source: ProviderSyncSource;
    }
  | { profileFormat: 'descriptor'; schemaVersion: 2; payload: ProviderSyncPayload };
