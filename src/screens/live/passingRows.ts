import { useEffect, useState } from 'react';
import { clock } from '../../native/clock';

/** Longer than a remote takes from one repeat of a held key to the next. */
const REPEAT_MS = 250;
let lastLeap = Number.NEGATIVE_INFINITY;

/** For each leap of a held page key. */
export function markRowsPassing(): void {
  lastLeap = clock.monotonicNow();
}

const arePassing = () => clock.monotonicNow() - lastLeap < REPEAT_MS;

/**
 * Whether something drawn just now is there to be looked at. A held page key goes by thousands of channels: their logos
 * would keep the host and the provider busy while the next channels wait.
 */
export function useIsStaying(): boolean {
  const [isStaying, setStaying] = useState(() => !arePassing());
  useEffect(() => {
    if (!isStaying) return clock.setRepeating(() => setStaying(!arePassing()), REPEAT_MS);
  }, [isStaying]);
  return isStaying;
}
