import { useEffect, useState } from 'react';
import { clock } from '../../native/clock';
import { getNextFeaturedRecommendationRefreshDelayMs } from './featuredRecommendation';

/** The day of the pick: the next one begins at midnight. */
export function useFeaturedDate(): Date {
  const [date, setDate] = useState(() => new Date(clock.now()));
  // biome-ignore lint/correctness/useExhaustiveDependencies: each new date waits for the one after it
  useEffect(
    () => clock.setTimer(() => setDate(new Date(clock.now())), getNextFeaturedRecommendationRefreshDelayMs()),
    [date],
  );
  return date;
}
