import { favoriteOf, type NewFavorite } from '../../library/collections/favoriteOf';
import type { EpgProgram } from '../../library/epgTypes';
import { sectionOfKind } from '../../library/keys/librarySection';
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
    categoryId: channel.categoryId,
    isAdult: channel.isAdult,
    __profileId: providerId,
    __profileName: providerName,
    // The channel plays whichever provider is shown.
    __isCurrentProfile: true,
  };
}

/** What a hit stands for: of a programme, its channel. */
export function itemOfHit(hit: SearchHit) {
  const { logo, cover, categoryId, isAdult, playbackLocator, url = '' } = hit;
  const [libraryKey, name] = hit.mediaType === 'epg' ? [hit.channelId, hit.channelName] : [hit.id, hit.name];
  return {
    id: libraryKey,
    libraryKey,
    providerId: hit.__profileId,
    providerName: hit.__profileName,
    name,
    ...{ logo, cover, categoryId, isAdult, playbackLocator, url },
  };
}

/** What the heart of a hit is for. */
export function buildSearchResultFavoriteItem(hit: SearchHit): NewFavorite {
  return favoriteOf(itemOfHit(hit), hit.mediaType === 'epg' ? 'live' : sectionOfKind(hit.mediaType));
}
