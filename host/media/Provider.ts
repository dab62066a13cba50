import type { IncomingMessage } from 'node:http';
import { setTimeout as wait } from 'node:timers/promises';
import { createAgents, createSender } from '../http/createSender';
import { withoutLogin } from '../http/requestStep';
import { sendAndFollow } from '../http/sendAndFollow';
import { MediaError } from './MediaError';
import { type AnswerFacts, ProviderAnswer } from './ProviderAnswer';

/** Many accounts allow one connection, and a provider may count one that was broken off a little longer. */
const COUNTED_MS = 1_000;
const GRACE_MS = 500;

export interface ProviderRequest {
  method?: 'GET' | 'HEAD';
  /** As in the header "Range". */
  range?: string;
  /** Ends the request and the body of its answer. */
  signal?: AbortSignal;
}

/** Asks for one source and for what it leads to. All connections are its own, so that all can end with the source. */
export class Provider {
  readonly #agents = createAgents();
  readonly #send = createSender(this.#agents);
  readonly #running = new Set<AbortController>();
  readonly #home: URL;
  readonly #headers: Record<string, string>;
  #hasEnded = false;
  #brokenOffAt = Number.NEGATIVE_INFINITY;

  constructor(home: URL, headers: Record<string, string> = {}) {
    this.#home = home;
    this.#headers = headers;
  }

  /** Rejects with a MediaError for every answer that is none to the question, and otherwise when it was ended. */
  async ask(url: URL, request: ProviderRequest = {}): Promise<ProviderAnswer> {
    try {
      return await this.#askOnce(url, request);
    } catch (error) {
      const isCounted = performance.now() - this.#brokenOffAt < COUNTED_MS;
      if (!isCounted || (error as MediaError).code !== 'refused') throw error;
      await wait(GRACE_MS);
      return this.#askOnce(url, request);
    }
  }

  async #askOnce(url: URL, { method = 'GET', range, signal }: ProviderRequest): Promise<ProviderAnswer> {
    const exchange = new AbortController();
    exchange.signal.addEventListener('abort', () => {
      this.#brokenOffAt = performance.now();
    });
    const stop = () => exchange.abort();
    const forget = () => {
      this.#running.delete(exchange);
      signal?.removeEventListener('abort', stop);
    };
    if (this.#hasEnded || signal?.aborted) stop();
    this.#running.add(exchange);
    signal?.addEventListener('abort', stop);
    const headers = {
      ...(url.hostname === this.#home.hostname ? this.#headers : withoutLogin(this.#headers)),
      // A length and a range count bytes of the plain form.
      'Accept-Encoding': 'identity',
      ...(range && { Range: range }),
    };
    try {
      const reply = await sendAndFollow(this.#send, { url, method, headers }, exchange.signal);
      reply.message.once('close', forget);
      const { statusCode = 0 } = reply.message;
      if (statusCode === 200 || statusCode === 206) {
        return new ProviderAnswer(reply.message, factsOf(reply.message, reply.url), exchange);
      }
      reply.message.destroy();
      throw new MediaError('refused', statusCode);
    } catch (error) {
      forget();
      exchange.signal.throwIfAborted();
      if (error instanceof MediaError) throw error;
      // A redirect to a place that is no web address.
      throw new MediaError(error instanceof TypeError ? 'noMedia' : 'unreachable');
    }
  }

  /** Closes every connection, and opens none any more. */
  end(): void {
    this.#hasEnded = true;
    for (const exchange of this.#running) exchange.abort();
    this.#agents.http.destroy();
    this.#agents.https.destroy();
  }
}

function factsOf(message: IncomingMessage, url: URL): AnswerFacts {
  const { statusCode = 0, headers } = message;
  const length = headers['content-length'] === undefined ? null : Number(headers['content-length']);
  const [, from, size] = /^bytes (\d+)-\d+\/(\d+|\*)$/.exec(headers['content-range'] ?? '') ?? [];
  return {
    status: statusCode,
    url,
    offset: Number(from ?? 0),
    length,
    size: size === undefined ? length : size === '*' ? null : Number(size),
    takesRanges: statusCode === 206 || headers['accept-ranges'] === 'bytes',
    date: headers.date,
  };
}
