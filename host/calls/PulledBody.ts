/** Gives a body piece by piece, nothing after the last. */
export class PulledBody {
  readonly #reader: ReadableStreamDefaultReader<Uint8Array>;

  constructor(body: ReadableStream<Uint8Array>) {
    this.#reader = body.getReader();
  }

  read = async () => (await this.#reader.read()).value;
  close = (reason: unknown) => this.#reader.cancel(reason);
}
