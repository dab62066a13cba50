interface Turn {
  distance(): number;
  begin(): Promise<void>;
  leave(): void;
}

/** The questions to one server, so many at the same moment. First comes what is nearest to where people look by then. */
export class QuestionLine {
  readonly #mostAtOnce: number;
  readonly #waiting = new Set<Turn>();
  #running = 0;

  constructor(mostAtOnce: number) {
    this.#mostAtOnce = mostAtOnce;
  }

  /** Gives nothing where the distance is infinite by the time of its turn: nobody wants the answer any more. */
  ask<T>(distance: () => number, question: () => Promise<T>): Promise<T | undefined> {
    return new Promise((resolve, reject) => {
      this.#waiting.add({
        distance,
        begin: () => question().then(resolve, reject),
        leave: () => resolve(undefined),
      });
      // Whoever asks for several channels has named them all by then.
      queueMicrotask(() => this.#proceed());
    });
  }

  #proceed(): void {
    while (this.#running < this.#mostAtOnce) {
      const nearest = this.#takeNearest();
      if (!nearest) return;
      void this.#run(nearest);
    }
  }

  #takeNearest(): Turn | undefined {
    let nearest: Turn | undefined;
    let shortest = Number.POSITIVE_INFINITY;
    for (const turn of this.#waiting) {
      const distance = turn.distance();
      if (distance === Number.POSITIVE_INFINITY) {
        this.#waiting.delete(turn);
        turn.leave();
      } else if (distance < shortest) {
        nearest = turn;
        shortest = distance;
      }
    }
    if (nearest) this.#waiting.delete(nearest);
    return nearest;
  }

  async #run(turn: Turn): Promise<void> {
    this.#running += 1;
    await turn.begin();
    this.#running -= 1;
    this.#proceed();
  }
}
