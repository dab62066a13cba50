import { setTimeout as wait } from 'node:timers/promises';

/** Answers so many requests in a second. Some more wait for their turn, all others are refused. */
export class RequestPace {
  #waiting = 0;
  #countedAt = Number.NEGATIVE_INFINITY;

  constructor(
    readonly perSecond: number,
    readonly room: number,
  ) {}

  /** False where there is no room to wait. */
  async admit(): Promise<boolean> {
    if (this.perSecond === Number.POSITIVE_INFINITY) return true;
    const now = performance.now();
    const answered = ((now - this.#countedAt) / 1000) * this.perSecond;
    const waiting = Math.max(0, this.#waiting + 1 - answered);
    if (waiting > this.room) return false;
    this.#waiting = waiting;
    this.#countedAt = now;
    if (waiting > 0) await wait((waiting / this.perSecond) * 1000);
    return true;
  }
}
