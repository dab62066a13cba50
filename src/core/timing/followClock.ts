import { appLifecycle } from '../../native/appLifecycle';
import { clock } from '../../native/clock';
import type { Off } from '../../native/off';
import { getDelayUntilNextClockMinute } from './clockMinute';

/** Calls with each minute on the wall, and as soon as people come back: meanwhile it stands still. */
export function followClock(tick: () => void, longestWaitMs = Number.POSITIVE_INFINITY): Off {
  let stop = () => {};
  const wait = () => {
    stop = clock.setTimer(go, Math.min(getDelayUntilNextClockMinute(clock.now()), longestWaitMs));
  };
  const go = () => {
    tick();
    wait();
  };
  const off = appLifecycle.subscribe((state) => {
    stop();
    if (state === 'active') go();
  });
  wait();
  return () => {
    stop();
    off();
  };
}
