export interface CollectionPersistenceQueue<Value = string> {
  /** Settles with the write that carries the value, or a later value for the same key. */
  enqueue(key: string, value: Value, beforeWrite?: () => void): Promise<void>;
  /** Completes when nothing is left to write, whatever became of the writes. */
  flush(): Promise<void>;
  /** Carries out what is queued and refuses everything after it. */
  close(): Promise<void>;
  isClosed(): boolean;
}

interface PendingWrite<Value> {
  value: Value;
  /** Throwing here cancels the write. */
  beforeWrite?: () => void;
  waiters: { resolve: () => void; reject: (error: unknown) => void }[];
}

/** Writes values one after another. Values for a key that still waits replace each other. */
export function createCollectionPersistenceQueue<Value = string>({
  write,
  onError,
}: {
  /** What takes long asks `beforeWrite` once more before it ends. */
  write: (key: string, value: Value, beforeWrite?: () => void) => Promise<void>;
  onError?: (key: string, error: unknown) => void;
}): CollectionPersistenceQueue<Value> {
  /** In the order in which the keys were last asked for. */
  const pending = new Map<string, PendingWrite<Value>>();
  let running: Promise<void> | undefined;
  let closed = false;

  async function carryOut(key: string, { value, beforeWrite, waiters }: PendingWrite<Value>): Promise<void> {
    try {
      beforeWrite?.();
      await write(key, value, beforeWrite);
      for (const { resolve } of waiters) resolve();
    } catch (error) {
      try {
        onError?.(key, error);
      } catch {
        // The writes behind this one must not suffer from its observer.
      }
      for (const { reject } of waiters) reject(error);
    }
  }

  async function drain(): Promise<void> {
    for (let [next] = pending; next; [next] = pending) {
      pending.delete(next[0]);
      await carryOut(...next);
    }
    running = undefined;
  }

  const flush = async () => running;

  return {
    enqueue(key, value, beforeWrite) {
      if (closed) return Promise.reject(new Error('Collection persistence queue is closed'));
      return new Promise((resolve, reject) => {
        const waiters = pending.get(key)?.waiters ?? [];
        waiters.push({ resolve, reject });
        pending.delete(key);
        pending.set(key, { value, beforeWrite, waiters });
        // Behind the current step, so that all its values for one key cost one write.
        running ??= Promise.resolve().then(drain);
      });
    },
    flush,
    close() {
      closed = true;
      return flush();
    },
    isClosed: () => closed,
  };
}
