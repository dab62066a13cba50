/*
 * Builds the dashboard rails from the history, the favourites and the loaded library. They appear
 * in the order of `RAILS`, and the tiles are looked up by the id of the rail.
 */
import { useMemo } from 'react';
import { useIPTVCollections } from '../../../state';
import {
  getHomeContinueWatchingTiles,
  getHomeFavoriteChannelTiles,
  getHomeMovieTiles,
  getHomeRecentlyWatchedTiles,
  getHomeSeriesTiles,
  type HomeRail,
} from './homeTiles';
import type { HomeLibrary } from './useHomeLibrary';

/**
 * `useHomeLibrary` loads up to 24 titles of a kind; the rail shows the first 14.
 */
const RAIL_LIMIT = 14;

const RAILS: readonly Omit<HomeRail, 'tiles'>[] = [
  { id: 'continueWatching', titleKey: 'home.continueWatching', seeAllTab: 'recent' },
  { id: 'favoriteChannels', titleKey: 'home.favoriteChannels', seeAllTab: 'favorites' },
  { id: 'recentlyWatched', titleKey: 'home.recentlyWatched', seeAllTab: 'recent' },
  { id: 'movies', titleKey: 'movies', seeAllTab: 'movies' },
  { id: 'series', titleKey: 'series', seeAllTab: 'series' },
];

/** The rails that have something to show. Each keeps its tiles until its own items change. */
export function useHomeRails({ movies, series }: HomeLibrary): readonly HomeRail[] {
  const { recentlyWatched, favorites } = useIPTVCollections();
  // Each memo hangs on its own source, so a new favourite leaves the movie tiles as they were.
  const tiles = {
    continueWatching: useMemo(() => getHomeContinueWatchingTiles(recentlyWatched), [recentlyWatched]),
    favoriteChannels: useMemo(() => getHomeFavoriteChannelTiles(favorites), [favorites]),
    recentlyWatched: useMemo(() => getHomeRecentlyWatchedTiles(recentlyWatched), [recentlyWatched]),
    movies: useMemo(() => getHomeMovieTiles(movies.slice(0, RAIL_LIMIT)), [movies]),
    series: useMemo(() => getHomeSeriesTiles(series.slice(0, RAIL_LIMIT)), [series]),
  };
  // The rail objects are new at each render; only the `tiles` arrays in them stay the same.
  return RAILS.map((rail) => ({ ...rail, tiles: tiles[rail.id] })).filter((rail) => rail.tiles.length > 0);
}
