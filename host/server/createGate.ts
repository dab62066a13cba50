import { createHash, randomBytes, timingSafeEqual } from 'node:crypto';
import type { IncomingMessage } from 'node:http';
import { PICTURE_SUBDOMAIN } from '../../src/native/pictureAddress';

/** Browsers lead every name below "localhost" to this computer. */
const PARENT_NAME = 'velmora.localhost';
const COOKIE_NAME = 'velmora';

export interface Gate {
  origin: string;
  /** The same host under a second name, for our page's pictures alone. */
  pictureOrigin: string;
  /** Whether the request comes from our own page. */
  admits(request: IncomingMessage): boolean;
  /** Whether the request is for this host by its right name and from no other site; asks for no secret. */
  isOurs(request: IncomingMessage): boolean;
  /** Lets one browser in, and tells of it. */
  newWord(onUse?: () => void): string;
  /** True once for each word. */
  takesWord(word: string): boolean;
  cookie: string;
  /** By this a page knows its host from whoever has taken the port after it. */
  sign: string;
}

/**
 * Keeps out everything but the app's own page: other programs and users of this computer by the secret, other
 * sites by their origin, and names that were made to lead here by the `Host` header.
 */
export function createGate(port: number): Gate {
  const secret = randomBytes(32).toString('base64url');
  // Cookies know no ports. A page that is left open goes on asking at the port of its host, and whoever has taken that
  // would see the secret of the next start, too, if the name were the same.
  const hostName = `${randomBytes(16).toString('hex')}.${PARENT_NAME}`;
  const host = `${hostName}:${port}`;
  const origin = `http://${host}`;
  const pictureHost = `${PICTURE_SUBDOMAIN}.${host}`;
  const words = new Map<string, () => void>();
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
    newWord(onUse = () => {}) {
      const word = randomBytes(24).toString('base64url');
      words.set(word, onUse);
      return word;
    },
    takesWord(word) {
      words.get(word)?.();
      return words.delete(word);
    },
    admits(request) {
      const cookies = (request.headers.cookie ?? '').split('; ');
      const ours = cookies.find((cookie) => cookie.startsWith(`${COOKIE_NAME}=`));
      return (
        isOurs(request) &&
        !isFromOtherPage(request) &&
        ours !== undefined &&
        timingSafeEqual(digest(ours.slice(COOKIE_NAME.length + 1)), expected)
      );
    },
    cookie: `${COOKIE_NAME}=${secret}; HttpOnly; SameSite=Strict; Domain=${hostName}; Path=/; Max-Age=31536000`,
    sign: randomBytes(16).toString('hex'),
  };
}
