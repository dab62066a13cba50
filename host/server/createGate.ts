import { createHash, timingSafeEqual } from 'node:crypto';
import type { IncomingMessage } from 'node:http';

export interface Gate {
  /** Whether the request comes from our own page. */
  admits(request: IncomingMessage): boolean;
  /** Whether the request is for this host by its right name and from no other site; asks for no secret. */
  isOurs(request: IncomingMessage): boolean;
  knowsSecret(text: string): boolean;
  cookie: string;
}

/**
 * Keeps out everything but the app's own page: other programs and users of this computer by the secret, other
 * sites by their origin, and names that were made to lead here by the `Host` header.
 */
export function createGate(port: number, secret: string): Gate {
  const host = `127.0.0.1:${port}`;
  // Cookies are shared by all ports of an address, and a second data folder has a secret of its own.
  const name = `velmora-${port}`;
  const digest = (text: string) => createHash('sha256').update(text).digest();
  const expected = digest(secret);

  const knowsSecret = (text: string) => timingSafeEqual(digest(text), expected);
  const isOurs = ({ headers }: IncomingMessage) =>
    headers.host === host && (headers.origin === undefined || headers.origin === `http://${host}`);

  // A picture or script tag sends no origin, and other ports of this address get the cookie as well.
  const isFromOtherPage = ({ headers }: IncomingMessage) =>
    !['same-origin', 'none', undefined].includes(headers['sec-fetch-site'] as string | undefined);

  return {
    isOurs,
    knowsSecret,
    admits(request) {
      const cookies = (request.headers.cookie ?? '').split('; ');
      const ours = cookies.find((cookie) => cookie.startsWith(`${name}=`));
      return (
        isOurs(request) &&
        !isFromOtherPage(request) &&
        ours !== undefined &&
        knowsSecret(ours.slice(name.length + 1))
      );
    },
    cookie: `${name}=${secret}; HttpOnly; SameSite=Strict; Path=/; Max-Age=31536000`,
  };
}
