interface Turn {
  isWanted(): boolean;
  begin(): Promise<void>;
  leave(): void;
}

/** The questions to one server, so many at the same moment. */
export class QuestionLine {
  readonly #mostAtOnce: number;
  readonly #waiting = new Set<Turn>();
  #running = 0;

  constructor(mostAtOnce: number) {
    this.#mostAtOnce = mostAtOnce;
  }

  /** Gives nothing where nobody wants the answer any more by the time it is asked for. */
  ask<T>(isWanted: () => boolean, question: () => Promise<T>): Promise<T | undefined> {
    return new Promise((resolve, reject) => {
      this.#waiting.add({
        isWanted,
        begin: () => question().then(resolve, reject),
        leave: () => resolve(undefined),
      });
      this.#proceed();
    });
  }

  #proceed(): void {
    for (const turn of this.#waiting) {
      if (this.#running === this.#mostAtOnce) return;
      this.#waiting.delete(turn);
      if (turn.isWanted()) void this.#run(turn);
      else turn.leave();
    }
  }

  async #run(turn: Turn): Promise<void> {
    this.#running += 1;
    await turn.begin();
    this.#running -= 1;
    this.#proceed();
  }
}
