/** Ends each native session once, whoever asks for it; only an end that failed can be asked for again. */
export class NativeSessionStops {
  readonly #stop: (sessionId: string) => Promise<unknown>;
  readonly #stops = new Map<string, Promise<unknown>>();

  constructor(stop: (sessionId: string) => Promise<unknown>) {
    this.#stop = stop;
  }

  stop(sessionId: string): Promise<unknown> {
    const running = this.#stops.get(sessionId);
    if (running) return running;
    const stop = this.#stop(sessionId).catch((error) => {
      this.#stops.delete(sessionId);
      throw error;
    });
    this.#stops.set(sessionId, stop);
    return stop;
  }
}
