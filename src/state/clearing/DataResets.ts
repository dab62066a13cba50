import { createPublishedValue } from '../../core/publishedValue';

/** While stored guides and libraries are being removed, nothing is read from them. */
export class DataResets {
  readonly isResetting = createPublishedValue(false);
  #running = 0;

  readonly runDataResetTask = async <T>(task: () => Promise<T>): Promise<T> => {
    this.#running += 1;
    this.isResetting.set(true);
    try {
      return await task();
    } finally {
      this.#running -= 1;
      this.isResetting.set(this.#running > 0);
    }
  };
}
