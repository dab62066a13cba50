import { useRef, useState } from 'react';
import { clock } from '../../native/clock';

export type LiveViewMode = 'list' | 'epg';

/** One press of some remotes arrives twice, and the second one would fall on what the first one brought. */
const SWITCH_GUARD_MS = 400;

/** Whether the live tab shows its list or the guide. On a phone each has a tab of its own. */
export function useLiveViewMode(forced: LiveViewMode | undefined) {
  const [chosen, setChosen] = useState<LiveViewMode>('list');
  const switchedAt = useRef(Number.NEGATIVE_INFINITY);
  const switchViewMode = (mode: LiveViewMode) => {
    const now = clock.monotonicNow();
    if (now - switchedAt.current < SWITCH_GUARD_MS) return;
    switchedAt.current = now;
    setChosen(mode);
  };
  return { viewMode: forced ?? chosen, switchViewMode };
}
