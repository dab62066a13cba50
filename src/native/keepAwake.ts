/** Keeps the screen on while at least one tag is active. */
class KeepAwake {
  readonly #tags = new Set<string>();
  #lock: WakeLockSentinel | null = null;

  constructor() {
    // The browser drops the lock whenever the page is hidden.
    document.addEventListener('visibilitychange', () => {
      if (!document.hidden) this.#update().catch(() => {});
    });
  }

  async activate(tag: string): Promise<void> {
    this.#tags.add(tag);
    await this.#update();
  }

  async deactivate(tag: string): Promise<void> {
    this.#tags.delete(tag);
    await this.#update();
  }

  async #update(): Promise<void> {
    const isWanted = () => this.#tags.size > 0 && !document.hidden;
    if (isWanted() && (!this.#lock || this.#lock.released)) {
      const lock = await navigator.wakeLock.request('screen');
      // Another call may have taken one meanwhile, or nobody wants it any more.
      if (!isWanted() || (this.#lock && !this.#lock.released)) await lock.release();
      else this.#lock = lock;
    } else if (!this.#tags.size) {
      const lock = this.#lock;
      this.#lock = null;
      await lock?.release();
    }
  }
}

export const keepAwake = typeof navigator !== 'undefined' && 'wakeLock' in navigator ? new KeepAwake() : null;
