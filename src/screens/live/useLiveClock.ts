/*
 * Gives a component the current time as state and renews it whenever followClock calls back, so
 * that what depends on the time is drawn again.
 */
import { useEffect, useState } from 'react';
import { isTV, platformOS } from '../../core/device/runtimePlatform';
import { followClock } from '../../core/timing/followClock';
import { getEpgTickIntervalMs } from '../../library/epgTimeline/epgTimeline';
import { clock } from '../../native/clock';

const TICK_MS = getEpgTickIntervalMs({ isTV, platformOS });

/** The time by which programmes run. */
export function useLiveClock(): number {
  const [nowMs, setNowMs] = useState(clock.now);
  useEffect(() => followClock(() => setNowMs(clock.now()), TICK_MS), []);
  return nowMs;
}
