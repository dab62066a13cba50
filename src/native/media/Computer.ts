const MOST_STREAMS = 2;
const TRY_AGAIN_MS = 3_600_000;

/** What the last streams have shown of a computer: how much it makes of pictures in time. */
export class Computer {
  /** Streams in a row that came late, by what was made of their pictures. */
  readonly #late = { whole: { streams: 0, at: 0 }, small: { streams: 0, at: 0 } };

  /** The next stream would begin with stops, too. */
  isTooWeakFor(work: 'whole' | 'small'): boolean {
    const { streams, at } = this.#late[work];
    return streams >= MOST_STREAMS && performance.now() - at < TRY_AGAIN_MS;
  }

  noteLate(work: 'whole' | 'small'): void {
    const { streams } = this.#late[work];
    this.#late[work] = { streams: streams + 1, at: performance.now() };
  }

  noteInTime(work: 'whole' | 'small'): void {
    this.#late[work].streams = 0;
  }
}

/** It is known for as long as the page lasts. */
export const thisComputer = new Computer();
