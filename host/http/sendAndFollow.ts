import type { IncomingMessage } from 'node:http';
import type { SendRequest } from './createSender';
import { type RequestStep, redirectedStep, withLogin } from './requestStep';

const MOST_REDIRECTS = 20;

export interface FollowOptions {
  follows?: boolean;
  /** Hands the login of one host to the next. */
  keepsIdentity?: boolean;
}

/** Gives the reply to a request, or the one that its redirects lead to, with the address that it came from. */
export async function sendAndFollow(
  send: SendRequest,
  first: RequestStep,
  signal: AbortSignal,
  { follows = true, keepsIdentity = false }: FollowOptions = {},
): Promise<{ message: IncomingMessage; url: URL }> {
  let step = withLogin(first);
  for (let redirects = 0; ; redirects++) {
    signal.throwIfAborted();
    const message = await send(step, signal);
    // The connection may break while nobody reads; the reader then learns it from the stream.
    message.on('error', () => {});
    const { statusCode = 0, headers } = message;
    const next = follows ? redirectedStep(step, statusCode, headers.location, keepsIdentity) : null;
    if (!next) return { message, url: step.url };
    message.destroy();
    if (redirects === MOST_REDIRECTS) throw new Error('The server redirects too many times');
    step = withLogin(next);
  }
}
