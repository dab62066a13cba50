import { clock } from '../../../native/clock';

export interface HomeTabFocusRequest {
  delayMs: number;
  /** Whether the step may still act. */
  canRun(): boolean;
  /** False: focus did not take, and the request waits for `retryPending`. */
  run(): boolean | undefined;
}

export interface HomeTabFocusScheduler {
  /** Takes the place of the request before it. Gives the generation that it runs under, nothing once disposed. */
  schedule(request: HomeTabFocusRequest): number | undefined;
  /** One more attempt of a request that did not take. */
  retryPending(): void;
  invalidate(): void;
  dispose(): void;
}

/** Moves focus once, a while after a tab was pressed, unless something newer has happened by then. */
export function createHomeTabFocusScheduler(): HomeTabFocusScheduler {
  let generation = 0;
  let isDisposed = false;
  let stopTimer = () => {};
  let pending: HomeTabFocusRequest | null = null;

  const invalidate = () => {
    generation += 1;
    pending = null;
    stopTimer();
  };
  const attempt = (request: HomeTabFocusRequest, token: number) => {
    if (token !== generation || !request.canRun()) return;
    const hasTaken = request.run() !== false;
    if (!hasTaken && token === generation) pending = request;
  };
  return {
    schedule(request) {
      invalidate();
      if (isDisposed) return undefined;
      const token = generation;
      stopTimer = clock.setTimer(() => attempt(request, token), request.delayMs);
      return token;
    },
    retryPending() {
      const request = pending;
      pending = null;
      if (request) attempt(request, generation);
    },
    invalidate,
    dispose() {
      isDisposed = true;
      invalidate();
    },
  };
}
