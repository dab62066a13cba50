/** The text id of a library item across providers: provider id, kind and item id, URI-encoded, joined by ":". */
export type LibraryKey = string;

/** Kinds name items in queries, categories and the search. */
export type LibraryKind = 'live' | 'movie' | 'series';
export type LibraryItemKind = LibraryKind | 'season' | 'episode';
/** Sections name them in the customisation, the editor and the favourites; "vod" is the kind "movie". */
export type LibrarySection = 'live' | 'vod' | 'series';

/** The profiles that the library views cover. */
export type LibraryScope = { type: 'all' } | { type: 'profile'; profileId: string };

/** The provider-side reference of a stream without a direct address. Stored forms never hold `command`. */
export interface ProviderPlaybackLocator {
  source: 'stalker-api';
  section: LibrarySection;
  remoteId: string;
  categoryId?: string;
  command?: string;
  seriesId?: string;
  episodeId?: string;
  episodeNumber?: number;
}

/** What an item carries once it belongs to a profile; its `id` is then the library key. */
export interface ScopedIdentity {
  providerId?: string;
  providerName?: string;
  providerItemId?: string;
  libraryKey?: LibraryKey;
}

export interface LibraryChannel extends ScopedIdentity {
  id: string;
  providerOrder?: number;
  name: string;
  url: string;
  logo?: string;
  group?: string;
  categoryId?: string;
  tvgId?: string;
  epgChannelId?: string;
  streamId?: string | number;
  containerExtension?: string;
  isAdult?: boolean;
  tvArchive?: string | number;
  tvArchiveDuration?: string | number;
  catchupId?: string;
  catchupDays?: string | number;
  catchupSource?: string;
  /** In which an Xtream server reads the start of a recording: a name, or the minutes that it is ahead of UTC. */
  catchupTimeZone?: string | number;
  playbackLocator?: ProviderPlaybackLocator;
}

export interface LibraryMovie extends ScopedIdentity {
  id: string;
  providerOrder?: number;
  name: string;
  streamUrl: string;
  cover?: string;
  description?: string;
  rating?: string | number;
  voteAverage?: string | number;
  rating5Based?: string | number;
  group?: string;
  categoryId?: string;
  containerExtension?: string;
  isAdult?: boolean;
  playbackLocator?: ProviderPlaybackLocator;
}

export interface LibraryEpisode {
  id: string;
  name: string;
  streamUrl: string;
  episodeNumber: number;
  containerExtension?: string;
  playbackLocator?: ProviderPlaybackLocator;
}

export interface LibrarySeason {
  id: string;
  name: string;
  seasonNumber: number;
  episodes: LibraryEpisode[];
}

export interface LibrarySeries extends ScopedIdentity {
  id: string;
  providerOrder?: number;
  name: string;
  cover?: string;
  description?: string;
  rating?: string | number;
  voteAverage?: string | number;
  rating5Based?: string | number;
  group?: string;
  categoryId?: string;
  seasonCount?: number;
  seasons: LibrarySeason[];
  isAdult?: boolean;
  playbackLocator?: ProviderPlaybackLocator;
}

/** One category of one provider and kind. */
export interface LibraryCategory {
  providerId: string;
  kind: LibraryKind;
  categoryId: string;
  name: string;
  isAdult: boolean;
  sortOrder: number;
  count: number;
}

/** A playlist item whose id changed between two imports. Ids are the provider's own; episodes are "series". */
export interface M3UIdentityAlias {
  providerId: string;
  section: LibrarySection;
  oldItemId: string;
  newItemId: string;
}
