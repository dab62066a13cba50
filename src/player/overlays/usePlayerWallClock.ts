import { useEffect, useReducer } from 'react';
import { getDelayUntilNextClockMinute } from '../../core/timing/clockMinute';
import { appLifecycle } from '../../native/appLifecycle';
import { clock } from '../../native/clock';

/**
 * The time, drawn anew with each minute and when people come back. It is that of each drawing: added to what is left
 * of a film, the time of the last minute would move the film's end about.
 */
export function usePlayerWallClock(): number {
  const [, drawAnew] = useReducer((drawings: number) => drawings + 1, 0);
  useEffect(() => {
    let stop = () => {};
    const waitForMinute = () => {
      stop = clock.setTimer(tick, getDelayUntilNextClockMinute(clock.now()));
    };
    const tick = () => {
      drawAnew();
      waitForMinute();
    };
    waitForMinute();
    const off = appLifecycle.subscribe((state) => {
      if (state !== 'active') return;
      stop();
      tick();
    });
    return () => {
      stop();
      off();
    };
  }, []);
  return clock.now();
}
