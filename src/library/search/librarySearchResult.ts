import type { ProviderProfile } from '../../core/providerProfile';
import { getRawProviderItemId, type ItemIdentity } from '../keys/itemIdentity';
import { buildLibraryKey, isLibraryKey } from '../keys/libraryKey';
import type {
  LibraryChannel,
  LibraryKey,
  LibraryKind,
  LibraryMovie,
  LibrarySeries,
  ProviderPlaybackLocator,
} from '../libraryTypes';

/** A hit of the library search. `resultKey` tells hits of different kinds and profiles apart. */
export interface LibrarySearchResult {
  resultKey: string;
  mediaType: LibraryKind;
  id: LibraryKey;
  name: string;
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

export function providerLibraryKindToMediaType(kind: string): LibraryKind {
  return kind === 'live' || kind === 'series' ? kind : 'movie';
}

export function getScopedLibraryResultId(
  providerId: string,
  kind: LibraryKind,
  record: ItemIdentity,
): LibraryKey {
  if (record.libraryKey) return record.libraryKey;
  const id = String(record.id);
  return isLibraryKey(id) ? id : buildLibraryKey(providerId, kind, getRawProviderItemId(record));
}

function kindFields(kind: LibraryKind, record: LibraryChannel | LibraryMovie | LibrarySeries) {
  const { url, logo, playbackLocator } = record as LibraryChannel;
  const { cover, streamUrl } = record as LibraryMovie;
  if (kind === 'live') return { url, logo, playbackLocator };
  return kind === 'series' ? { cover } : { cover, streamUrl, playbackLocator };
}

export function toLibrarySearchResult(
  kind: LibraryKind,
  record: LibraryChannel | LibraryMovie | LibrarySeries,
  profile: Pick<ProviderProfile, 'id' | 'name'>,
  currentProfileId: string | undefined,
): LibrarySearchResult {
  return {
    resultKey: `${profile.id}:${kind}:${getRawProviderItemId(record)}`,
    mediaType: providerLibraryKindToMediaType(kind),
    id: getScopedLibraryResultId(profile.id, kind, record),
    name: record.name,
    isAdult: record.isAdult,
    __profileId: profile.id,
    __profileName: profile.name,
    __isCurrentProfile: profile.id === currentProfileId,
    ...kindFields(kind, record),
  };
}
