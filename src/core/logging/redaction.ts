const REDACTED = '***';

const SENSITIVE_NAMES = [
  'username',
  'password',
  'token',
  'api_key',
  'apikey',
  'key',
  'auth',
  'authorization',
  'access_token',
  'refresh_token',
];
const NAMES = SENSITIVE_NAMES.join('|');
const STREAM_KINDS = ['live', 'movie', 'series', 'timeshift'];

const WEB_HOST = /(https?:\/\/)(?:[^/?#\s]*@)?[^/?#\s]+/gi;
const LOGIN_OF_ANY_SCHEME = /:\/\/[^/]*@/g;
const SENSITIVE_VALUE = new RegExp(`(${NAMES})=[^&]+`, 'gi');
const STREAM_LOGIN = new RegExp(`/(${STREAM_KINDS.join('|')})/[^/?#]+/[^/?#]+`, 'gi');
const CHANNEL_FILE = /^\d+(?:\.\w+)?$/;
const CHANNEL_LOGIN = /(:\/\/[^/?#\s]+\/)(?!vod\/)[^/?#\s]+\/[^/?#\s]+(?=\/\d+(?:\.\w+)?(?![\w/]))/gi;

// Proxies and guide services carry other addresses in their own, one behind the other.
const ADDRESS = /https?:\/\/[^&\s"'<>]*?(?=https?:\/\/|[&\s"'<>]|$)/gi;
const ENCODED_ADDRESS = /https?%3A%2F%2F[^&\s"'<>]*/gi;

const SENSITIVE_PARAMETER = new RegExp(`[?&](?:${NAMES})=`, 'i');
const WEB_LOGIN = /https?:\/\/[^/?#\s:]+:[^@/?#\s]+@/i;

const isSensitiveName = (name: string) => SENSITIVE_NAMES.includes(name.trim().toLowerCase());

/** Stream addresses carry the login as path segments: /live/user/password/1.ts, or only /user/password/1.ts */
function redactStreamPath(path: string): string {
  const parts = path.split('/');
  const [, first = '', , last = ''] = parts;
  if (parts.length < 4) return path;
  if (STREAM_KINDS.includes(first.toLowerCase())) return parts.with(2, REDACTED).with(3, REDACTED).join('/');
  const isChannel = parts.length === 4 && CHANNEL_FILE.test(last) && first.toLowerCase() !== 'vod';
  return isChannel ? parts.with(1, REDACTED).with(2, REDACTED).join('/') : path;
}

function redactEncodedAddress(encoded: string): string {
  try {
    const address = decodeURIComponent(encoded);
    return /%3A%2F%2F/i.test(address) ? REDACTED : encodeURIComponent(sanitizeUrl(address));
  } catch {
    // Cut off in the middle of a character.
    return REDACTED;
  }
}

function redactQuery({ search, searchParams }: URL): string {
  const shown = new URLSearchParams();
  const redacted = new Set<string>();
  for (const [name, value] of searchParams) {
    if (redacted.has(name)) continue;
    if (isSensitiveName(name)) redacted.add(name);
    shown.append(name, redacted.has(name) ? REDACTED : value);
  }
  return redacted.size > 0 ? `?${shown}` : search;
}

function redactParsedUrl(url: URL): string {
  const login = `${url.username && REDACTED}${url.password && `:${REDACTED}`}`;
  // Put together by hand: as the name of a host, Chromium would encode the stars.
  const place = `${login && `${login}@`}${REDACTED}${redactStreamPath(url.pathname)}${redactQuery(url)}${url.hash}`;
  const carried = place.replace(ADDRESS, (address) => sanitizeUrl(address));
  return `${url.protocol}//${carried.replace(ENCODED_ADDRESS, redactEncodedAddress)}`;
}

/** Hides hosts, logins and tokens in an address, or in any text that may hold one. */
export function sanitizeUrl(text: string): string;
export function sanitizeUrl(text: string | null | undefined): string | null | undefined;
export function sanitizeUrl(value: string | null | undefined): string | null | undefined {
  if (!value) return value;
  // Errors quote the replies of servers, many of which write "/" as "\/" in JSON.
  const text = value.replaceAll('\\/', '/');
  // "Error: http://user:password@host/" parses as an address of the scheme "error" that has no host: everything in
  // it would count as harmless path.
  const url = /\s/.test(text) ? null : URL.parse(text);
  if (url?.hostname) return redactParsedUrl(url);
  return text
    .replace(WEB_HOST, `$1${REDACTED}`)
    .replace(LOGIN_OF_ANY_SCHEME, `://${REDACTED}@`)
    .replace(SENSITIVE_VALUE, `$1=${REDACTED}`)
    .replace(STREAM_LOGIN, `/$1/${REDACTED}/${REDACTED}`)
    .replace(CHANNEL_LOGIN, `$1${REDACTED}/${REDACTED}`)
    .replace(ENCODED_ADDRESS, redactEncodedAddress);
}

export function hasSensitiveUrlCredentials(text: string): boolean {
  if (!text.trim()) return false;
  const url = URL.parse(text);
  if (url) return Boolean(url.username || url.password) || [...url.searchParams.keys()].some(isSensitiveName);
  return SENSITIVE_PARAMETER.test(text) || WEB_LOGIN.test(text);
}

const MAX_DEPTH = 6;
const MAX_ITEMS = 50;
const MAX_KEYS = 80;

// The logger redacts, and so does the filter on the console behind it. A second pass over a cut list would count the
// marker as an item and report the wrong number left out.
const finishedCopies = new WeakSet<object>();

/** A redacted and bounded copy of any value, fit for the log. */
export function sanitizeError(value: unknown): unknown {
  return copyValue(value, 0, new Set());
}

function copyValue(value: unknown, depth: number, met: Set<object>): unknown {
  if (typeof value === 'string') return sanitizeUrl(value);
  if (typeof value !== 'object' || value === null) return value;
  if (met.has(value)) return '[Circular]';
  if (depth >= MAX_DEPTH) return '[MaxDepth]';
  if (finishedCopies.has(value)) return value;
  const copy = copyObject(value, depth, met);
  if (copy !== value) finishedCopies.add(copy);
  return copy;
}

function copyObject(value: object, depth: number, met: Set<object>): object {
  if (value instanceof Error) {
    met.add(value);
    return copyErrorObject(value, depth, met);
  }
  if (Array.isArray(value)) {
    met.add(value);
    const copy = value.slice(0, MAX_ITEMS).map((item) => copyValue(item, depth + 1, met));
    if (value.length > MAX_ITEMS) copy.push(`[+${value.length - MAX_ITEMS} more]`);
    return copy;
  }
  const type = Object.getPrototypeOf(value);
  if (type !== null && type !== Object.prototype) return describeInstance(value);
  met.add(value);
  const keys = Object.keys(value);
  const copy = copyFields(value, keys.slice(0, MAX_KEYS), depth, met);
  if (keys.length > MAX_KEYS) copy.__truncatedKeys = keys.length - MAX_KEYS;
  return copy;
}

function copyErrorObject(error: Error, depth: number, met: Set<object>): Error {
  const copy = new Error(sanitizeUrl(error.message));
  copy.name = error.name;
  copy.stack = sanitizeUrl(error.stack) ?? undefined;
  const ownFields = Object.keys(error).filter((key) => !['name', 'message', 'stack'].includes(key));
  const fields = copyFields(error, ownFields, depth, met);
  return Object.defineProperties(copy, Object.getOwnPropertyDescriptors(fields));
}

function copyFields(
  source: object,
  keys: string[],
  depth: number,
  met: Set<object>,
): Record<string, unknown> {
  const entries = keys.map((key) => {
    try {
      return [key, copyValue((source as Record<string, unknown>)[key], depth + 1, met)];
    } catch {
      return [key, '[Unavailable]'];
    }
  });
  return Object.fromEntries(entries);
}

/** Errors of other realms and of native modules are shown by their texts; dates, maps and the like pass as they are. */
function describeInstance(value: object & { message?: unknown; stack?: unknown }): object {
  const { message, stack } = value;
  if (typeof message !== 'string' && typeof stack !== 'string') return value;
  return {
    name: value.constructor?.name || 'Object',
    ...(typeof message === 'string' && { message: sanitizeUrl(message) }),
    ...(typeof stack === 'string' && { stack: sanitizeUrl(stack) }),
  };
}
