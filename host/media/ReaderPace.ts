import type { ServerResponse } from 'node:http';

/** Tells whether a process of our own waits for the provider, or takes its time over what it has. */
export class ReaderPace {
  readonly #answers = new Set<ServerResponse>();
  #hasReadAll = false;

  /** @param isList of pieces: whoever asks for it again has read those that there are */
  follow(answer: ServerResponse, isList: boolean): void {
    this.#hasReadAll = isList;
    this.#answers.add(answer);
    answer.once('close', () => this.#answers.delete(answer));
  }

  get isWaiting(): boolean {
    return this.#hasReadAll || [...this.#answers].some(({ writableNeedDrain }) => !writableNeedDrain);
  }
}
