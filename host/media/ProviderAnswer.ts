import type { Readable } from 'node:stream';
import { MediaError } from './MediaError';

export interface AnswerFacts {
  status: number;
  /** The address that answered in the end. */
  url: URL;
  /** Where in the whole this body begins. */
  offset: number;
  /** Of this body; null when the server does not say. */
  length: number | null;
  /** Of the whole, likewise. */
  size: number | null;
  takesRanges: boolean;
  date?: string;
}

/** What a provider sends. One can look at its beginning first; whoever takes it then still gets it whole. */
export class ProviderAnswer {
  readonly #body: Readable;
  readonly #exchange: AbortController;
  readonly #arriving: AsyncIterator<Buffer>;
  #seen: Buffer[] = [];
  /** The next piece; it stays when a caller gives up the wait for it. */
  #awaited: Promise<IteratorResult<Buffer>> | null = null;

  /** @param exchange ends the connection when it is aborted */
  constructor(
    body: Readable,
    readonly facts: AnswerFacts,
    exchange: AbortController,
  ) {
    this.#body = body;
    this.#exchange = exchange;
    this.#arriving = body[Symbol.asyncIterator]();
  }

  /** At least so many bytes from the beginning, or all there are. */
  async look(bytes: number, giveUp?: Promise<unknown>): Promise<Buffer> {
    let seen = this.#seen.reduce((sum, { length }) => sum + length, 0);
    while (seen < bytes) {
      const piece = await this.#next(giveUp);
      if (!piece) break;
      this.#seen.push(piece);
      seen += piece.length;
    }
    if (this.#seen.length !== 1) this.#seen = [Buffer.concat(this.#seen)];
    return this.#seen[0]!;
  }

  /** Looks at the beginning piece by piece, as it arrives. Before each one the caller can set a limit to the wait. */
  async *arrivals(
    giveUp: () => Promise<unknown> | undefined = () => undefined,
  ): AsyncGenerator<Buffer, void> {
    for (let index = 0; ; index++) {
      const piece = this.#seen[index] ?? (await this.#next(giveUp()));
      if (!piece) return;
      this.#seen[index] = piece;
      yield piece;
    }
  }

  /** Takes the whole body. Whoever stops before its end closes the connection. */
  async *[Symbol.asyncIterator](): AsyncGenerator<Buffer, void> {
    try {
      for (let piece = this.#seen.shift(); piece; piece = this.#seen.shift()) yield piece;
      for (let piece = await this.#next(); piece; piece = await this.#next()) yield piece;
    } finally {
      this.close();
    }
  }

  get isClosed(): boolean {
    return this.#exchange.signal.aborted;
  }

  /** Ends the connection, unless all has arrived. What was seen remains. */
  close(): void {
    if (!this.#body.readableEnded) this.#exchange.abort();
  }

  async #next(giveUp?: Promise<unknown>): Promise<Buffer | null> {
    this.#awaited ??= this.#arriving.next();
    // A failure is for whoever asks next, and perhaps nobody does.
    this.#awaited.catch(() => {});
    const awaited = this.#awaited;
    try {
      const arrived = await Promise.race([awaited, ...(giveUp ? [giveUp.then(() => null)] : [])]);
      if (!arrived) return null;
      this.#awaited = null;
      return arrived.done ? null : arrived.value;
    } catch {
      this.#exchange.signal.throwIfAborted();
      throw new MediaError('unreachable');
    }
  }
}
