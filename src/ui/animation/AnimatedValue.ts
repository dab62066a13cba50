import { clock } from '../../native/clock';
import type { Off } from '../../native/off';

/** On the way to `to`, or holding where the value is when `to` is missing. */
export interface AnimationStep {
  to?: number;
  ms: number;
}

const easeInOut = (part: number) => (part < 0.5 ? 2 * part * part : 1 - (2 - 2 * part) ** 2 / 2);

/** A number that moves by itself, or follows what sets it; those who draw it hear of every change. */
export class AnimatedValue {
  readonly #listeners = new Set<(value: number) => void>();
  #interrupt: Off = () => {};
  #value: number;

  constructor(value: number) {
    this.#value = value;
  }

  get current(): number {
    return this.#value;
  }

  set(value: number): void {
    this.#interrupt();
    this.#change(value);
  }

  /**
   * Goes through the steps from where the value is now. `onEnd` says whether they were finished: a new run and `set`
   * interrupt the old one, which must not clear away what the new one shows.
   */
  run(steps: readonly AnimationStep[], onEnd?: (finished: boolean) => void): Off {
    this.#interrupt();
    let hasEnded = false;
    let cancelFrame: Off = () => {};
    const end = (finished: boolean) => {
      if (hasEnded) return;
      hasEnded = true;
      cancelFrame();
      if (onEnd) queueMicrotask(() => onEnd(finished));
    };
    const stop = () => end(false);
    this.#interrupt = stop;
    let index = 0;
    let startedAt = clock.monotonicNow();
    let from = this.#value;
    const draw = () => {
      const now = clock.monotonicNow();
      for (let step = steps[index]; step; step = steps[index]) {
        const part = step.ms > 0 ? (now - startedAt) / step.ms : 1;
        const to = step.to ?? from;
        if (part < 1) {
          this.#change(from + (to - from) * easeInOut(part));
          break;
        }
        this.#change(to);
        from = to;
        startedAt += step.ms;
        index += 1;
      }
      if (index >= steps.length) end(true);
      else if (!hasEnded) cancelFrame = clock.nextFrame(draw);
    };
    draw();
    return stop;
  }

  subscribe(run: (value: number) => void): Off {
    this.#listeners.add(run);
    return () => this.#listeners.delete(run);
  }

  #change(value: number): void {
    if (value === this.#value) return;
    this.#value = value;
    for (const run of this.#listeners) run(value);
  }
}
