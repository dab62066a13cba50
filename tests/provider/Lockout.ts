/** Seconds, whole ones: what comes later is no longer in the same row. */
const LONGEST_GAP = 2;
const MOST_IN_A_ROW = 40;

/** Counts like the servers that shut a household out for good when it asks too often. */
export class Lockout {
  #askedAt = 0;
  #inARow = 0;
  /** The most questions without a rest so far. */
  most = 0;

  get isLocked(): boolean {
    return this.most > MOST_IN_A_ROW;
  }

  count(): void {
    const now = Math.floor(Date.now() / 1000);
    this.#inARow = now - this.#askedAt > LONGEST_GAP ? 1 : this.#inARow + 1;
    this.#askedAt = now;
    this.most = Math.max(this.most, this.#inARow);
  }
}
