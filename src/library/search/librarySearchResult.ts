import type {
  LibraryChannel,
  LibraryKey,
  LibraryKind,
  LibraryMovie,
  ProviderPlaybackLocator,
} from '../libraryTypes';
import type { LibraryItem, Scoped } from '../scoping/scopeProviderLibraryItem';

/** A hit of the library search. `resultKey` tells hits of different kinds and profiles apart. */
export interface LibrarySearchResult {
  resultKey: string;
  mediaType: LibraryKind;
  id: LibraryKey;
  name: string;
  categoryId?: string;
  isAdult?: boolean;
  __profileId: string;
  __profileName: string;
  __isCurrentProfile: boolean;
  url?: string;
  logo?: string;
  cover?: string;
  streamUrl?: string;
  playbackLocator?: ProviderPlaybackLocator;
}

function kindFields(kind: LibraryKind, item: LibraryItem) {
  const { url, logo, playbackLocator } = item as LibraryChannel;
  const { cover, streamUrl } = item as LibraryMovie;
  if (kind === 'live') return { url, logo, playbackLocator };
  return kind === 'series' ? { cover } : { cover, streamUrl, playbackLocator };
}

export function toLibrarySearchResult(
  kind: LibraryKind,
  item: Scoped<LibraryItem>,
  currentProfileId: string | undefined,
): LibrarySearchResult {
  const { libraryKey, providerId, providerName, providerItemId, name, categoryId, isAdult } = item;
  return {
    resultKey: `${providerId}:${kind}:${providerItemId}`,
    mediaType: kind,
    id: libraryKey,
    name,
    categoryId,
    isAdult,
    __profileId: providerId,
    __profileName: providerName,
    __isCurrentProfile: providerId === currentProfileId,
    ...kindFields(kind, item),
  };
}
