import { clock } from '../../native/clock';

/**
 * How often a plan that follows the wall clock looks at it again. Many boxes wake with the time at which they were
 * switched off, and are put right when the network is there.
 */
export const CLOCK_LOOK_MS = 900_000;
/** A timer may end a moment early. */
const EARLY_MS = 60_000;

/** Tells the times that a wrong clock has left behind: they are still ahead at the second look. */
export class TimesAhead {
  readonly #seenAt = new Map<number, number>();

  isWrong(time: number, now = clock.now()): boolean {
    if (time <= now) {
      this.#seenAt.delete(time);
      return false;
    }
    const seenAt = this.#seenAt.get(time) ?? clock.monotonicNow();
    this.#seenAt.set(time, seenAt);
    return clock.monotonicNow() - seenAt >= CLOCK_LOOK_MS - EARLY_MS;
  }
}
