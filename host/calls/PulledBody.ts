/** Gives a body piece by piece, nothing after the last. */
export class PulledBody {
  readonly #reader: ReadableStreamDefaultReader<Uint8Array>;
  /** Settles also when nobody reads to the end. */
  readonly ended: Promise<unknown>;

  constructor(body: ReadableStream<Uint8Array>) {
    this.#reader = body.getReader();
    this.ended = this.#reader.closed.catch(() => {});
  }

  read = async () => (await this.#reader.read()).value;
  close = (reason: unknown) => this.#reader.cancel(reason);
}
