import type { MediaInfoRouteParams, PlayerRouteParams } from '../../core/routeParams';
import type { CollectionItem, FavoriteItem, RecentlyWatchedItem } from '../../library/collectionTypes';
import type { LibraryMovie, LibrarySeries } from '../../library/libraryTypes';
import { entryDetails } from '../../library/playback/entryDetails';
import { entryToPlaybackStream } from '../../library/playback/entryToPlaybackStream';
import { movieToPlaybackStream } from '../../library/playback/movieToPlaybackStream';
import type { PlaybackStream } from '../../library/playback/PlaybackStream';
import { titleDetails } from '../../library/playback/titleDetails';
import type { LibraryAccess } from '../../state/libraryAccess/LibraryAccess';
import type { FeaturedRecommendation } from './featuredRecommendation';
import { HERO_KEY, type HomeTile } from './homeTiles';

export interface HomePlaybackServices extends Pick<LibraryAccess, 'getChannelById' | 'getMovieById'> {
  /** True: it has taken the request. */
  playStream(stream: PlaybackStream): boolean;
  openPlayer(params: PlayerRouteParams): unknown;
  openDetails(params: MediaInfoRouteParams): void;
}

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

  const openEntryDetails = (entry: CollectionItem, returnContentKey: string) =>
    openDetails({ ...entryDetails(entry), returnContentKey });
  const openTitleDetails = (item: LibraryMovie | LibrarySeries, returnContentKey?: string) =>
    openDetails({ ...titleDetails(item), returnContentKey });

  async function playRecent(entry: RecentlyWatchedItem, key: string): Promise<void> {
    if (entry.type === 'live') {
      const channel = await getChannelById(entry.id, entry.providerId);
      const stream = entryToPlaybackStream(entry, channel);
      const way = { focusChannelId: entry.id, returnGroupId: channel?.group ?? null };
      return stream ? play(stream, key, way) : undefined;
    }
    const movie = entry.type === 'vod' ? await getMovieById(entry.id, entry.providerId) : null;
    const stream = entryToPlaybackStream(entry, movie);
    return stream ? play(stream, key) : openEntryDetails(entry, key);
  }

  async function playFavoriteChannel(favorite: FavoriteItem, key: string): Promise<void> {
    const channel = await getChannelById(favorite.id, favorite.providerId);
    const stream = entryToPlaybackStream(favorite, channel, 'record');
    if (stream) play(stream, key, { focusChannelId: favorite.id, title: favorite.name });
  }

  async function press({ kind, key, item }: HomeTile): Promise<void> {
    if (kind === 'movie' || kind === 'series') return openTitleDetails(item, key);
    if (kind === 'recent') return playRecent(item, key);
    return item.type === 'live' ? playFavoriteChannel(item, key) : openEntryDetails(item, key);
  }

  return {
    /** A title that the library cannot find any more does nothing. */
    pressTile: (tile: HomeTile): void => void press(tile).catch(() => {}),

    openTileDetails({ kind, key, item }: HomeTile): void {
      if (kind === 'movie' || kind === 'series') openTitleDetails(item, key);
      else openEntryDetails(item, key);
    },

    playFeatured({ kind, item }: FeaturedRecommendation) {
      if (kind === 'series' || (!item.streamUrl && !item.playbackLocator)) return openTitleDetails(item);
      play(movieToPlaybackStream(item), HERO_KEY);
    },

    openFeaturedDetails: ({ item }: FeaturedRecommendation): void => openTitleDetails(item),
  };
}

export type HomePlayback = ReturnType<typeof createHomePlayback>;
