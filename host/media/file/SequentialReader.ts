import { MediaError } from '../MediaError';
import type { ProviderAnswer } from '../ProviderAnswer';

/** Reading on over so many bytes is quicker than a new connection. */
const SHORT_WAY = 512 * 1024;

/** Reads any part of a provider's file over one connection at a time, since many accounts allow but one. */
export class SequentialReader {
  readonly #open: (range: string) => Promise<ProviderAnswer>;
  #answer: ProviderAnswer | null = null;
  #pieces: AsyncIterator<Buffer> | null = null;
  /** Of the last piece, what was not asked for yet. */
  #rest: Buffer = Buffer.alloc(0);
  #position = 0;
  #turn: Promise<unknown> = Promise.resolve();

  /** @param first if there is an answer already */
  constructor(open: (range: string) => Promise<ProviderAnswer>, first: ProviderAnswer | null = null) {
    this.#open = open;
    this.#answer = first;
    this.#position = first?.facts.offset ?? 0;
    this.#pieces = first?.[Symbol.asyncIterator]() ?? null;
  }

  /** Reads in the order of the calls. */
  read(start: number, end: number): Promise<Buffer> {
    const result = this.#turn.then(() => this.#read(start, end));
    this.#turn = result.catch(() => {});
    return result;
  }

  close(): void {
    this.#answer?.close();
  }

  async #read(start: number, end: number): Promise<Buffer> {
    const isNear = start >= this.#position && start - this.#position < this.#rest.length + SHORT_WAY;
    if (!isNear) this.#stop();
    if (!this.#pieces) {
      this.#rest = Buffer.alloc(0);
      this.#position = start;
    }
    await this.#take(start - this.#position);
    return this.#take(end - start);
  }

  /** Copies only what comes in several pieces: one alone can be a whole file that was kept. */
  async #take(length: number): Promise<Buffer> {
    const parts: Buffer[] = [];
    for (let left = length; left > 0; ) {
      if (this.#rest.length === 0) this.#rest = await this.#nextPiece();
      const part = this.#rest.subarray(0, left);
      parts.push(part);
      this.#rest = this.#rest.subarray(part.length);
      this.#position += part.length;
      left -= part.length;
    }
    return parts.length === 1 ? parts[0]! : Buffer.concat(parts);
  }

  async #nextPiece(): Promise<Buffer> {
    for (;;) {
      this.#pieces ??= await this.#openAt(this.#position);
      const { done, value } = await this.#pieces.next();
      if (!done) return value;
      // Some servers give no more than a part at a time.
      this.#stop();
    }
  }

  async #openAt(start: number): Promise<AsyncIterator<Buffer>> {
    this.#answer = await this.#open(`bytes=${start}-`);
    const isPart = this.#answer.facts.offset === start;
    // A server that sends nothing would be asked for the same again and again.
    if (!isPart || (await this.#answer.look(1)).length === 0) throw new MediaError('noMedia');
    return this.#answer[Symbol.asyncIterator]();
  }

  #stop(): void {
    this.close();
    this.#pieces = null;
  }
}
