import type { HomeTabId, MediaInfoRouteParams, PlayerRouteParams } from '../core/routeParams';
import type { CollectionItem, FavoriteItem, ShownWatchedItem } from '../library/collectionTypes';
import { entryDetails } from '../library/playback/entryDetails';
import { entryToPlaybackStream } from '../library/playback/entryToPlaybackStream';
import type { PlaybackStream } from '../library/playback/PlaybackStream';
import type { LibraryAccess } from '../state/libraryAccess/LibraryAccess';

export interface EntryPlaybackServices extends Pick<LibraryAccess, 'getChannelById' | 'getMovieById'> {
  /** True: it has taken the request. */
  playStream(stream: PlaybackStream): boolean;
  openPlayer(params: PlayerRouteParams): unknown;
  openDetails(params: MediaInfoRouteParams): void;
}

export interface EntryPlaybackPlace {
  returnTab: HomeTabId;
  /** Whose name and picture the player shows of something watched, where the library has its own. */
  leading: 'entry' | 'record';
}

/** What pressing a favourite or something watched leads to: the player, or the details of the title. */
export function createEntryPlayback(place: EntryPlaybackPlace, services: EntryPlaybackServices) {
  const { returnTab, leading } = place;
  const { getChannelById, getMovieById, playStream } = services;

  const play = (stream: PlaybackStream, returnContentKey: string, way: PlayerRouteParams = {}) => {
    if (!playStream(stream)) return;
    // A channel gives its own name, which changes when people zap.
    const title = stream.type === 'live' ? undefined : (way.title ?? stream.name);
    services.openPlayer({ ...way, title, returnTab, returnScreen: 'Home', returnContentKey });
  };
  const openDetails = (params: MediaInfoRouteParams) => services.openDetails({ ...params, returnTab });
  const openEntryDetails = (entry: CollectionItem, returnContentKey: string) =>
    openDetails({ ...entryDetails(entry), returnContentKey });

  return {
    play,
    openDetails,
    openEntryDetails,

    async pressRecent(entry: ShownWatchedItem, key: string): Promise<void> {
      if (entry.type === 'live') {
        const channel = await getChannelById(entry.id, entry.providerId);
        const stream = entryToPlaybackStream(entry, channel, leading);
        const way = { focusChannelId: entry.id, returnGroupId: channel?.group ?? null };
        return stream ? play(stream, key, way) : undefined;
      }
      const movie = entry.type === 'vod' ? await getMovieById(entry.id, entry.providerId) : null;
      const stream = entryToPlaybackStream(entry, movie, leading);
      const title = entry.episodeName || entry.name;
      return stream ? play(stream, key, { title }) : openEntryDetails(entry, key);
    },

    async pressFavorite(favorite: FavoriteItem, key: string): Promise<void> {
      if (favorite.type !== 'live') return openEntryDetails(favorite, key);
      const channel = await getChannelById(favorite.id, favorite.providerId);
      const stream = entryToPlaybackStream(favorite, channel, 'record');
      if (stream) play(stream, key, { focusChannelId: favorite.id });
    },
  };
}
