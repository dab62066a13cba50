import type { IncomingMessage } from 'node:http';
import { type Duplex, pipeline, type Readable } from 'node:stream';
import { constants, createBrotliDecompress, createGunzip, createInflate } from 'node:zlib';
import type { ExchangeWatch } from './ExchangeWatch';

// Servers cut the end of a compressed body short; what arrived is still good.
const LENIENT = { flush: constants.Z_SYNC_FLUSH, finishFlush: constants.Z_SYNC_FLUSH };

const DECODERS = new Map<string, () => Duplex>([
  ['gzip', () => createGunzip(LENIENT)],
  ['x-gzip', () => createGunzip(LENIENT)],
  ['deflate', () => createInflate(LENIENT)],
  [
    'br',
    () =>
      createBrotliDecompress({
        flush: constants.BROTLI_OPERATION_FLUSH,
        finishFlush: constants.BROTLI_OPERATION_FLUSH,
      }),
  ],
]);

// Each one takes memory of its own, and a server can name thousands.
const MOST_CODINGS = 5;

/** The codings to undo, the last applied first; none when one of them is unknown. */
function decodersOf(message: IncomingMessage): (() => Duplex)[] {
  const codings = (message.headers['content-encoding'] ?? '')
    .toLowerCase()
    .split(',')
    .map((coding) => coding.trim())
    .filter((coding) => coding !== '' && coding !== 'identity');
  if (codings.length > MOST_CODINGS) throw new Error('The reply is packed too many times');
  const decoders = codings.reverse().map((coding) => DECODERS.get(coding));
  return decoders.every((decoder) => decoder !== undefined) ? decoders : [];
}

export function isCompressed(message: IncomingMessage): boolean {
  return decodersOf(message).length > 0;
}

async function* arrivals(message: IncomingMessage, watch: ExchangeWatch): AsyncGenerator<Uint8Array> {
  for await (const piece of message) {
    watch.heard();
    yield piece;
  }
}

/** Undoes the codings of a message's body. */
export function decode<Body extends AsyncIterable<Uint8Array>>(message: IncomingMessage, body: Body) {
  let pieces: Body | Duplex = body;
  for (const createDecoder of decodersOf(message)) {
    // A failure reaches the reader through the last stream of the line.
    pieces = pipeline(pieces as Readable, createDecoder(), () => {});
  }
  return pieces;
}

/** The decoded body piece by piece; nothing is read before it is asked for, beyond what the streams hold. */
export function readBody(message: IncomingMessage, watch: ExchangeWatch): AsyncIterator<Uint8Array> {
  return decode(message, arrivals(message, watch))[Symbol.asyncIterator]();
}
