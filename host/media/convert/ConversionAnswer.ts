import { once } from 'node:events';
import type { ServerResponse } from 'node:http';
import { type ConversionPart, headOf } from '../../../src/native/playerKit/conversionParts';

/** Sends the parts of a conversion, no faster than the player takes them. */
export class ConversionAnswer {
  readonly #response: ServerResponse;
  /** Ends the conversion. */
  readonly signal: AbortSignal;

  constructor(response: ServerResponse, signal: AbortSignal) {
    this.#response = response;
    this.signal = signal;
    response.writeHead(200, { 'Content-Type': 'application/octet-stream', 'Cache-Control': 'no-store' });
  }

  async send(kind: ConversionPart['kind'], content: string | Buffer): Promise<void> {
    this.signal.throwIfAborted();
    const bytes = Buffer.from(content as string);
    this.#response.write(headOf(kind, bytes.length));
    if (!this.#response.write(bytes)) await once(this.#response, 'drain', { signal: this.signal });
  }
}
