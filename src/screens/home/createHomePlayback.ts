import type { MediaInfoRouteParams, PlayerRouteParams } from '../../core/routeParams';
import type { CollectionItem, FavoriteItem, RecentlyWatchedItem } from '../../library/collectionTypes';
import type { LibraryMovie, LibrarySeries, ScopedIdentity } from '../../library/libraryTypes';
import type { PlaybackStream } from '../../library/playback/PlaybackStream';
import type { IPTVLibraryAccessValue } from '../../state/contexts/contextValues';
import type { FeaturedRecommendation } from './featuredRecommendation';
import { HERO_KEY, type HomeTile } from './homeTiles';

export interface HomePlaybackServices
  extends Pick<IPTVLibraryAccessValue, 'getChannelById' | 'getMovieById'> {
  /** True: it has taken the request. */
  playStream(stream: PlaybackStream): boolean;
  openPlayer(params: PlayerRouteParams): unknown;
  openDetails(params: MediaInfoRouteParams): void;
}

const identityOf = ({ providerId, providerName, providerItemId, libraryKey }: ScopedIdentity) => ({
  providerId,
  providerName,
  providerItemId,
  libraryKey,
});

/** What pressing something on the dashboard leads to: the player, or the details of the title. */
export function createHomePlayback(services: HomePlaybackServices) {
  const { getChannelById, getMovieById, playStream } = services;

  const play = (stream: PlaybackStream, returnContentKey: string, way: PlayerRouteParams = {}) => {
    if (!playStream(stream)) return;
    services.openPlayer({
      ...way,
      title: way.title ?? stream.name,
      returnTab: 'home',
      returnScreen: 'Home',
      returnContentKey,
    });
  };
  const openDetails = (params: MediaInfoRouteParams) =>
    services.openDetails({ ...params, returnTab: 'home' });

  const openEntryDetails = (entry: CollectionItem & { seriesId?: string }, returnContentKey: string) => {
    const isSeries = entry.type === 'series';
    openDetails({
      id: (isSeries && entry.seriesId) || entry.id,
      type: isSeries ? 'series' : 'vod',
      title: entry.name,
      cover: entry.icon,
      providerId: entry.providerId,
      returnContentKey,
    });
  };
  const openTitleDetails = (
    kind: 'movie' | 'series',
    item: LibraryMovie | LibrarySeries,
    returnContentKey?: string,
  ) =>
    openDetails({
      id: item.id,
      type: kind === 'series' ? 'series' : 'vod',
      title: item.name,
      cover: item.cover,
      streamUrl: 'streamUrl' in item ? item.streamUrl : undefined,
      providerId: item.providerId,
      returnContentKey,
    });

  async function playRecentChannel(entry: RecentlyWatchedItem, key: string): Promise<void> {
    const channel = await getChannelById(entry.id, entry.providerId);
    const address = entry.directSource || channel?.url || undefined;
    const playbackLocator = channel?.playbackLocator ?? entry.playbackLocator;
    if (!address && !playbackLocator) return;
    const stream: PlaybackStream = {
      ...identityOf(entry),
      id: entry.id,
      name: entry.name,
      type: 'live',
      icon: entry.icon || channel?.logo,
      url: address ?? '',
      direct_source: address,
      playbackLocator,
      isAdult: entry.isAdult ?? channel?.isAdult,
      categoryId: channel?.categoryId,
    };
    play(stream, key, { focusChannelId: entry.id, returnGroupId: channel?.group ?? null });
  }

  function playEpisode(entry: RecentlyWatchedItem, key: string) {
    const { directSource, playbackLocator } = entry;
    if (!directSource && !playbackLocator) return openEntryDetails(entry, key);
    const stream: PlaybackStream = {
      ...identityOf(entry),
      id: entry.episodeId ?? entry.id,
      name: entry.episodeName || entry.name,
      type: 'series',
      icon: entry.icon,
      url: directSource ?? '',
      direct_source: directSource,
      playbackLocator,
      isAdult: entry.isAdult,
      seriesId: entry.seriesId || entry.id,
      episodeId: entry.episodeId,
      episodeName: entry.episodeName,
      seasonNumber: entry.seasonNumber,
      episodeNumber: entry.episodeNumber,
      resumePosition: entry.position,
      resumeDuration: entry.duration,
    };
    play(stream, key);
  }

  async function playRecentMovie(entry: RecentlyWatchedItem, key: string): Promise<void> {
    const movie = await getMovieById(entry.id, entry.providerId);
    const address = entry.directSource || movie?.streamUrl || undefined;
    const playbackLocator = movie?.playbackLocator ?? entry.playbackLocator;
    if (!address && !playbackLocator) return openEntryDetails(entry, key);
    const stream: PlaybackStream = {
      ...identityOf(entry),
      id: entry.id,
      name: entry.name,
      type: entry.type,
      icon: entry.icon,
      url: address ?? '',
      direct_source: address,
      extension: entry.extension,
      playbackLocator,
      isAdult: entry.isAdult,
      resumePosition: entry.position,
      resumeDuration: entry.duration,
    };
    play(stream, key);
  }

  async function playFavoriteChannel(favorite: FavoriteItem, key: string): Promise<void> {
    const channel = await getChannelById(favorite.id, favorite.providerId);
    if (!channel?.url && !channel?.playbackLocator) return;
    const stream: PlaybackStream = {
      providerId: channel.providerId ?? favorite.providerId,
      providerName: channel.providerName ?? favorite.providerName,
      providerItemId: channel.providerItemId ?? favorite.providerItemId,
      libraryKey: channel.libraryKey ?? favorite.libraryKey,
      id: channel.id,
      name: channel.name || favorite.name,
      type: 'live',
      icon: channel.logo || favorite.icon,
      url: channel.url,
      playbackLocator: channel.playbackLocator,
      isAdult: channel.isAdult ?? favorite.isAdult,
      categoryId: channel.categoryId ?? favorite.categoryId,
    };
    play(stream, key, { focusChannelId: favorite.id, title: favorite.name });
  }

  async function press({ kind, key, item }: HomeTile): Promise<void> {
    if (kind === 'movie' || kind === 'series') return openTitleDetails(kind, item, key);
    if (kind === 'favorite')
      return item.type === 'live' ? playFavoriteChannel(item, key) : openEntryDetails(item, key);
    if (item.type === 'live') return playRecentChannel(item, key);
    return item.type === 'series' ? playEpisode(item, key) : playRecentMovie(item, key);
  }

  return {
    /** A title that the library cannot find any more does nothing. */
    pressTile: (tile: HomeTile): void => void press(tile).catch(() => {}),

    openTileDetails({ kind, key, item }: HomeTile): void {
      if (kind === 'movie' || kind === 'series') openTitleDetails(kind, item, key);
      else openEntryDetails(item, key);
    },

    playFeatured({ kind, item }: FeaturedRecommendation) {
      if (kind === 'series' || (!item.streamUrl && !item.playbackLocator))
        return openTitleDetails(kind, item);
      const stream: PlaybackStream = {
        ...identityOf(item),
        id: item.id,
        name: item.name,
        type: 'vod',
        icon: item.cover,
        url: item.streamUrl,
        direct_source: item.streamUrl || undefined,
        isAdult: item.isAdult,
        playbackLocator: item.playbackLocator,
      };
      play(stream, HERO_KEY);
    },

    openFeaturedDetails: ({ kind, item }: FeaturedRecommendation): void => openTitleDetails(kind, item),
  };
}

export type HomePlayback = ReturnType<typeof createHomePlayback>;
