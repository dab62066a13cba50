import { once } from 'node:events';
import { createServer, type IncomingMessage, type ServerResponse } from 'node:http';
import type { AddressInfo } from 'node:net';
import { AuthError } from './AuthError';
import { type Answer, sendAnswerPage } from './answerPage';

/** For so long the page that tells the outcome can be loaded again. */
const OUTCOME_STAYS_MS = 60_000;

export interface ConsentSteps<T> {
  /** Shows people the consent page, which leads their browser back to the given address. */
  show(redirectUri: string): Promise<void>;
  /** Takes the address that the browser came back to; null when it is no answer to this question. */
  take(answer: URL, redirectUri: string): Promise<{ value: T } | null>;
  /** Ends the wait. */
  signal: AbortSignal;
}

/** Asks a person in the browser that they use every day, and waits there for the answer. */
export async function askForConsent<T>({ show, take, signal }: ConsentSteps<T>): Promise<T> {
  const server = createServer();
  // The browser is on this computer, and nobody else is to answer.
  server.listen(0, '127.0.0.1').unref();
  await once(server, 'listening');
  const redirectUri = `http://127.0.0.1:${(server.address() as AddressInfo).port}/`;
  /** By their addresses. Browsers load a page twice now and then, and a code is good for one time. */
  const outcomes = new Map<string, Promise<Answer>>();
  let isOver = false;
  try {
    return await new Promise<T>((resolve, reject) => {
      async function decide(url: string): Promise<Answer> {
        try {
          const taken = await take(new URL(redirectUri + url.slice(1)), redirectUri);
          if (taken) resolve(taken.value);
          return taken ? 'connected' : 'outdated';
        } catch (error) {
          reject(error);
          return isRefusal(error) ? 'refused' : 'failed';
        }
      }
      async function answer({ url = '', headers }: IncomingMessage, response: ServerResponse) {
        const known = outcomes.get(url);
        if (isOver && !known) return response.destroy();
        const outcome = known ?? decide(url);
        outcomes.set(url, outcome);
        if ((await outcome) === 'outdated') outcomes.delete(url);
        sendAnswerPage(response, await outcome, headers['accept-language']);
      }
      server.on('request', answer);
      const giveUp = () => reject(signal.reason);
      signal.addEventListener('abort', giveUp);
      if (signal.aborted) giveUp();
      else show(redirectUri).catch(reject);
    });
  } finally {
    isOver = true;
    setTimeout(() => server.close(), OUTCOME_STAYS_MS).unref();
  }
}

const isRefusal = (error: unknown) =>
  error instanceof AuthError && ['E_GOOGLE_AUTH_CANCELLED', 'E_GOOGLE_SCOPE_DENIED'].includes(error.code);
