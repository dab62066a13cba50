/** Seconds on the air. They count from a full minute, and there is always one that has passed. */
export class AirClock {
  #since = performance.now();
  #seconds = 60 + ((Date.now() / 1000) % 60);
  #speed = 1;

  readonly now = (): number => this.#seconds + ((performance.now() - this.#since) / 1000) * this.#speed;

  get speed(): number {
    return this.#speed;
  }

  /** Ten minutes of a stream can pass in one. */
  set speed(speed: number) {
    this.#seconds = this.now();
    this.#since = performance.now();
    this.#speed = speed;
  }
}
