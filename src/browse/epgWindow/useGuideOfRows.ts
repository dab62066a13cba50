import { useCallback, useEffect, useRef } from 'react';
import type { LibraryChannel } from '../../library/libraryTypes';
import { useGuideOfShown } from './useGuideOfShown';

/** For a list of channels, which opens at `firstRow` and says from then on which row is the first in view. */
export function useGuideOfRows(
  channels: readonly LibraryChannel[],
  firstRow = 0,
): (rows: { first: number }) => void {
  const askForGuide = useGuideOfShown();
  // More channels come, and others are refreshed, while people are far down.
  const firstSeen = useRef(firstRow);
  useEffect(() => askForGuide(channels.slice(firstSeen.current)), [askForGuide, channels]);
  return useCallback(
    ({ first }) => {
      firstSeen.current = first;
      askForGuide(channels.slice(first));
    },
    [askForGuide, channels],
  );
}
