import { clock } from '../../native/clock';

const SAME_PRESS_MS = 220;

/** One press of OK can reach the player as a key and as a press of the focused control: the first one counts. */
export class SelectReservation {
  #lastAcceptedAt = 0;

  accept(): boolean {
    const now = clock.monotonicNow();
    if (now - this.#lastAcceptedAt < SAME_PRESS_MS) return false;
    this.#lastAcceptedAt = now;
    return true;
  }
}
