/*
 * Gathers what a details screen shows of one film or series. An effect asks the library first, so
 * that something can appear early, and then the provider; both report through tell, which merges
 * partial answers into one record. The record carries the key of its title, and one that belongs
 * to another title is ignored. Metadata, the number of seasons and the flag for an empty series
 * are derived from that record on render.
 */
import { useEffect, useMemo, useState } from 'react';
import type { MediaInfoRouteParams } from '../../core/routeParams';
import type { LibraryMovie, LibrarySeries } from '../../library/libraryTypes';
import { isJsonObject, type JsonObject } from '../../providers/jsonObject';
import { isSeriesDetails } from '../../providers/series/seriesDetails';
import {
  hasExplicitEmptySeriesInfo,
  resolveSeriesSeasonCount,
} from '../../providers/series/seriesSeasonCount';
import { useIPTVLibraryAccess, useIPTVProviderDataActions } from '../../state';
import {
  buildMediaInfoMetadataId,
  mergeMediaInfoMetadata,
  normalizeLibraryMediaInfoMetadata,
  normalizeMediaInfoProviderMetadata,
} from './mediaInfoMetadata';

interface Loaded {
  /**
   * The title that the rest of the record belongs to; it is compared with the current one before
   * anything is used.
   */
  itemKey: string;
  movie: LibraryMovie | null;
  series: LibrarySeries | null;
  /**
   * Kept as it came, since its shape differs by request: series details, some other reply, or null
   * after a failure.
   */
  details: unknown;
  isLoading: boolean;
}

const COUNTS = [
  'seasons_count',
  'season_count',
  'total_seasons',
  'num_seasons',
  'seasons',
  'episodes',
] as const;

/** Providers put the number of seasons in many places; the library may know it, too. */
function countSeasons(details: unknown, series: LibrarySeries | null): number {
  // Details in the app's own shape list their seasons, so there is nothing to search for.
  if (isSeriesDetails(details)) return details.seasons.length;
  const reply: JsonObject = isJsonObject(details) ? details : {};
  const { info, data, series_data, result } = reply;
  const dataInfo = isJsonObject(data) ? data.info : undefined;
  // Earlier places win for each name, so a count inside info beats the same name at the top level,
  // and the library's series is asked last.
  const places = [info, dataInfo, data, series_data, result, reply, series].filter(isJsonObject);
  // The loose comparison skips null as well as undefined but lets 0 through, as 0 is an answer.
  const found = COUNTS.map((name) => [
    name,
    places.map((place) => place[name]).find((value) => value != null),
  ]);
  // Order matters: the counts found above have to come after the reply's own fields to override
  // them. The nested objects are then handed over as they were.
  return resolveSeriesSeasonCount({
    ...reply,
    seasonCount: series?.seasonCount,
    ...Object.fromEntries(found),
    ...{ info, data, series_data, result },
  });
}

/** What the library knows of a title, and then what its provider says. */
export function useTitleDetails({ id, type, providerId }: MediaInfoRouteParams) {
  const { getMovieById, getSeriesById } = useIPTVLibraryAccess();
  const { getVodInfo, getSeriesDetails } = useIPTVProviderDataActions();
  const isSeries = type === 'series';
  const itemKey = buildMediaInfoMetadataId(id, providerId, isSeries ? 'series' : 'movie');
  // A blank id makes an empty key; the raw id then stands in, so that the record and the requests
  // still have something to go by.
  const lookUpId = itemKey || id;
  const [stored, setStored] = useState<Loaded | null>(null);
  // An answer for another title is never shown.
  const loaded = stored?.itemKey === lookUpId ? stored : null;

  useEffect(() => {
    let isCurrent = true;
    // Merges one partial answer. What is known of the same title is kept, while a record of
    // another title is dropped and the defaults apply. itemKey is written last so that no part can
    // change it. The updater form matters because several answers may arrive between two renders.
    const tell = (part: Partial<Loaded>) => {
      if (!isCurrent) return;
      setStored((latest) => {
        const known = latest?.itemKey === lookUpId ? latest : null;
        return {
          movie: null,
          series: null,
          details: null,
          isLoading: true,
          ...known,
          ...part,
          itemKey: lookUpId,
        };
      });
    };
    async function load(): Promise<void> {
      // A failed lookup counts as "not in the library". tell is called even then, which is what
      // makes isRead true.
      if (isSeries) tell({ series: await getSeriesById(lookUpId, providerId).catch(() => null) });
      else tell({ movie: await getMovieById(lookUpId, providerId).catch(() => null) });
      // If the title changed during the lookup, the provider need not be asked at all.
      if (!isCurrent) return;
      // A refreshed answer replaces the details alone; it leaves isLoading to the main request.
      const onRevalidated = (details: unknown) => tell({ details });
      const asking = isSeries
        ? getSeriesDetails(lookUpId, providerId, { onRevalidated })
        : getVodInfo(lookUpId, providerId);
      // Loading ends here whether the provider answered or failed, so a failure leaves the
      // library's facts on show.
      tell({ details: await asking.catch(() => null), isLoading: false });
    }
    void load();
    return () => {
      isCurrent = false;
    };
  }, [isSeries, lookUpId, providerId, getMovieById, getSeriesById, getVodInfo, getSeriesDetails]);

  // When there is no record yet, the nulls are stable values, so the memos below are not
  // recomputed for want of one.
  const { movie = null, series = null, details = null } = loaded ?? {};
  const metadata = useMemo(
    () =>
      mergeMediaInfoMetadata({
        provider: normalizeMediaInfoProviderMetadata(
          isSeriesDetails(details) ? details.seriesMetadata : details,
        ),
        library: normalizeLibraryMediaInfoMetadata(movie ?? series),
      }),
    [details, movie, series],
  );
  const seasonCount = useMemo(
    () => (isSeries ? countSeasons(details, series) : 0),
    [isSeries, details, series],
  );
  // A count of 0 can also mean that nothing was found, so emptiness is asked for separately;
  // hasNoSeasons needs both.
  const isSaidToBeEmpty = isSeriesDetails(details)
    ? details.completeness === 'empty'
    : hasExplicitEmptySeriesInfo(details);
  return {
    itemKey,
    movie,
    series,
    /** The library has answered. */
    isRead: loaded !== null,
    metadata,
    seasonCount,
    /** The provider says that there are no seasons, which is not the same as saying nothing. */
    hasNoSeasons: isSeries && seasonCount === 0 && isSaidToBeEmpty,
    isLoading: loaded?.isLoading ?? true,
  };
}
