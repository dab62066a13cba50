import { useEffect, useState } from 'react';
import { isTV, platformOS } from '../../core/device/runtimePlatform';
import { getDelayUntilNextClockMinute } from '../../core/timing/clockMinute';
import { getEpgTickIntervalMs } from '../../library/epgTimeline/epgTimeline';
import { appLifecycle } from '../../native/appLifecycle';
import { clock } from '../../native/clock';

/** The time by which programmes run. It stands still while nobody looks, and is right again at once. */
export function useLiveClock(): number {
  const [nowMs, setNowMs] = useState(clock.now);
  useEffect(() => {
    let stop = () => {};
    const start = () => {
      // Also with each minute on the wall: a programme that has ended must not run on.
      const untilMinute = getDelayUntilNextClockMinute(clock.now());
      stop = clock.setTimer(tick, Math.min(untilMinute, getEpgTickIntervalMs({ isTV, platformOS })));
    };
    const tick = () => {
      setNowMs(clock.now());
      start();
    };
    start();
    const off = appLifecycle.subscribe((state) => {
      stop();
      if (state === 'active') tick();
    });
    return () => {
      stop();
      off();
    };
  }, []);
  return nowMs;
}
