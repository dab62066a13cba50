import type { Off } from '../../native/off';
import type { LibraryLoadProgress } from '../../providers/libraryLoadTypes';

export type ProgressListener = (progress: LibraryLoadProgress) => void;

const clamp = (value: number, most: number) =>
  Number.isFinite(value) ? Math.min(most, Math.max(0, value)) : 0;

/** The progress of one load for all who wait for it; who comes later starts with the last report. */
export class SharedProgress {
  /** The load panel shows this load. */
  isOnPanel = false;
  readonly #listeners = new Set<ProgressListener>();
  #last: LibraryLoadProgress | undefined;

  join(listener: ProgressListener): Off {
    this.#listeners.add(listener);
    if (this.#last) listener(this.#last);
    return () => this.#listeners.delete(listener);
  }

  report({ progress, stepProgress, ...detail }: LibraryLoadProgress): void {
    // Only the end of the whole load is 1.
    const event = { ...detail, progress: clamp(progress, 0.99) };
    this.#last = stepProgress === undefined ? event : { ...event, stepProgress: clamp(stepProgress, 1) };
    for (const listener of [...this.#listeners]) listener(this.#last);
  }
}
