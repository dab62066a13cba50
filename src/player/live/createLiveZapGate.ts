import { clock } from '../../native/clock';

export const ZAP_MIN_INTERVAL_MS = 200;

/** False: nothing has been changed after all. */
type SourceChange = () => boolean;

export interface LiveZapGate {
  request(change: SourceChange): void;
  dispose(): void;
}

/** Lets one change of the source through at a time. Of those that come faster, the last one waits for its turn. */
export function createLiveZapGate(minIntervalMs = ZAP_MIN_INTERVAL_MS): LiveZapGate {
  let lastChangeAt = Number.NEGATIVE_INFINITY;
  let waiting: SourceChange | null = null;
  let cancelFlush: (() => void) | null = null;

  const run = (change: SourceChange) => {
    if (change()) lastChangeAt = clock.now();
  };
  const flush = () => {
    cancelFlush = null;
    const change = waiting;
    waiting = null;
    if (change) run(change);
  };
  return {
    request(change) {
      const elapsed = clock.now() - lastChangeAt;
      if (!cancelFlush && elapsed >= minIntervalMs) return run(change);
      waiting = change;
      cancelFlush ??= clock.setTimer(flush, Math.max(1, minIntervalMs - Math.max(0, elapsed)));
    },
    dispose() {
      cancelFlush?.();
      cancelFlush = null;
      waiting = null;
    },
  };
}
