import { useEffect, useState } from 'react';
import { isAndroidTV } from '../../core/device/runtimePlatform';
import { followClock } from '../../core/timing/followClock';
import { clock } from '../../native/clock';
import { deviceFacts } from '../../native/deviceFacts';

// Some sets sleep through the timer of a minute.
const LONGEST_WAIT_MS = isAndroidTV ? 15_000 : undefined;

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
  useEffect(() => followClock(() => setLabel(labelNow()), LONGEST_WAIT_MS), []);
  return label;
}
