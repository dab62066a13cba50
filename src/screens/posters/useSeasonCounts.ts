/*
 * Returns a function that tells how many seasons a poster has, and asks the provider when the
 * focused series has no known count. Focus must rest on it for half a second first. Answers are
 * kept in state under the base key, so copies of a tile share one count, and each new map gives
 * the returned function a new identity.
 */
import { useCallback, useEffect, useState } from 'react';
import { clock } from '../../native/clock';
import { resolveSeriesInfoRequestId } from '../../providers/series/normalizeSeriesInfoSeasons';
import type { SeriesDetails } from '../../providers/series/seriesDetails';
import { resolveSeriesSeasonCount } from '../../providers/series/seriesSeasonCount';
import { useIPTVProviderDataActions } from '../../state';
import { baseKeyOf, type PosterEntry } from './posterEntries';

/** Whoever walks past a series does not want to know. */
const REST_MS = 500;

/** The seasons that the provider tells of are asked for one series at a time: the one that the focus rests on. */
export function useSeasonCounts(previewed: PosterEntry | undefined, isActive: boolean) {
  const { getSeriesDetails } = useIPTVProviderDataActions();
  const [counts, setCounts] = useState<ReadonlyMap<string, number>>(() => new Map());
  // Changed in place, as nothing is drawn from it: it only stops a second request for a series
  // while one is running.
  const [beingRead] = useState(() => new Set<string>());

  const countOf = useCallback(
    ({ key, title }: PosterEntry): number =>
      counts.get(baseKeyOf(key)) ?? ('seasons' in title ? resolveSeriesSeasonCount({ ...title }) : 0),
    [counts],
  );

  const series = previewed && 'seasons' in previewed.title ? previewed.title : undefined;
  const baseKey = previewed ? baseKeyOf(previewed.key) : '';
  // A confirmed 0 is in the map as well, so a series without seasons is not asked about again.
  const isWanted = isActive && previewed && !counts.has(baseKey) && countOf(previewed) === 0;
  useEffect(() => {
    if (!isWanted || !series) return;
    const requestId = resolveSeriesInfoRequestId(series, series.providerId);
    if (!requestId || beingRead.has(baseKey)) return;
    const take = (details: SeriesDetails | null, isFresh: boolean) => {
      const count = details?.seasons.length ?? 0;
      // Nothing said is not the same as none.
      if (count === 0 && details?.completeness !== 'empty') return;
      setCounts((known) => {
        // Returning the same map spares a render. A first answer never replaces a known count, but
        // a revalidated one does: if 12 came that way, a late first answer of 10 is dropped.
        if (known.get(baseKey) === count || (known.has(baseKey) && !isFresh)) return known;
        return new Map(known).set(baseKey, count);
      });
    };
    // The result serves as the effect's cleanup, which React runs when the focus moves on. A
    // request already sent still files its answer under its own key.
    return clock.setTimer(() => {
      beingRead.add(baseKey);
      getSeriesDetails(requestId, series.providerId, {
        turn: 'later',
        onRevalidated: (details) => take(details, true),
      })
        .then(
          (details) => take(details, false),
          () => {},
        )
        .finally(() => beingRead.delete(baseKey));
    }, REST_MS);
  }, [isWanted, series, baseKey, beingRead, getSeriesDetails]);

  return countOf;
}
