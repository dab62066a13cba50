import { createHash, randomBytes, timingSafeEqual } from 'node:crypto';
import type { IncomingMessage } from 'node:http';
import { PICTURE_SUBDOMAIN } from '../../src/native/pictureAddress';

/** Browsers lead every name below "localhost" to this computer. */
const HOST_NAME = 'velmora.localhost';

export interface Gate {
  origin: string;
  /** The same host under a second name, for our page's pictures alone. */
  pictureOrigin: string;
  /** Whether the request comes from our own page. */
  admits(request: IncomingMessage): boolean;
  /** Whether the request is for this host by its right name and from no other site; asks for no secret. */
  isOurs(request: IncomingMessage): boolean;
  /** Lets one browser in. */
  newWord(): string;
  /** True once for each word. */
  takesWord(word: string): boolean;
  cookie: string;
}

/**
 * Keeps out everything but the app's own page: other programs and users of this computer by the secret, other
 * sites by their origin, and names that were made to lead here by the `Host` header.
 */
export function createGate(port: number, secret: string): Gate {
  // Cookies know no ports: under the name of its own, no other server on this computer gets to see the secret.
  const host = `${HOST_NAME}:${port}`;
  const origin = `http://${host}`;
  const pictureHost = `${PICTURE_SUBDOMAIN}.${host}`;
  // A second data folder has a secret of its own.
  const name = `velmora-${port}`;
  const words = new Set<string>();
  const digest = (text: string) => createHash('sha256').update(text).digest();
  const expected = digest(secret);

  const isPicture = ({ headers }: IncomingMessage) =>
    headers.host === pictureHost && headers.origin === origin;

  const isOurs = (request: IncomingMessage) =>
    isPicture(request) ||
    (request.headers.host === host && [origin, undefined].includes(request.headers.origin));

  // A picture or script tag sends no origin unless told to, and other ports of this name get the cookie as well.
  const isFromOtherPage = (request: IncomingMessage) =>
    !isPicture(request) &&
    !['same-origin', 'none', undefined].includes(request.headers['sec-fetch-site'] as string | undefined);

  return {
    origin,
    pictureOrigin: `http://${pictureHost}`,
    isOurs,
    newWord() {
      const word = randomBytes(24).toString('base64url');
      words.add(word);
      return word;
    },
    takesWord: (word) => words.delete(word),
    admits(request) {
      const cookies = (request.headers.cookie ?? '').split('; ');
      const ours = cookies.find((cookie) => cookie.startsWith(`${name}=`));
      return (
        isOurs(request) &&
        !isFromOtherPage(request) &&
        ours !== undefined &&
        timingSafeEqual(digest(ours.slice(name.length + 1)), expected)
      );
    },
    cookie: `${name}=${secret}; HttpOnly; SameSite=Strict; Domain=${HOST_NAME}; Path=/; Max-Age=31536000`,
  };
}
