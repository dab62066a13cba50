import { useEffect, useReducer } from 'react';
import { followClock } from '../../core/timing/followClock';
import { clock } from '../../native/clock';

/**
 * The time, drawn anew with each minute and when people come back. It is that of each drawing: added to what is left
 * of a film, the time of the last minute would move the film's end about.
 */
export function usePlayerWallClock(): number {
  const [, drawAnew] = useReducer((drawings: number) => drawings + 1, 0);
  useEffect(() => followClock(drawAnew), []);
  return clock.now();
}
