/*
 * Keeps the featured title in step with the calendar. The date is state: when the timer sets it,
 * the pick is made again and the effect starts the timer for the following day.
 */
import { useEffect, useMemo, useState } from 'react';
import { clock } from '../../../native/clock';
import {
  type FeaturedRecommendation,
  getNextFeaturedRecommendationRefreshDelayMs,
  pickFeaturedRecommendation,
} from './featuredRecommendation';
import type { HomeLibrary } from './useHomeLibrary';

const today = () => new Date(clock.now());

/** The pick of the day, and at midnight the next one. */
export function useFeaturedRecommendation({ movies, series }: HomeLibrary): FeaturedRecommendation | null {
  const [date, setDate] = useState(today);
  // What `setTimer` returns becomes the cleanup of the effect.
  useEffect(
    () => clock.setTimer(() => setDate(today()), getNextFeaturedRecommendationRefreshDelayMs(date)),
    [date],
  );
  return useMemo(() => pickFeaturedRecommendation(movies, series, date), [movies, series, date]);
}
