import { useMemo } from 'react';
import type { FavoriteItem, RecentlyWatchedItem } from '../../library/collectionTypes';
import type { LibraryMovie, LibrarySeries } from '../../library/libraryTypes';
import {
  getHomeContinueTileKey,
  getHomeFavoriteTileKey,
  getHomeRecentTileKey,
  type HomeRail,
  type HomeTile,
} from './homeTiles';
import type { HomeLibrarySections } from './useHomeLibrarySections';

const RAILS: Record<HomeRail['id'], Pick<HomeRail, 'titleKey' | 'seeAllTab'>> = {
  continueWatching: { titleKey: 'home.continueWatching', seeAllTab: 'recent' },
  favoriteChannels: { titleKey: 'home.favoriteChannels', seeAllTab: 'favorites' },
  recentlyWatched: { titleKey: 'home.recentlyWatched', seeAllTab: 'recent' },
  movies: { titleKey: 'movies', seeAllTab: 'movies' },
  series: { titleKey: 'series', seeAllTab: 'series' },
};

const continueTile = (item: RecentlyWatchedItem): HomeTile => ({
  kind: 'recent',
  key: getHomeContinueTileKey(item),
  item,
});
const recentTile = (item: RecentlyWatchedItem): HomeTile => ({
  kind: 'recent',
  key: getHomeRecentTileKey(item),
  item,
});
const favoriteTile = (item: FavoriteItem): HomeTile => ({
  kind: 'favorite',
  key: getHomeFavoriteTileKey(item),
  item,
});
const movieTile = (item: LibraryMovie): HomeTile => ({ kind: 'movie', key: `movie:${item.id}`, item });
const seriesTile = (item: LibrarySeries): HomeTile => ({ kind: 'series', key: `series:${item.id}`, item });

const useTiles = <Item>(items: readonly Item[], toTile: (item: Item) => HomeTile): readonly HomeTile[] =>
  useMemo(() => items.map(toTile), [items, toTile]);

/** One for each section. It keeps its tiles until its own items change. */
export function useHomeRails(sections: HomeLibrarySections): readonly HomeRail[] {
  const tiles = {
    continueWatching: useTiles(sections.continueWatching, continueTile),
    favoriteChannels: useTiles(sections.favoriteChannels, favoriteTile),
    recentlyWatched: useTiles(sections.recentlyWatchedItems, recentTile),
    movies: useTiles(sections.trendingMovies, movieTile),
    series: useTiles(sections.popularSeries, seriesTile),
  };
  return sections.sectionIds.map((id) => ({ id, ...RAILS[id], tiles: tiles[id] }));
}
