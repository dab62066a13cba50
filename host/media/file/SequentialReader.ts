import { MediaError } from '../MediaError';
import type { ProviderAnswer } from '../ProviderAnswer';

/** Reading on over so many bytes is quicker than a new connection. */
const SHORT_WAY = 512 * 1024;

/** Reads any part of a provider's file over one connection at a time, since many accounts allow but one. */
export class SequentialReader {
  readonly #open: (range: string) => Promise<ProviderAnswer>;
  #answer: ProviderAnswer | null = null;
  #pieces: AsyncIterator<Buffer> | null = null;
  /** What has arrived and was not asked for yet. */
  #rest: Buffer = Buffer.alloc(0);
  #position = 0;
  #turn: Promise<unknown> = Promise.resolve();

  /** @param first begins at the first byte, if there is an answer already */
  constructor(open: (range: string) => Promise<ProviderAnswer>, first: ProviderAnswer | null = null) {
    this.#open = open;
    this.#answer = first;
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
    if (!this.#pieces || !isNear) {
      this.#answer?.close();
      this.#pieces = null;
      this.#answer = await this.#open(`bytes=${start}-`);
      if (this.#answer.facts.offset !== start) throw new MediaError('noMedia');
      this.#pieces = this.#answer[Symbol.asyncIterator]();
      this.#rest = Buffer.alloc(0);
      this.#position = start;
    }
    const pieces = [this.#rest];
    for (let arrived = this.#position + this.#rest.length; arrived < end; ) {
      const { done, value } = await this.#pieces.next();
      if (done) throw new MediaError('unreachable');
      pieces.push(value);
      arrived += value.length;
    }
    const bytes = Buffer.concat(pieces);
    this.#rest = bytes.subarray(end - this.#position);
    const result = bytes.subarray(start - this.#position, end - this.#position);
    this.#position = end;
    return result;
  }
}
