import { clock } from '../../../native/clock';

export interface HomeProviderFocusSteps {
  /** Runs at once. */
  prepare(): void;
  /** A failure ends the wait like a success: the data decides. */
  load(): Promise<unknown>;
  isDataReady(): boolean;
  /** True when the remembered place has focus again. */
  restore(): boolean;
  fallback(): void;
  release(): void;
}

export interface HomeProviderFocusHandover {
  /** Takes the place of the hand-over before it, whose remaining steps never run. */
  start(steps: HomeProviderFocusSteps): number | undefined;
  invalidate(): void;
  dispose(): void;
}

/** Brings focus back into the content once another provider's data is there. */
export function createHomeProviderFocusHandover({
  retryDelayMs = 80,
  maxReadinessAttempts = 75,
} = {}): HomeProviderFocusHandover {
  let generation = 0;
  let isDisposed = false;
  let stopTimer = () => {};

  const invalidate = () => {
    generation += 1;
    stopTimer();
  };
  const awaitData = (steps: HomeProviderFocusSteps, token: number, attemptsLeft: number) => {
    stopTimer = clock.setTimer(() => {
      const isReady = steps.isDataReady();
      if (!isReady && attemptsLeft > 1) return awaitData(steps, token, attemptsLeft - 1);
      const hasRestored = isReady && steps.restore() === true;
      if (!hasRestored) steps.fallback();
      if (token === generation) steps.release();
    }, retryDelayMs);
  };
  return {
    start(steps) {
      invalidate();
      if (isDisposed) return undefined;
      const token = generation;
      steps.prepare();
      const wait = () => {
        if (token === generation) awaitData(steps, token, maxReadinessAttempts);
      };
      steps.load().then(wait, wait);
      return token;
    },
    invalidate,
    dispose() {
      isDisposed = true;
      invalidate();
    },
  };
}
