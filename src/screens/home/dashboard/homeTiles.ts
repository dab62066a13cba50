/*
 * Turns library items, favourites and the watch history into dashboard tiles, and gives each tile
 * the key by which focus finds it. One test, `hasResumePosition`, splits the history between two
 * rails, so an entry never stands in both. `resolveHomeFocusTarget` then chooses among the keys of
 * the tiles on screen.
 */
import type { TranslationKey } from '../../../core/i18n/resources';
import type { HomeTabId } from '../../../core/routeParams';
import { applyFavoriteOrder } from '../../../library/collections/favorites';
import type { FavoriteItem, RecentlyWatchedItem } from '../../../library/collectionTypes';
import type { LibraryMovie, LibrarySeries } from '../../../library/libraryTypes';
import { isPlaybackCompleted } from '../../../library/playback/playbackCompletion';

/**
 * A kind added here joins `HomeTileKind` and the `HomeTile` union by itself.
 */
interface HomeTileItems {
  recent: RecentlyWatchedItem;
  favorite: FavoriteItem;
  movie: LibraryMovie;
  series: LibrarySeries;
}

export type HomeTileKind = keyof HomeTileItems;

export interface HomeTileOf<Kind extends HomeTileKind> {
  kind: Kind;
  /** Names the tile wherever focus has to find it again. */
  key: string;
  item: HomeTileItems[Kind];
}

/**
 * Indexing the mapped type by its own keys gives a union with one member per kind, so checking
 * `kind` narrows `item`. A plain `HomeTileOf<HomeTileKind>` would lose that link.
 */
export type HomeTile = { [Kind in HomeTileKind]: HomeTileOf<Kind> }[HomeTileKind];

export type HomeSectionId = 'continueWatching' | 'favoriteChannels' | 'recentlyWatched' | 'movies' | 'series';

export interface HomeRail {
  id: HomeSectionId;
  titleKey: TranslationKey;
  /** The tab that holds the rest. */
  seeAllTab: HomeTabId;
  tiles: readonly HomeTile[];
}

export const HERO_KEY = 'home:hero';
const RECENT_LIMIT = 10;
const FAVORITES_LIMIT = 12;

/**
 * A series entry adds its series and episode ids. An empty `seriesId` is dropped like a missing
 * one: library key K with episode 7 gives `recent:K:7` in both cases.
 */
export const getHomeRecentTileKey = (entry: RecentlyWatchedItem): string =>
  [
    'recent',
    entry.libraryKey,
    ...(entry.type === 'series' ? [entry.seriesId || undefined, entry.episodeId] : []),
  ]
    .filter((part) => part !== undefined)
    .join(':');
/**
 * The prefix tells the two history rails apart: an entry that moves from one to the other changes
 * its key.
 */
export const getHomeContinueTileKey = (entry: RecentlyWatchedItem): string =>
  `continue:${getHomeRecentTileKey(entry)}`;
export const getHomeFavoriteTileKey = (favorite: FavoriteItem): string => `favorite:${favorite.libraryKey}`;

/**
 * A missing position counts as 0 and gives false, as do NaN and infinity. Without a duration
 * nothing can be called completed, so position 300 alone is enough to resume.
 */
function hasResumePosition({ type, position = 0, duration }: RecentlyWatchedItem): boolean {
  if (type === 'live' || !(position > 0 && Number.isFinite(position))) return false;
  return !(duration !== undefined && isPlaybackCompleted(position, duration));
}

const recentTile = (item: RecentlyWatchedItem, key: string) => ({ kind: 'recent' as const, key, item });

/**
 * Filtered before the cut, so entries without a resume position do not use up the ten places.
 */
export const getHomeContinueWatchingTiles = (entries: readonly RecentlyWatchedItem[]) =>
  entries
    .filter(hasResumePosition)
    .slice(0, RECENT_LIMIT)
    .map((entry) => recentTile(entry, getHomeContinueTileKey(entry)));

export const getHomeRecentlyWatchedTiles = (entries: readonly RecentlyWatchedItem[]) =>
  entries
    .filter((entry) => !hasResumePosition(entry))
    .slice(0, RECENT_LIMIT)
    .map((entry) => recentTile(entry, getHomeRecentTileKey(entry)));

/** The channels among the newest favourites. */
export const getHomeFavoriteChannelTiles = (favorites: readonly FavoriteItem[]) =>
  applyFavoriteOrder(favorites)
    .slice(0, FAVORITES_LIMIT)
    .filter(({ type }) => type === 'live')
    .map((item) => ({ kind: 'favorite' as const, key: getHomeFavoriteTileKey(item), item }));

/**
 * The prefix keeps a movie and a series with the same id apart.
 */
export const getHomeMovieTiles = (movies: readonly LibraryMovie[]) =>
  movies.map((item) => ({ kind: 'movie' as const, key: `movie:${item.id}`, item }));

export const getHomeSeriesTiles = (series: readonly LibrarySeries[]) =>
  series.map((item) => ({ kind: 'series' as const, key: `series:${item.id}`, item }));

/** Where focus belongs: where the player was opened, else where it was last, else at the start. */
export function resolveHomeFocusTarget(
  returnKey: string | undefined,
  rememberedKey: string | undefined,
  orderedKeys: readonly string[],
): string | null {
  // Empty keys and keys of tiles that have gone are passed over. With tiles a and b, return key x
  // and remembered key b, the answer is b.
  const wanted = [returnKey, rememberedKey].find((key) => key && orderedKeys.includes(key));
  // Null only when there are no tiles at all.
  return wanted ?? orderedKeys[0] ?? null;
}
