import { once } from 'node:events';
import { createServer, type IncomingMessage, type ServerResponse } from 'node:http';
import type { AddressInfo } from 'node:net';
import { AuthError } from './AuthError';
import { sendAnswerPage } from './answerPage';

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
  try {
    return await new Promise<T>((resolve, reject) => {
      async function answer({ url = '', headers }: IncomingMessage, response: ServerResponse) {
        const language = headers['accept-language'];
        try {
          const taken = await take(new URL(url, redirectUri), redirectUri);
          sendAnswerPage(response, taken ? 'connected' : 'outdated', language);
          if (taken) resolve(taken.value);
        } catch (error) {
          sendAnswerPage(response, isRefusal(error) ? 'refused' : 'failed', language);
          reject(error);
        }
      }
      server.on('request', answer);
      const giveUp = () => reject(signal.reason);
      signal.addEventListener('abort', giveUp);
      if (signal.aborted) giveUp();
      else show(redirectUri).catch(reject);
    });
  } finally {
    server.close();
  }
}

const isRefusal = (error: unknown) =>
  error instanceof AuthError && ['E_GOOGLE_AUTH_CANCELLED', 'E_GOOGLE_SCOPE_DENIED'].includes(error.code);
