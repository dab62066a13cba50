import type { EpgProgram } from './epgTypes';
import type { LibraryKey, LibrarySection, ProviderPlaybackLocator } from './libraryTypes';

export interface CollectionItem {
  /** Equal to `libraryKey`. */
  id: LibraryKey;
  libraryKey: LibraryKey;
  providerId: string;
  providerName?: string;
  providerItemId: string;
  type: LibrarySection;
  name: string;
  icon?: string;
  isAdult?: boolean;
}

export interface FavoriteItem extends CollectionItem {
  categoryId?: string;
  addedAt: number;
  lastWatchedAt?: number;
}

/** Newest first, at most fifty. Positions are milliseconds. */
export interface RecentlyWatchedItem extends CollectionItem {
  extension?: string;
  directSource?: string;
  playbackLocator?: ProviderPlaybackLocator;
  lastWatchedAt: number;
  position?: number;
  duration?: number;
  seriesId?: string;
  episodeId?: string;
  episodeName?: string;
  seasonNumber?: number;
  episodeNumber?: number;
}

/** As screens have it. */
export interface ShownWatchedItem extends RecentlyWatchedItem {
  /** What was recorded, as far as the guide still knows it. Never stored. */
  program?: EpgProgram;
}
