import { useEffect, useState } from 'react';
import { getDelayUntilNextClockMinute } from '../../core/timing/clockMinute';
import { appLifecycle } from '../../native/appLifecycle';
import { clock } from '../../native/clock';
import { deviceFacts } from '../../native/deviceFacts';

const format = new Intl.DateTimeFormat(deviceFacts.locales()[0]?.languageTag, {
  hour: '2-digit',
  minute: '2-digit',
});

/** In the device's own way of writing it. */
export const formatTimeOfDay = (time: number): string => format.format(time);

/** The time, drawn anew with each minute and when people come back. */
export function usePlayerWallClock(): number {
  const [now, setNow] = useState(() => clock.now());
  useEffect(() => {
    const stop = clock.setTimer(() => setNow(clock.now()), getDelayUntilNextClockMinute(now));
    const off = appLifecycle.subscribe((state) => state === 'active' && setNow(clock.now()));
    return () => {
      stop();
      off();
    };
  }, [now]);
  return now;
}
