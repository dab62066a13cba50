import { createPublishedValue } from '../../core/publishedValue';
import { createAsyncMutationQueue } from '../../core/timing/createAsyncMutationQueue';

/** Lets sync do one thing at a time, and tells what runs whether it still should. */
export class SyncTurns<Result> {
  readonly isBusy = createPublishedValue(false);
  readonly #inTurn = createAsyncMutationQueue();
  #operation: Promise<Result> | undefined;
  #busy = 0;
  #end = new AbortController();

  /** A request that comes while an operation runs or waits gets that one's result: hence it counts as busy at once. */
  run(operation: (ended: AbortSignal) => Promise<Result>): Promise<Result> {
    if (this.#operation) return this.#operation;
    const running = this.whileBusy(() => this.#inTurn(() => operation(this.watch()))).finally(() => {
      this.#operation = undefined;
    });
    this.#operation = running;
    return running;
  }

  /** Waits its turn, and nobody gets its result. */
  runAlone<T>(task: () => Promise<T>): Promise<T> {
    return this.#inTurn(task);
  }

  async whileBusy<T>(task: () => Promise<T>): Promise<T> {
    this.#busy += 1;
    this.isBusy.set(true);
    try {
      return await task();
    } finally {
      this.#busy -= 1;
      this.isBusy.set(this.#busy > 0);
    }
  }

  /** Tells when somebody ends what runs by then. */
  watch(): AbortSignal {
    return this.#end.signal;
  }

  /** What runs waits for no answer any more, and stops at its next step. */
  endAll(): void {
    this.#end.abort();
    this.#end = new AbortController();
  }
}
