import type { Readable, Writable } from 'node:stream';
import { finished } from 'node:stream/promises';
import type { FileEnds } from './file/FileEnds';
import { MediaError } from './MediaError';
import { SILENCE_MS } from './silence';

const LOOK_MS = 1_000;

/** After each of these there may be more to read, or nothing any more. */
const NEWS = ['readable', 'end', 'close'];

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

/** Asks for what has not arrived, from that byte on. */
export type AskForRest = (from: number, signal: AbortSignal) => Promise<ProviderAnswer>;

/** What a provider sends. One can look at its beginning first; whoever takes it then still gets it whole. */
export class ProviderAnswer {
  #body: Readable;
  #exchange: AbortController;
  #seen: Buffer[] = [];
  #ends: FileEnds | null = null;
  #askForRest: AskForRest | null = null;
  #arrivedTo: number;
  #lastNews = 0;
  /** It was ended here, since nothing came any more. */
  #silent: Readable | null = null;

  /** @param exchange ends the connection when it is aborted */
  constructor(
    body: Readable,
    readonly facts: AnswerFacts,
    exchange: AbortController,
  ) {
    this.#body = body;
    this.#exchange = exchange;
    this.#arrivedTo = facts.offset;
  }

  /** Of a file: from now on, what arrives of its start and end is kept there. */
  keepIn(ends: FileEnds): void {
    this.#ends = ends;
  }

  /** Runs when the server has ended it; `isWhole` where all has come that was promised. */
  onEnd(run: (isWhole: boolean, bytes: number) => void): void {
    const { signal } = this.#exchange;
    const body = this.#body;
    body.once(
      'close',
      () =>
        signal.aborted ||
        body === this.#silent ||
        run(body.readableEnded, this.#arrivedTo - this.facts.offset),
    );
  }

  /** Of a file: where it breaks off or falls silent, it goes on with another answer. */
  goOnWith(ask: AskForRest): void {
    this.#askForRest = ask;
  }

  /** Some have a head and no body. */
  async isEmpty(): Promise<boolean> {
    const body = this.#body;
    while (body.readableLength === 0 && !body.readableEnded && !body.destroyed) {
      // Tells that it has ended where nothing is left.
      body.read(0);
      await nextNews(body);
    }
    return this.#seen.length === 0 && body.readableLength === 0;
  }

  /** Whether it ends after exactly so many bytes. */
  async isNoLonger(bytes: number, giveUp: Promise<unknown>): Promise<boolean> {
    const seen = await this.look(bytes + 1, giveUp).catch(() => null);
    return seen?.length === bytes && this.#body.readableEnded;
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

  /** The same, no faster than the target takes it and with the least work. A target is not ended when this fails. */
  async sendTo(target: Writable): Promise<void> {
    for (const piece of this.#seen.splice(0)) target.write(piece);
    while (!this.#body.readableEnded) {
      const body = this.#body;
      if (this.#ends || this.#askForRest) body.on('data', this.#keep);
      body.pipe(target, { end: false });
      // A paused player wants nothing for now.
      const watch = this.#endSilence(() => !target.writableNeedDrain);
      await finished(body, { writable: false })
        .finally(() => clearInterval(watch))
        .catch(async () => {
          body.unpipe(target);
          if (target.writableNeedDrain) await drained(target);
          await this.#goOn();
        });
    }
    target.end();
  }

  get isClosed(): boolean {
    return this.#exchange.signal.aborted;
  }

  /** Ends the connection, unless all has arrived. What was seen remains. */
  close(): void {
    if (!this.#body.readableEnded) this.#exchange.abort();
  }

  /** Where another answer can go on, this one ends when somebody waits for it in vain. */
  #endSilence(isWaitedFor: () => boolean): NodeJS.Timeout | undefined {
    const body = this.#body;
    this.#lastNews = Date.now();
    const look = () => {
      if (!isWaitedFor()) this.#lastNews = Date.now();
      if (Date.now() - this.#lastNews < SILENCE_MS) return;
      this.#silent = body;
      body.destroy();
    };
    return this.#askForRest ? setInterval(look, LOOK_MS) : undefined;
  }

  readonly #keep = (piece: Buffer) => {
    this.#lastNews = Date.now();
    this.#ends?.keep(this.#arrivedTo, piece);
    this.#arrivedTo += piece.length;
  };

  /** Null at the end, or when the caller has given up. */
  async #next(giveUp?: Promise<unknown>): Promise<Buffer | null> {
    let isWaiting = true;
    const givenUp = giveUp?.then(() => {
      isWaiting = false;
    });
    for (;;) {
      const body = this.#body;
      const piece: Buffer | null = body.read();
      if (piece) this.#keep(piece);
      if (piece || body.readableEnded || !isWaiting) return piece;
      if (body.destroyed) await this.#goOn();
      else {
        const watch = this.#endSilence(() => true);
        await nextNews(body, givenUp).finally(() => clearInterval(watch));
      }
    }
  }

  /** Rejects where nothing more can be had. */
  async #goOn(): Promise<void> {
    // What is broken off on our side is no fault of the provider.
    this.#exchange.signal.throwIfAborted();
    if (!this.#askForRest) throw new MediaError('unreachable');
    const rest = await this.#askForRest(this.#arrivedTo, this.#exchange.signal);
    this.#body = rest.#body;
    this.#exchange = rest.#exchange;
  }
}

/** Ends when there may be more to read, or nothing any more, or when the caller has given up. */
function nextNews(body: Readable, givenUp?: Promise<void>): Promise<void> {
  return new Promise((resolve) => {
    const wake = () => {
      for (const event of NEWS) body.off(event, wake);
      resolve();
    };
    for (const event of NEWS) body.on(event, wake);
    givenUp?.then(wake);
  });
}

/** Ends when it takes more, or never will again. */
const drained = (target: Writable): Promise<void> =>
  new Promise((resolve) => void target.once('drain', resolve).once('close', resolve));
