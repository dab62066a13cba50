import type { MediaInfoRouteParams } from '../../core/routeParams';
import type { CollectionItem, FavoriteItem, RecentlyWatchedItem } from '../../library/collectionTypes';
import type { LibraryChannel, LibraryMovie } from '../../library/libraryTypes';
import type { PlaybackStream } from '../../library/playback/PlaybackStream';
import type { IPTVLibraryAccessValue } from '../contexts/contextValues';
import type { TvTopShelfLink } from './parseTvTopShelfUrl';

export type TvTopShelfAction =
  | {
      type: 'play';
      stream: PlaybackStream;
      returnTab: 'recent' | 'favorites';
      /** Where the focus returns to after a channel. */
      focusChannelId?: string;
      title?: string;
    }
  | { type: 'media-info'; params: MediaInfoRouteParams };

export interface TvTopShelfSources extends Pick<IPTVLibraryAccessValue, 'getChannelById' | 'getMovieById'> {
  recentlyWatched: readonly RecentlyWatchedItem[];
  favorites: readonly FavoriteItem[];
}

/** What an entry and the library's record tell of one item. */
function streamOf(entry: CollectionItem, record: LibraryChannel | LibraryMovie | null) {
  const { id, libraryKey, name, type } = entry;
  const picture = record && ('url' in record ? record.logo : record.cover);
  return {
    id,
    libraryKey,
    name,
    type,
    providerId: entry.providerId || record?.providerId,
    providerName: entry.providerName || record?.providerName,
    providerItemId: entry.providerItemId || record?.providerItemId,
    icon: entry.icon || picture || undefined,
  };
}

function openDetails(entry: CollectionItem, movie: LibraryMovie | null, id = entry.id): TvTopShelfAction {
  const { providerId, icon } = streamOf(entry, movie);
  const type = entry.type === 'vod' ? 'vod' : 'series';
  return { type: 'media-info', params: { id, type, title: entry.name, cover: icon, providerId } };
}

function playChannel(channel: LibraryChannel): TvTopShelfAction {
  const { url, id, providerId, providerName, providerItemId, libraryKey, name, isAdult, playbackLocator } =
    channel;
  const stream: PlaybackStream = {
    url,
    id,
    providerId,
    providerName,
    providerItemId,
    libraryKey,
    name,
    icon: channel.logo,
    isAdult,
    playbackLocator,
    type: 'live',
  };
  return { type: 'play', stream, focusChannelId: id, returnTab: 'recent' };
}

async function openFavorite(
  favorite: FavoriteItem,
  sources: TvTopShelfSources,
): Promise<TvTopShelfAction | null> {
  const { id, providerId, type } = favorite;
  if (type !== 'live') {
    return openDetails(favorite, type === 'vod' ? await sources.getMovieById(id, providerId) : null);
  }
  const channel = await sources.getChannelById(id, providerId);
  if (!channel?.url && !channel?.playbackLocator) return null;
  const { url, playbackLocator, isAdult } = channel;
  const stream = { ...streamOf(favorite, channel), url, playbackLocator, isAdult };
  return { type: 'play', stream, focusChannelId: id, returnTab: 'favorites' };
}

function continueEpisode(entry: RecentlyWatchedItem): TvTopShelfAction {
  const { directSource, playbackLocator, isAdult, duration, position } = entry;
  const { seriesId = entry.id, episodeId, episodeName, seasonNumber, episodeNumber } = entry;
  if (!directSource && !playbackLocator) return openDetails(entry, null, seriesId);
  const title = episodeName || entry.name;
  const stream: PlaybackStream = {
    ...streamOf(entry, null),
    id: String(episodeId || entry.id),
    name: title,
    url: directSource ?? '',
    direct_source: directSource || undefined,
    playbackLocator,
    isAdult,
    seriesId,
    episodeId,
    episodeName,
    seasonNumber,
    episodeNumber,
    resumeDuration: duration,
    resumePosition: position,
  };
  return { type: 'play', stream, returnTab: 'recent', title };
}

async function continueRecent(
  entry: RecentlyWatchedItem,
  sources: TvTopShelfSources,
): Promise<TvTopShelfAction | null> {
  const { id, providerId, type, name } = entry;
  if (type === 'series') return continueEpisode(entry);
  const channel = type === 'live' ? await sources.getChannelById(id, providerId) : null;
  const movie = type === 'vod' ? await sources.getMovieById(id, providerId) : null;
  const url = entry.directSource || channel?.url || movie?.streamUrl || '';
  const playbackLocator = (channel ?? movie)?.playbackLocator ?? entry.playbackLocator;
  if (!url && !playbackLocator) return type === 'live' ? null : openDetails(entry, movie);
  const stream = { ...streamOf(entry, channel ?? movie), url, playbackLocator };
  if (type === 'live') {
    const isAdult = entry.isAdult === true || channel?.isAdult === true;
    return { type: 'play', stream: { ...stream, isAdult }, focusChannelId: id, returnTab: 'recent' };
  }
  const { isAdult, duration: resumeDuration, position: resumePosition } = entry;
  return {
    type: 'play',
    stream: { ...stream, direct_source: url || undefined, isAdult, resumeDuration, resumePosition },
    returnTab: 'recent',
    title: name,
  };
}

/** What a link from the launcher leads to; nothing when its item is gone. */
export async function resolveTvTopShelfAction(
  { kind, id }: TvTopShelfLink,
  sources: TvTopShelfSources,
): Promise<TvTopShelfAction | null> {
  const isLinked = ({ libraryKey }: CollectionItem) => libraryKey === id;
  if (kind === 'live') {
    const channel = await sources.getChannelById(id);
    return channel && playChannel(channel);
  }
  if (kind === 'favorite') {
    const favorite = sources.favorites.find(isLinked);
    return favorite ? openFavorite(favorite, sources) : null;
  }
  const entry = sources.recentlyWatched.find(isLinked);
  return entry ? continueRecent(entry, sources) : null;
}
