import { useEffect, useState } from 'react';
import { isTV, platformOS } from '../../core/device/runtimePlatform';
import { getEpgTickIntervalMs } from '../../library/epgTimeline/epgTimeline';
import { appLifecycle } from '../../native/appLifecycle';
import { clock } from '../../native/clock';

/** The time by which programmes run. It stands still while nobody looks, and is right again at once. */
export function useLiveClock(): number {
  const [nowMs, setNowMs] = useState(clock.now);
  useEffect(() => {
    let stop = () => {};
    const tick = () => setNowMs(clock.now());
    const start = () => {
      stop = clock.setRepeating(tick, getEpgTickIntervalMs({ isTV, platformOS }));
    };
    start();
    const off = appLifecycle.subscribe((state) => {
      stop();
      if (state !== 'active') return;
      tick();
      start();
    });
    return () => {
      stop();
      off();
    };
  }, []);
  return nowMs;
}
