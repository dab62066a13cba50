const MOST_IN_A_ROW = 41;
const PAUSE_MS = 2_000;

/** Shuts a home out of everything that the provider has, and never lets it in again by itself. */
export class Firewall {
  lockOuts = 0;
  isClosed = false;
  #inARow = 0;
  #countedAt = 0;

  /** Whoever does it too often without a pause is locked out. */
  countAttack(): void {
    const now = performance.now();
    this.#inARow = now - this.#countedAt > PAUSE_MS ? 1 : this.#inARow + 1;
    this.#countedAt = now;
    if (this.#inARow >= MOST_IN_A_ROW) this.lockOut();
  }

  lockOut(): void {
    if (!this.isClosed) this.lockOuts += 1;
    this.isClosed = true;
  }

  /** The operator lifts it. */
  open(): void {
    this.isClosed = false;
    this.#inARow = 0;
  }
}
