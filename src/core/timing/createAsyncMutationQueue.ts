export type AsyncMutationQueue = <T>(task: () => T | Promise<T>) => Promise<T>;

/**
 * Runs tasks one at a time in the order in which they came; a failed task fails only its own caller. A task that
 * waits for another task of the same queue waits for ever.
 */
export function createAsyncMutationQueue(): AsyncMutationQueue {
  let tail: Promise<unknown> = Promise.resolve();
  return (task) => {
    const outcome = tail.then(() => task());
    tail = outcome.catch(() => {});
    return outcome;
  };
}
