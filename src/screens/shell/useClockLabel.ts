import { useEffect, useState } from 'react';
import { isAndroidTV } from '../../core/device/runtimePlatform';
import { getDelayUntilNextClockMinute } from '../../core/timing/clockMinute';
import { appLifecycle } from '../../native/appLifecycle';
import { clock } from '../../native/clock';
import { deviceFacts } from '../../native/deviceFacts';

// Some sets sleep through the timer of a minute.
const ANDROID_TV_REFRESH_MS = 15_000;

/** In the device's own language and order, whatever the app speaks. */
const format = new Intl.DateTimeFormat(deviceFacts.locales()[0]?.languageTag, {
  weekday: 'short',
  day: '2-digit',
  month: 'short',
  hour: '2-digit',
  minute: '2-digit',
});

const labelNow = () => format.format(clock.now());

/** Date and time, changed as soon as a new minute begins. */
export function useClockLabel(): string {
  const [label, setLabel] = useState(labelNow);
  useEffect(() => {
    const refresh = () => setLabel(labelNow());
    let stopTimer = () => {};
    const tick = () => {
      refresh();
      stopTimer();
      stopTimer = clock.setTimer(tick, getDelayUntilNextClockMinute(clock.now()));
    };
    tick();
    const ends = [appLifecycle.subscribe((state) => state === 'active' && tick())];
    if (isAndroidTV) ends.push(clock.setRepeating(refresh, ANDROID_TV_REFRESH_MS));
    return () => {
      stopTimer();
      for (const end of ends) end();
    };
  }, []);
  return label;
}
