import type { MediaFailure } from '../../src/native/mediaRelay';

const COUNTS_MS = 30_000;

/** Players ask again for a while, and what they got over is not why they fail later. */
export class SourceFailures {
  #last: { at: number; what: MediaFailure } | null = null;

  get last(): MediaFailure | null {
    return this.#last && Date.now() - this.#last.at < COUNTS_MS ? this.#last.what : null;
  }

  note({ code, status }: MediaFailure): void {
    this.#last = { at: Date.now(), what: { code, ...(status !== undefined && { status }) } };
  }

  forget(): void {
    this.#last = null;
  }
}
