/*
 * Supplies the seasons of a series with a status, a provider id and a way to retry. Seasons that
 * came with the series are shown at once; without them, or after a retry, an effect asks the
 * provider. Its answers pass through read, which tells a series that is truly empty from one that
 * could not be loaded. A retry merely raises a counter, and that runs the effect again.
 */
import { useEffect, useState } from 'react';
import { parseLibraryKey } from '../../library/keys/libraryKey';
import type { LibrarySeries } from '../../library/libraryTypes';
import { resolveSeriesInfoRequestId } from '../../providers/series/normalizeSeriesInfoSeasons';
import type { SeriesDetails } from '../../providers/series/seriesDetails';
import { useIPTVProviderDataActions } from '../../state';
import type { ListedSeason, SeasonRouteParams } from './seriesRoutes';

/**
 * 'explicitEmpty' means that the source vouches for there being no seasons; 'failed' also covers
 * an empty answer that nobody vouches for.
 */
type Status = 'loading' | 'loaded' | 'explicitEmpty' | 'failed';

interface Seasons {
  seasons: readonly ListedSeason[];
  status: Status;
}

/**
 * No seasons means 'loading' rather than empty, because the effect is about to ask the provider.
 */
const ownSeasons = ({ seasons }: LibrarySeries): Seasons => ({
  seasons,
  status: seasons.length > 0 ? 'loaded' : 'loading',
});

function read({ seasons, completeness, source }: SeriesDetails): Seasons {
  // A playlist holds all that there is.
  const isSaidToBeEmpty = completeness === 'empty' || source === 'embedded-m3u';
  return { seasons, status: seasons.length > 0 ? 'loaded' : isSaidToBeEmpty ? 'explicitEmpty' : 'failed' };
}

/** The seasons that came with the series, else those that its provider tells of. */
export function useSeasons({ series, providerId: givenProviderId }: SeasonRouteParams) {
  const { getSeriesDetails } = useIPTVProviderDataActions();
  const [shown, setShown] = useState(() => ownSeasons(series));
  const [retries, setRetries] = useState(0);
  // The provider is taken from the route, then from the series, and last from the key itself, for
  // a series that carries its provider nowhere else.
  const key = parseLibraryKey(series.libraryKey || series.id);
  const providerId = givenProviderId || series.providerId || key?.providerId;

  useEffect(() => {
    // Once a retry was asked for, the seasons at hand no longer suffice and the request below is
    // made.
    if (series.seasons.length > 0 && retries === 0) return setShown(ownSeasons(series));
    // Answers can arrive after the series has changed or the screen has gone; the cleanup clears
    // this so that they are dropped.
    let isCurrent = true;
    const show = (details: SeriesDetails | null) => {
      if (isCurrent) setShown(details ? read(details) : { seasons: [], status: 'failed' });
    };
    // Just the status changes, so seasons already known stay in the state while the request runs.
    setShown((latest) => ({ ...latest, status: 'loading' }));
    // show may run more than once: for the promise's answer and for a revalidated one. A rejection
    // is turned into null, which becomes 'failed'.
    getSeriesDetails(resolveSeriesInfoRequestId(series, providerId), providerId, {
      forceRefresh: retries > 0,
      onRevalidated: show,
    }).then(show, () => show(null));
    return () => {
      isCurrent = false;
    };
  }, [series, providerId, retries, getSeriesDetails]);
  return { ...shown, providerId, retry: () => setRetries((count) => count + 1) };
}
