import { useEffect, useState } from 'react';
import { isTV } from '../../core/device/runtimePlatform';
import { clock } from '../../native/clock';

const PULSE_MS = 220;

/** Each new key comes back for a short while, in which its element asks for preferred focus. */
export function useTVPreferredFocusKey(key: string | null | undefined, durationMs = PULSE_MS): string | null {
  const [active, setActive] = useState<string | null>(null);
  // biome-ignore lint/correctness/useExhaustiveDependencies: another duration is no new request
  useEffect(() => {
    if (!isTV) return;
    setActive(key || null);
    if (key) return clock.setTimer(() => setActive(null), durationMs);
  }, [key]);
  return active;
}
