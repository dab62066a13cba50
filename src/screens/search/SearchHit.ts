import type { Draft } from '../../library/collections/normalizeCollectionItem';
import type { FavoriteItem } from '../../library/collectionTypes';
import type { EpgProgram } from '../../library/epgTypes';
import type { LibraryChannel } from '../../library/libraryTypes';
import type { Scoped } from '../../library/scoping/scopeProviderLibraryItem';
import type { LibrarySearchResult } from '../../library/search/librarySearchResult';

/** A programme on one channel. It plays that channel. */
export interface GuideHit extends Omit<LibrarySearchResult, 'mediaType'> {
  mediaType: 'epg';
  programStart: number;
  channelId: string;
  channelName: string;
}

export type SearchHit = LibrarySearchResult | GuideHit;

export function toGuideHit(program: EpgProgram, channel: Scoped<LibraryChannel>): GuideHit {
  const { providerId, providerItemId, libraryKey, providerName, name, url, logo } = channel;
  return {
    resultKey: `${providerId}:epg:${providerItemId}:${program.start}`,
    mediaType: 'epg',
    id: `${libraryKey}:${program.start}`,
    name: program.title,
    programStart: program.start,
    channelId: libraryKey,
    channelName: name,
    url,
    logo,
    playbackLocator: channel.playbackLocator,
    isAdult: channel.isAdult,
    __profileId: providerId,
    __profileName: providerName,
    // The channel plays whichever provider is shown.
    __isCurrentProfile: true,
  };
}

/** What the heart of a hit stands for: of a programme, its channel. */
export function buildSearchResultFavoriteItem(hit: SearchHit): Draft<FavoriteItem> & { libraryKey: string } {
  const isGuide = hit.mediaType === 'epg';
  const id = isGuide ? hit.channelId : hit.id;
  return {
    id,
    libraryKey: id,
    providerId: hit.__profileId,
    providerName: hit.__profileName,
    type: hit.mediaType === 'movie' ? 'vod' : hit.mediaType === 'series' ? 'series' : 'live',
    name: isGuide ? hit.channelName : hit.name,
    icon: hit.logo || hit.cover,
    isAdult: hit.isAdult,
    addedAt: Date.now(),
  };
}
