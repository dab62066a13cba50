// Callers that set no limit of their own would otherwise wait for ever, and hold what they have locked.
const PATIENCE_MS = 120_000;
/** Many servers write a long list before they send its first byte, and give up after 200 s themselves. */
const FIRST_PATIENCE_MS = 200_000;

/**
 * Ends an exchange with a server before its time: when the caller aborts, when the server does not begin to answer
 * within 200 s or sends nothing for 120 s, and when nobody reads the reply for as long. Whatever of the exchange is open
 * then hangs on `signal`.
 */
export class ExchangeWatch {
  readonly #controller = new AbortController();
  #timer = this.#startTimer(FIRST_PATIENCE_MS);
  #awaited: 'server' | 'reader' = 'server';
  readonly #caller;

  constructor(caller?: AbortSignal) {
    this.#caller = caller;
    if (caller?.aborted) this.#obeyCaller();
    else caller?.addEventListener('abort', this.#obeyCaller);
  }

  get signal(): AbortSignal {
    return this.#controller.signal;
  }

  waitFor(party: 'server' | 'reader'): void {
    this.#awaited = party;
    this.#timer.refresh();
  }

  /** The headers are there. */
  begin(): void {
    clearTimeout(this.#timer);
    this.#timer = this.#startTimer(PATIENCE_MS);
  }

  /** The server has sent something. */
  heard(): void {
    this.#timer.refresh();
  }

  /** The failure as the caller shall see it: what ended the exchange, not the broken connection it caused. */
  failure(error: unknown): unknown {
    return this.signal.aborted ? this.signal.reason : error;
  }

  stop(reason: unknown): void {
    this.#controller.abort(reason);
    this.end();
  }

  end(): void {
    clearTimeout(this.#timer);
    this.#caller?.removeEventListener('abort', this.#obeyCaller);
  }

  readonly #obeyCaller = () => {
    const reason: unknown = this.#caller?.reason;
    this.stop(reason instanceof Error ? reason : new DOMException('The request was aborted', 'AbortError'));
  };

  #startTimer(patienceMs: number): NodeJS.Timeout {
    return setTimeout(() => this.#expire(), patienceMs).unref();
  }

  #expire(): void {
    const message =
      this.#awaited === 'server'
        ? 'The server stopped answering'
        : 'The reply was closed because nobody read it';
    this.stop(Object.assign(new Error(message), { code: 'ETIMEDOUT' }));
  }
}
