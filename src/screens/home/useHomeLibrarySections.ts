/*
 * Loads the beginning of the library in scope and shapes it, together with the watched entries and
 * favourites handed in, into the lists of the home screen. The private loader owns the fetched
 * data, the loading state and the retry counter; the exported hook derives the rails, the featured
 * pick and the section order from them. Reloading raises the counter and so runs the fetch again,
 * while dropping a title edits the data already fetched.
 */
import { useCallback, useEffect, useMemo, useState } from 'react';
import type { FavoriteItem, RecentlyWatchedItem } from '../../library/collectionTypes';
import type { LibraryMovie, LibrarySeries } from '../../library/libraryTypes';
import type { LibraryLoadCounts } from '../../providers/libraryLoadTypes';
import { useIPTVLibraryAccess, useIPTVProfiles } from '../../state';
import { type FeaturedRecommendation, pickFeaturedRecommendation } from './featuredRecommendation';
import {
  getHomeContinueWatchingItems,
  getHomeFavoriteChannels,
  getHomeRecentlyWatchedItems,
  type HomeSectionId,
  selectHomeSectionIds,
} from './homeSections';

/**
 * Less than is fetched, so a dropped title leaves no gap: of 24 movies 23 remain, and the rail
 * still shows 14.
 */
const HOME_LIBRARY_SECTION_LIMIT = 14;
/** More than a rail shows: the pick of the day is made among them. */
const HOME_FEATURED_POOL_LIMIT = 24;

interface LoadedLibrary {
  counts: LibraryLoadCounts;
  movies: readonly LibraryMovie[];
  series: readonly LibrarySeries[];
}

interface LibraryLoad {
  isLoading: boolean;
  hasLoadError: boolean;
  reload(): void;
  /** Takes a title that has been hidden out of what is shown. */
  drop(id: string): void;
}

/**
 * counts describes the library as the provider reports it, not the lengths of the lists here.
 */
export interface HomeLibrarySections extends LibraryLoad {
  counts: LibraryLoadCounts;
  featured: FeaturedRecommendation | null;
  continueWatching: readonly RecentlyWatchedItem[];
  recentlyWatchedItems: readonly RecentlyWatchedItem[];
  trendingMovies: readonly LibraryMovie[];
  popularSeries: readonly LibrarySeries[];
  favoriteChannels: readonly FavoriteItem[];
  /** From top to bottom. */
  sectionIds: readonly HomeSectionId[];
}

/** What the dashboard shows. Each list stays the same until its own items change. */
export function useHomeLibrarySections(
  recentlyWatched: readonly RecentlyWatchedItem[],
  favorites: readonly FavoriteItem[],
  date: Date,
): HomeLibrarySections {
  // What remains in load is the counts, both state flags, reload and drop, which are passed on
  // unchanged.
  const { movies, series, ...load } = useLibraryLoad();
  // Depends on the date as well, so the pick can change with a new day without another fetch.
  const featured = useMemo(() => pickFeaturedRecommendation(movies, series, date), [movies, series, date]);
  const continueWatching = useMemo(() => getHomeContinueWatchingItems(recentlyWatched), [recentlyWatched]);
  const recentlyWatchedItems = useMemo(() => getHomeRecentlyWatchedItems(recentlyWatched), [recentlyWatched]);
  const favoriteChannels = useMemo(() => getHomeFavoriteChannels(favorites), [favorites]);
  const trendingMovies = useMemo(() => movies.slice(0, HOME_LIBRARY_SECTION_LIMIT), [movies]);
  const popularSeries = useMemo(() => series.slice(0, HOME_LIBRARY_SECTION_LIMIT), [series]);
  return {
    ...load,
    featured,
    continueWatching,
    recentlyWatchedItems,
    favoriteChannels,
    trendingMovies,
    popularSeries,
    sectionIds: selectHomeSectionIds({
      continueWatchingCount: continueWatching.length,
      favoriteChannelCount: favoriteChannels.length,
      recentlyWatchedCount: recentlyWatchedItems.length,
      movieCount: trendingMovies.length,
      seriesCount: popularSeries.length,
    }),
  };
}

/**
 * One shared object, so its empty arrays keep their identity and the memos built on them are not
 * recomputed after repeated failures.
 */
const NOTHING: LoadedLibrary = { counts: { channels: 0, movies: 0, series: 0 }, movies: [], series: [] };

/** The beginning of the library in scope. What is shown stays until the next load has ended. */
function useLibraryLoad(): LoadedLibrary & LibraryLoad {
  const access = useIPTVLibraryAccess();
  const { activeProviderId, catalogRevision, getProviderLibraryCounts, queryMovies, querySeries } = access;
  const { libraryScope } = useIPTVProfiles();
  const [library, setLibrary] = useState(NOTHING);
  // Starts as loading, since the effect runs only after the first render; otherwise that render
  // would pass for an empty library.
  const [state, setState] = useState({ isLoading: true, hasLoadError: false });
  const [attempt, setAttempt] = useState(0);

  // biome-ignore lint/correctness/useExhaustiveDependencies: the answers hang on the provider and the scope too
  useEffect(() => {
    // Belongs to one run of the effect. The cleanup clears it, so when the provider changes during
    // a fetch, the late answer for the old one is ignored, whether it succeeded or failed.
    let isLatest = true;
    const end = (loaded: LoadedLibrary, hasLoadError: boolean) => {
      if (!isLatest) return;
      setLibrary(loaded);
      setState({ isLoading: false, hasLoadError });
    };
    // Resets the flags but leaves the library alone, so the old titles stay on screen and an
    // earlier error disappears during a retry.
    setState({ isLoading: true, hasLoadError: false });
    const page = { includeAdult: false, limit: HOME_FEATURED_POOL_LIMIT, offset: 0 };
    // All three answers are needed: if only the series query fails, the counts and movies are
    // given up too, and the result is an empty library with hasLoadError set.
    Promise.all([getProviderLibraryCounts(), queryMovies(page), querySeries(page)]).then(
      ([counts, movies, series]) => end({ counts, movies, series }, false),
      () => end(NOTHING, true),
    );
    return () => {
      isLatest = false;
    };
  }, [
    activeProviderId,
    catalogRevision,
    libraryScope,
    getProviderLibraryCounts,
    queryMovies,
    querySeries,
    attempt,
  ]);

  // The number itself has no meaning; a new value is enough to run the effect again with the same
  // provider and scope.
  const reload = useCallback(() => setAttempt((count) => count + 1), []);
  const drop = useCallback((id: string) => {
    const isKept = (item: { id: string }) => item.id !== id;
    // Works on the newest state, so two drops in a row both take effect. The id is removed from
    // movies and series alike, while counts keeps its value until the next load.
    setLibrary(({ counts, movies, series }) => ({
      counts,
      movies: movies.filter(isKept),
      series: series.filter(isKept),
    }));
  }, []);
  return { ...library, ...state, reload, drop };
}
