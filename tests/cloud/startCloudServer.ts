import { createServer, type IncomingMessage, type ServerResponse } from 'node:http';
import type { AddressInfo } from 'node:net';
import { setTimeout as delay } from 'node:timers/promises';
import { type Misbehaviour, Misbehaviours } from '../provider/misbehaviour';
import { sendText } from '../provider/reply';
import { refuse, StandInDrive } from './StandInDrive';
import { STAND_IN_CLIENT, StandInSignIn } from './StandInSignIn';

export type CloudServer = Awaited<ReturnType<typeof startCloudServer>>;

/** How long the real one takes: for an answer, and until searches know what is new. */
const REAL_PACE = { answerMs: 100, searchDelayMs: 800 };
/** The same order of things for tests that ask thousands of times. */
const QUICK_PACE = { answerMs: 0, searchDelayMs: 20 };

/**
 * One person's cloud: sign-in and Drive as the real ones answer, on loopback. Apps use it when its origin is their
 * VELMORA_CLOUD_SERVICE.
 */
export async function startCloudServer({ port = 0, now = Date.now, isQuick = false } = {}) {
  const { answerMs, searchDelayMs } = isQuick ? QUICK_PACE : REAL_PACE;
  const drive = new StandInDrive(now, searchDelayMs);
  const signIn = new StandInSignIn(now);
  const misbehaviours = new Misbehaviours();
  /** Method and path of every request so far, the newest last. */
  const requests: string[] = [];

  const server = createServer((request, response) => {
    answer(request, response).catch(() => response.destroy());
  });
  await new Promise<void>((resolve, reject) => {
    server.once('error', reject).listen(port, '127.0.0.1', resolve);
  });
  const origin = `http://127.0.0.1:${(server.address() as AddressInfo).port}`;

  async function answer(request: IncomingMessage, response: ServerResponse): Promise<void> {
    const url = new URL(request.url ?? '/', origin);
    requests.push(`${request.method} ${request.url}`);
    if (answerMs > 0) await delay(answerMs);
    if (await misbehaviours.meet(request, response)) return;
    switch (url.pathname) {
      case '/o/oauth2/v2/auth':
        return signIn.showConsent(response, url);
      case '/token':
        return signIn.giveTokens(request, response);
      case '/device/code':
        return signIn.startDevice(response);
    }
    if (!/^(\/upload)?\/drive\/v3\/files/.test(url.pathname)) {
      return sendText(response, 'Not found', 'text/plain', 404);
    }
    if (!signIn.admits(request)) {
      return refuse(
        response,
        401,
        'Request had invalid authentication credentials. Expected OAuth 2 access token.',
        'authError',
      );
    }
    return drive.answer(request, response, url);
  }

  return {
    origin,
    /** What an app must have to sign in here. */
    client: STAND_IN_CLIENT,
    requests,
    drive,
    signIn,
    /** Each rule is for the requests whose path contains its `match`. */
    misbehave(...rules: Misbehaviour[]): void {
      misbehaviours.add(rules);
    },
    behave(): void {
      misbehaviours.clear();
    },
    async close(): Promise<void> {
      server.closeAllConnections();
      await new Promise((resolve) => server.close(resolve));
    },
  };
}
