export interface LibraryActionWatcher {
  onBusyChange(isBusy: boolean): void;
  /** `null` when a new run begins. */
  onError(error: unknown): void;
  onSuccess(): void;
}

export type LibraryActionOutcome = 'completed' | 'failed' | 'ignored';

/** Runs one action at a time: a second press while the first one works is ignored. */
export function createLibraryActionExecutor() {
  let busy = false;
  return {
    isBusy: () => busy,
    async execute(action: () => unknown, watcher: LibraryActionWatcher): Promise<LibraryActionOutcome> {
      if (busy) return 'ignored';
      busy = true;
      watcher.onBusyChange(true);
      watcher.onError(null);
      try {
        await action();
        watcher.onSuccess();
        return 'completed';
      } catch (error) {
        watcher.onError(error);
        return 'failed';
      } finally {
        busy = false;
        watcher.onBusyChange(false);
      }
    },
  };
}
