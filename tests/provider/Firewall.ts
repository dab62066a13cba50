const MOST_IN_A_ROW = 40;
/** Seconds, whole ones: what comes later is no longer in the same row. */
const LONGEST_GAP = 2;

/** Shuts a home out of everything that the provider has, and never lets it in again by itself. */
export class Firewall {
  lockOuts = 0;
  isClosed = false;
  /** The most questions without a rest so far. */
  most = 0;
  #inARow = 0;
  #countedAt = 0;

  /** Whoever does it too often without a pause is locked out. */
  countAttack(): void {
    this.count();
    if (this.#inARow > MOST_IN_A_ROW) this.lockOut();
  }

  /** As a provider does that has switched its guard off. */
  count(): void {
    const now = Math.floor(performance.now() / 1000);
    this.#inARow = now - this.#countedAt > LONGEST_GAP ? 1 : this.#inARow + 1;
    this.#countedAt = now;
    this.most = Math.max(this.most, this.#inARow);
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
