import {
  type CollectionPersistenceQueue,
  createCollectionPersistenceQueue,
} from './createCollectionPersistenceQueue';

type Write<Value> = (key: string, value: Value, beforeWrite?: () => void) => Promise<void>;

/**
 * The write side of a controller. Nothing is written before the stored values are read, nor while others write the
 * controller's keys themselves: the generation tells work that began before that its result no longer counts.
 */
export class ControllerPersistence<Value = string> {
  #generation = 0;
  #isMounted = true;
  #isRead = false;
  /** How many others write the keys just now. */
  #holds = 0;
  #queue: CollectionPersistenceQueue<Value>;
  readonly #write: Write<Value>;

  constructor(write: Write<Value>) {
    this.#write = write;
    this.#queue = createCollectionPersistenceQueue({ write });
  }

  get generation(): number {
    return this.#generation;
  }

  get isMounted(): boolean {
    return this.#isMounted;
  }

  get isActive(): boolean {
    return this.#isMounted && this.#isRead && this.#holds === 0;
  }

  enqueue(key: string, value: Value, beforeWrite?: () => void): Promise<void> {
    if (this.#queue.isClosed()) this.#queue = createCollectionPersistenceQueue({ write: this.#write });
    return this.#queue.enqueue(key, value, beforeWrite);
  }

  /** Ends the claims of everything that is under way. */
  startGeneration(): void {
    this.#generation += 1;
  }

  /** From here on the controller has what is stored. */
  markRead(): void {
    this.#isRead = true;
  }

  /** For `takeOver`. Completes when everything queued so far is written. */
  suspend(): Promise<void> {
    this.#holds += 1;
    this.startGeneration();
    return this.#queue.close();
  }

  resume(): void {
    this.#holds -= 1;
  }

  mount(): void {
    this.#isMounted = true;
  }

  unmount(): void {
    this.#isMounted = false;
    this.startGeneration();
    void this.#queue.close();
  }
}
