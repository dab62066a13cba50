/*
 * Decides which sections the home screen shows and which entries fill them. One private test on
 * the playback position splits the watched entries, so each belongs to either continue watching or
 * recently watched, never to both. The section ids follow from the counts of the finished lists,
 * which is why a section without entries drops out.
 */
import { applyFavoriteOrder } from '../../library/collections/favorites';
import type { FavoriteItem, RecentlyWatchedItem } from '../../library/collectionTypes';
import { isPlaybackCompleted } from '../../library/playback/playbackCompletion';

export type HomeSectionId = 'continueWatching' | 'favoriteChannels' | 'recentlyWatched' | 'movies' | 'series';

export interface HomeSectionCounts {
  continueWatchingCount: number;
  favoriteChannelCount: number;
  recentlyWatchedCount: number;
  movieCount: number;
  seriesCount: number;
}

const RECENT_LIMIT = 10;
/**
 * Applied before the channels are picked out: if 5 of the first 12 favourites are live, the result
 * has 5 entries, even when more channels follow.
 */
const HOME_FAVORITES_LIMIT = 12;

/**
 * The order of these pairs is the order on screen, since filter and map keep it.
 */
const SECTIONS: readonly (readonly [HomeSectionId, keyof HomeSectionCounts])[] = [
  ['continueWatching', 'continueWatchingCount'],
  ['favoriteChannels', 'favoriteChannelCount'],
  ['recentlyWatched', 'recentlyWatchedCount'],
  ['movies', 'movieCount'],
  ['series', 'seriesCount'],
];

/** Those that have something to show, from top to bottom. */
export const selectHomeSectionIds = (counts: HomeSectionCounts): HomeSectionId[] =>
  SECTIONS.filter(([, count]) => counts[count] > 0).map(([id]) => id);

/**
 * An unknown duration does not rule out resuming: a film at position 300 without a duration
 * passes, while one with a duration must also not count as completed. Zero, negative and
 * non-finite positions fail.
 */
function hasResumePosition({ type, position = 0, duration }: RecentlyWatchedItem): boolean {
  if (type === 'live' || !(position > 0 && Number.isFinite(position))) return false;
  return !(duration !== undefined && isPlaybackCompleted(position, duration));
}

/**
 * Filters before it cuts, so entries that cannot be resumed do not use up the limit.
 */
export const getHomeContinueWatchingItems = (
  recentlyWatched: readonly RecentlyWatchedItem[],
  limit = RECENT_LIMIT,
): RecentlyWatchedItem[] => recentlyWatched.filter(hasResumePosition).slice(0, limit);

export const getHomeRecentlyWatchedItems = (
  recentlyWatched: readonly RecentlyWatchedItem[],
  limit = RECENT_LIMIT,
): RecentlyWatchedItem[] => recentlyWatched.filter((entry) => !hasResumePosition(entry)).slice(0, limit);

/** The channels among the newest favourites. */
export const getHomeFavoriteChannels = (favorites: readonly FavoriteItem[]): FavoriteItem[] =>
  applyFavoriteOrder(favorites)
    .slice(0, HOME_FAVORITES_LIMIT)
    .filter(({ type }) => type === 'live');
