import { useCallback, useEffect, useState } from 'react';
import type { LibraryMovie, LibrarySeries } from '../../../library/libraryTypes';
import type { LibraryLoadCounts } from '../../../providers/libraryLoadTypes';
import { useIPTVLibraryAccess, useIPTVProfiles } from '../../../state';

/** More than a rail shows: the pick of the day is made among them. */
const POOL_LIMIT = 24;

interface LoadedLibrary {
  counts: LibraryLoadCounts;
  movies: readonly LibraryMovie[];
  series: readonly LibrarySeries[];
}

export interface HomeLibrary extends LoadedLibrary {
  isLoading: boolean;
  hasLoadError: boolean;
  reload(): void;
  /** Takes a title that has been hidden out of what is shown. */
  drop(id: string): void;
}

const NOTHING: LoadedLibrary = { counts: { channels: 0, movies: 0, series: 0 }, movies: [], series: [] };

/** The beginning of the library in scope. What is shown stays until the next load has ended. */
export function useHomeLibrary(): HomeLibrary {
  const { activeProviderId, getProviderLibraryCounts, queryMovies, querySeries } = useIPTVLibraryAccess();
  const { libraryScope } = useIPTVProfiles();
  const [library, setLibrary] = useState(NOTHING);
  const [state, setState] = useState({ isLoading: true, hasLoadError: false });
  const [attempt, setAttempt] = useState(0);

  // biome-ignore lint/correctness/useExhaustiveDependencies: the answers hang on the provider and the scope too
  useEffect(() => {
    let isLatest = true;
    const end = (loaded: LoadedLibrary, hasLoadError: boolean) => {
      if (!isLatest) return;
      setLibrary(loaded);
      setState({ isLoading: false, hasLoadError });
    };
    setState({ isLoading: true, hasLoadError: false });
    const page = { includeAdult: false, limit: POOL_LIMIT, offset: 0 };
    Promise.all([getProviderLibraryCounts(), queryMovies(page), querySeries(page)]).then(
      ([counts, movies, series]) => end({ counts, movies, series }, false),
      () => end(NOTHING, true),
    );
    return () => {
      isLatest = false;
    };
  }, [activeProviderId, libraryScope, getProviderLibraryCounts, queryMovies, querySeries, attempt]);

  const reload = useCallback(() => setAttempt((count) => count + 1), []);
  const drop = useCallback((id: string) => {
    const isKept = (item: { id: string }) => item.id !== id;
    setLibrary(({ counts, movies, series }) => ({
      counts,
      movies: movies.filter(isKept),
      series: series.filter(isKept),
    }));
  }, []);
  return { ...library, ...state, reload, drop };
}
