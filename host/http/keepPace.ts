import type { HttpTurn } from '../../src/native/httpClient';
import type { SendRequest } from './createSender';
import type { Turns } from './Pace';
import type { RequestStep } from './requestStep';

/** The web server before it answers a HEAD by itself. */
const isPlayerApiQuestion = ({ url, method }: RequestStep) =>
  method !== 'HEAD' && url.pathname.endsWith('/player_api.php');

/** Sends when it is the request's turn, also where a redirect has led to the server that counts. */
export function keepPace(send: SendRequest, turns?: Turns, turn?: HttpTurn): SendRequest {
  return async (step, signal) => {
    if (!turns || !(turn || isPlayerApiQuestion(step))) return send(step, signal);
    const { hostname } = step.url;
    await turns.awaitTurn(hostname, turn !== 'later', signal);
    try {
      return await send(step, signal);
    } finally {
      turns.noteAnswer(hostname);
    }
  };
}
