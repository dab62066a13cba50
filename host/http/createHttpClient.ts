import type { IncomingMessage } from 'node:http';
import { createHttpReply } from '../../src/native/createHttpReply';
import type { HttpClient } from '../../src/native/httpClient';
import { createSender } from './createSender';
import { ExchangeWatch } from './ExchangeWatch';
import { keepPace } from './keepPace';
import type { Turns } from './Pace';
import { isCompressed, readBody } from './readBody';
import { parseWebAddress } from './requestStep';
import { sendAndFollow } from './sendAndFollow';

function pulledBody(message: IncomingMessage, watch: ExchangeWatch): ReadableStream<Uint8Array> {
  const pieces = readBody(message, watch);
  watch.waitFor('reader');
  return new ReadableStream<Uint8Array>(
    {
      start(controller) {
        watch.signal.addEventListener('abort', () => controller.error(watch.signal.reason));
      },
      async pull(controller) {
        watch.waitFor('server');
        try {
          const { done, value } = await pieces.next();
          if (done) {
            watch.end();
            controller.close();
          } else {
            watch.waitFor('reader');
            controller.enqueue(value);
          }
        } catch (error) {
          watch.end();
          throw watch.failure(error);
        }
      },
      cancel: (reason) => watch.stop(reason),
    },
    // Nothing is read ahead of the reader.
    { highWaterMark: 0 },
  );
}

/** Headers by name; the length goes when it counts bytes that the caller never sees. */
function headersOf(message: IncomingMessage): [string, string][] {
  const compressed = isCompressed(message);
  return Object.entries(message.headers).flatMap(([name, value]) =>
    value === undefined || (compressed && name === 'content-length')
      ? []
      : [[name, Array.isArray(value) ? value.join(', ') : value]],
  );
}

/** @param turns without them, every server is asked as fast as the callers like */
export function createHttpClient(turns?: Turns): HttpClient {
  const send = createSender();

  return {
    async request(address, options = {}) {
      const { method = 'GET', headers = {}, body, redirect = 'follow', signal, turn } = options;
      const watch = new ExchangeWatch(signal);
      try {
        const step = { url: parseWebAddress(address), method, headers, body };
        const { message, url } = await sendAndFollow(keepPace(send, turns, turn), step, watch.signal, {
          follows: redirect === 'follow',
        });
        watch.begin();
        const status = message.statusCode ?? 0;
        const empty = method === 'HEAD' || status === 204 || status === 304;
        if (empty) {
          message.resume();
          watch.end();
        }
        return createHttpReply(
          { status, url: url.href, headers: headersOf(message) },
          empty ? null : pulledBody(message, watch),
        );
      } catch (error) {
        const failure = watch.failure(error);
        watch.stop(failure);
        throw failure;
      }
    },

    async getBytes(address, { headers, signal, keepsIdentity = true, onHeaders, onBytes }) {
      const watch = new ExchangeWatch(signal);
      try {
        const step = { url: parseWebAddress(address), method: 'GET', headers };
        const { message } = await sendAndFollow(keepPace(send, turns), step, watch.signal, {
          keepsIdentity,
        });
        watch.begin();
        const status = message.statusCode ?? 0;
        const shown = headersOf(message);
        onHeaders(status, shown.find(([name]) => name === 'content-length')?.[1] ?? null);
        const pieces: Uint8Array[] = [];
        let received = 0;
        const arriving = readBody(message, watch);
        for (let next = await arriving.next(); !next.done; next = await arriving.next()) {
          pieces.push(next.value);
          received += next.value.length;
          onBytes(received);
        }
        watch.end();
        return {
          status,
          rawHeaders: shown.map(([name, value]) => `${name}: ${value}`).join('\n'),
          body: Buffer.concat(pieces),
        };
      } catch (error) {
        const failure = watch.failure(error);
        watch.stop(failure);
        throw failure;
      }
    },
  };
}
