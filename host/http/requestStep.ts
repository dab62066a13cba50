import { unescape as decodePercent } from 'node:querystring';

/** One request of an exchange: the first one, or the one that a redirect leads to. */
export interface RequestStep {
  url: URL;
  method: string;
  headers: Record<string, string>;
  body?: string;
}

const REDIRECTS = new Set([301, 302, 303, 307, 308]);

/** Throws for an address that is neither http nor https. */
export function parseWebAddress(address: string, base?: URL): URL {
  const url = new URL(address, base);
  if (url.protocol !== 'http:' && url.protocol !== 'https:') {
    throw new TypeError('Only http and https addresses can be requested');
  }
  return url;
}

export function hasHeader(headers: Record<string, string>, name: string): boolean {
  return Object.keys(headers).some((key) => key.toLowerCase() === name);
}

function withoutHeaders(headers: Record<string, string>, names: string[]): Record<string, string> {
  return Object.fromEntries(Object.entries(headers).filter(([name]) => !names.includes(name.toLowerCase())));
}

/** The headers as another host may see them. */
export function withoutLogin(headers: Record<string, string>): Record<string, string> {
  return withoutHeaders(headers, ['cookie', 'authorization']);
}

/** Turns a login in the address into the header that carries it; a header of the caller's own wins. */
export function withLogin(step: RequestStep): RequestStep {
  const { username, password } = step.url;
  if ((!username && !password) || hasHeader(step.headers, 'authorization')) return step;
  const login = Buffer.from(`${decodePercent(username)}:${decodePercent(password)}`).toString('base64');
  return { ...step, headers: { ...step.headers, Authorization: `Basic ${login}` } };
}

/** Where a reply sends the request on to; null when it is no redirect. */
export function redirectedStep(
  step: RequestStep,
  status: number,
  location: string | undefined,
  keepsIdentity: boolean,
): RequestStep | null {
  if (!REDIRECTS.has(status) || location === undefined) return null;
  // Node.js hands header bytes on as Latin-1, while servers write such paths in UTF-8.
  const url = parseWebAddress(Buffer.from(location, 'latin1').toString(), step.url);
  let { method, headers, body } = step;
  const becomesGet = status === 303 ? method !== 'HEAD' : status < 303 && method === 'POST';
  if (becomesGet && method !== 'GET') {
    method = 'GET';
    body = undefined;
    headers = withoutHeaders(headers, ['content-type', 'content-length', 'content-encoding']);
  }
  if (!keepsIdentity && url.hostname !== step.url.hostname) headers = withoutLogin(headers);
  return { url, method, headers, body };
}
