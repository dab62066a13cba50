import { useCallback, useEffect, useRef } from 'react';
import type { LibraryChannel } from '../../library/libraryTypes';
import { useGuideOfShown } from './useGuideOfShown';

/** Which rows of such a list count as in view. */
export const VISIBLE = { share: 0.3, forMs: 120 };

/** Also where less are in view: people go on down. */
const FEWEST_CHANNELS = 12;

/** For a list of channels, which opens at `firstRow` and says from then on which rows are in view. */
export function useGuideOfRows(
  channels: readonly LibraryChannel[],
  firstRow = 0,
): (rows: { first: number; last?: number }) => void {
  const askForGuide = useGuideOfShown();
  // More channels come, and others are refreshed, while people are far down.
  const inView = useRef<{ first: number; last?: number }>({ first: firstRow });
  const ask = useCallback(() => {
    const { first, last = first } = inView.current;
    askForGuide(channels.slice(first, Math.max(last + 1, first + FEWEST_CHANNELS)));
  }, [askForGuide, channels]);
  useEffect(ask, [ask]);
  return useCallback(
    (rows) => {
      inView.current = rows;
      ask();
    },
    [ask],
  );
}
