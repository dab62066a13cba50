import type { IncomingMessage } from 'node:http';
import { setTimeout as wait } from 'node:timers/promises';
import { createAgents, createSender } from '../http/createSender';
import { decode, isCompressed } from '../http/readBody';
import { type RequestStep, withoutLogin } from '../http/requestStep';
import { sendAndFollow } from '../http/sendAndFollow';
import type { ClosedConnections } from './ClosedConnections';
import { MediaError } from './MediaError';
import { type AnswerFacts, ProviderAnswer } from './ProviderAnswer';

/** So the servers of most accounts say that a file can be had in parts. */
const NAMES_LENGTH = /^0-/;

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
  readonly #closed: ClosedConnections;
  readonly #isRecording: boolean;
  #hasBegun = false;
  #hasEnded = false;

  /** @param isRecording whether it is a programme of the past */
  constructor(
    home: URL,
    closed: ClosedConnections,
    headers: Record<string, string> = {},
    isRecording = false,
  ) {
    this.#home = home;
    this.#isRecording = isRecording;
    this.#headers = headers;
    this.#closed = closed;
  }

  /** Rejects with a MediaError for every answer that is none to the question, and otherwise when it was ended. */
  async ask(url: URL, { method = 'GET', range, signal }: ProviderRequest = {}): Promise<ProviderAnswer> {
    const exchange = new AbortController();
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
      const reply = await this.#askUntilFree({ url, method, headers }, exchange.signal);
      this.#hasBegun = true;
      reply.message.once('close', () => {
        forget();
        this.#closed.note(this.#home);
      });
      // Some servers pack playlists all the same.
      const body = decode(reply.message, reply.message);
      return new ProviderAnswer(body, factsOf(reply.message, reply.url, this.#isRecording), exchange);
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
    // What comes in pieces counts from here on, too, whenever the last one was read.
    if (this.#hasBegun) this.#closed.note(this.#home);
    for (const exchange of this.#running) exchange.abort();
    this.#agents.http.destroy();
    this.#agents.https.destroy();
  }

  /** Only the source itself is asked for again: whoever has been let in gets its pieces. */
  async #askUntilFree(step: RequestStep, signal: AbortSignal) {
    for (let hasWaited = false; ; hasWaited = true) {
      signal.throwIfAborted();
      const reply = await sendAndFollow(this.#send, step, signal).catch((error) => {
        // The server may have begun to send all the same.
        if (signal.aborted) this.#closed.note(this.#home);
        throw error;
      });
      const { statusCode: status = 0, headers } = reply.message;
      if (status === 200 || status === 206) {
        if (hasWaited) this.#closed.tellLetIn();
        return reply;
      }
      reply.message.destroy();
      const isSource = step.url.href === this.#home.href;
      const pause = isSource ? this.#closed.pauseAfter(this.#home, status, headers['retry-after']) : null;
      if (pause === null) throw new MediaError('refused', status);
      await wait(pause, undefined, { signal });
    }
  }
}

function factsOf(message: IncomingMessage, url: URL, isRecording: boolean): AnswerFacts {
  const { statusCode = 0, headers } = message;
  if (isCompressed(message))
    return { status: statusCode, url, offset: 0, length: null, size: null, takesRanges: false };
  const length = headers['content-length'] === undefined ? null : Number(headers['content-length']);
  const ranges = headers['accept-ranges'] ?? '';
  const namesLength = NAMES_LENGTH.test(ranges);
  const [, from, size] = /^bytes (\d+)-\d+\/(\d+|\*)$/.exec(headers['content-range'] ?? '') ?? [];
  return {
    status: statusCode,
    url,
    offset: Number(from ?? 0),
    length,
    size: size === undefined ? length : size === '*' ? null : Number(size),
    // They keep a file for each minute of a programme, and begin with one of those, whatever place they name.
    takesRanges: namesLength ? !isRecording : statusCode === 206 || ranges === 'bytes',
    date: headers.date,
  };
}
