/*
 * Turns a parsed launcher link into either playback or an info page. A live link asks for the
 * channel directly, while the other kinds must first find their item in the favourites or the
 * watched list by library key. From there favourites and watched entries part ways: a favourite
 * film or series opens its page, a watched one resumes if a stream can be built. Null means that
 * there is nothing to open.
 */
import type { MediaInfoRouteParams } from '../../core/routeParams';
import type { CollectionItem, FavoriteItem, RecentlyWatchedItem } from '../../library/collectionTypes';
import { channelToPlaybackStream } from '../../library/playback/channelToPlaybackStream';
import { entryDetails } from '../../library/playback/entryDetails';
import { entryToPlaybackStream } from '../../library/playback/entryToPlaybackStream';
import type { PlaybackStream } from '../../library/playback/PlaybackStream';
import { findWatchedTitle } from '../playback/findWatchedTitle';
import type { EntrySources } from '../playback/useEntrySources';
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

export interface TvTopShelfSources extends EntrySources {
  recentlyWatched: readonly RecentlyWatchedItem[];
  favorites: readonly FavoriteItem[];
}

async function openFavorite(
  favorite: FavoriteItem,
  sources: TvTopShelfSources,
): Promise<TvTopShelfAction | null> {
  const { id, providerId, type } = favorite;
  // A film is read for the details of its page. A series goes without that read, and its page is
  // built from the favourite alone.
  if (type !== 'live') {
    const movie = type === 'vod' ? await sources.getMovieById(id, providerId) : null;
    return { type: 'media-info', params: entryDetails(favorite, movie) };
  }
  const stream = entryToPlaybackStream(favorite, await sources.getChannelById(id, providerId));
  // No stream can be built for a favourite whose channel is gone, and the null is passed on.
  return stream && { type: 'play', stream, focusChannelId: id, returnTab: 'favorites' };
}

async function continueRecent(
  entry: RecentlyWatchedItem,
  sources: TvTopShelfSources,
): Promise<TvTopShelfAction | null> {
  const { id, providerId, type } = entry;
  if (type === 'live') {
    const channel = await sources.getChannelById(id, providerId);
    // The channel may be null here. An entry with its own playback locator still yields a stream,
    // so a missing channel alone does not end the attempt.
    const stream = entryToPlaybackStream(entry, channel, 'entry', sources.getCatchupUrl);
    return stream && { type: 'play', stream, focusChannelId: id, returnTab: 'recent' };
  }
  const title = await findWatchedTitle(entry, sources);
  const stream = entryToPlaybackStream(entry, title);
  // Without a stream the info page is the way out, for instance for an episode that has no direct
  // source and whose series details were not found.
  if (!stream) return { type: 'media-info', params: entryDetails(entry, title) };
  return { type: 'play', stream, returnTab: 'recent', title: stream.name };
}

/** What a link from the launcher leads to; nothing when its item is gone. */
export async function resolveTvTopShelfAction(
  { kind, id }: TvTopShelfLink,
  sources: TvTopShelfSources,
): Promise<TvTopShelfAction | null> {
  const isLinked = ({ libraryKey }: CollectionItem) => libraryKey === id;
  if (kind === 'live') {
    // The link has no provider beside its id, so the lookup gets the library key alone. The
    // channel need not be a favourite or have been watched.
    const channel = await sources.getChannelById(id);
    if (!channel) return null;
    const stream = channelToPlaybackStream(channel);
    return { type: 'play', stream, focusChannelId: channel.id, returnTab: 'recent' };
  }
  if (kind === 'favorite') {
    const favorite = sources.favorites.find(isLinked);
    return favorite ? openFavorite(favorite, sources) : null;
  }
  const entry = sources.recentlyWatched.find(isLinked);
  return entry ? continueRecent(entry, sources) : null;
}
