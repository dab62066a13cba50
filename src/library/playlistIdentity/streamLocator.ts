import { withoutTrailing } from '../../core/providerAddresses/withoutTrailing';

// Item ids are fingerprints of what this file returns: any other result than before makes people's
// favourites, orders and hidden items point at nothing.

/** Query names that change from one playlist download to the next, or that hold a login. */
const VOLATILE_NAMES =
  'auth authorization exp expires expiry hdnts key password policy sig signature token username wmsauthsign';
const VOLATILE_PLAYLIST_NAMES = `${VOLATILE_NAMES} access_token auth_token expires_at expiresat mac session session_id sessionid stb_token`;
const VOLATILE_PARSED_NAMES = new Set(
  `${VOLATILE_PLAYLIST_NAMES} api_key apikey bearer expire play_token refresh_token sid user`.split(' '),
);

function volatileParameters(names: string): RegExp {
  return new RegExp(`([?&])(?:${names.replaceAll(' ', '|')})=[^&#]*`, 'gi');
}

const VOLATILE_IN_TEXT = volatileParameters(VOLATILE_NAMES);
const VOLATILE_IN_PLAYLIST_TEXT = volatileParameters(VOLATILE_PLAYLIST_NAMES);

/** The number of an Xtream stream file such as "12345.mkv". */
const STREAM_FILE = /^(\d+)(?:\.|$)/;
const SEASON_FOLDER = /^s(?:eason)?[-_.\s]?\d+$/i;

function segmentsOf(path: string): string[] {
  return path.split('/').filter(Boolean);
}

/** What precedes the kind, the kind, and the number of a stream whose login may stand between them. */
const XTREAM_PATH =
  /^((?:\/(?!(?:live|movie|series)\/)[^/]+)*)\/(live|movie|series)\/(?:[^/]+\/[^/]+\/)?(\d+)(?:\.[^/]*)?$/i;

/** Xtream addresses without user name, password and file extension: "/live/name/secret/1.ts" as "/live/1". */
function streamPath(path: string): string {
  // Half a million of them, taken apart, would take a second.
  const [, before, kind, id] = XTREAM_PATH.exec(path) ?? [];
  if (kind) return `${before}/${kind.toLowerCase()}/${id}`;
  const segments = segmentsOf(path);
  const marker = segments.findIndex((segment) => /^(?:live|movie|series)$/i.test(segment));
  const following = segments.length - marker - 1;
  const number = STREAM_FILE.exec(segments.at(-1) ?? '')?.[1];
  if (marker >= 0 && (following === 1 || following === 3) && number) {
    segments.splice(marker, Infinity, segments[marker]!.toLowerCase(), number);
  }
  return `/${segments.join('/')}`;
}

/** The folder that the episodes of one series share. */
function seriesPath(path: string): string {
  const segments = segmentsOf(path);
  const marker = segments.findIndex((segment) => /^series$/i.test(segment));
  const following = segments.length - marker - 1;
  if (marker >= 0 && following === 3 && STREAM_FILE.test(segments.at(-1)!)) {
    segments.splice(marker, Infinity, 'series');
  } else if (following > 0) {
    segments.pop();
    if (SEASON_FOLDER.test(segments.at(-1) ?? '')) segments.pop();
  }
  return `/${segments.join('/')}`;
}

function withoutVolatileText(text: string, volatile: RegExp): string {
  const kept = text.replace(/#.*$/s, '').replace(volatile, '$1');
  return withoutTrailing(withoutTrailing(kept, '?&').replace('?&', '?').replace(/&&+/g, '&'), '/');
}

function withoutVolatileParameters(query: string): string {
  const lasting = [...new URLSearchParams(query)].filter(
    ([name]) => !VOLATILE_PARSED_NAMES.has(name.toLowerCase()),
  );
  if (lasting.length === 0) return '';
  const parameters = new URLSearchParams(lasting);
  parameters.sort();
  return parameters.toString();
}

function parseUrl(text: string): URL | null {
  try {
    return new URL(text);
  } catch {
    return null;
  }
}

/**
 * Server, path and query of an address that has nothing else, and whose path parsing leaves as it is. Of "//?" and "??"
 * only the parser makes what it always has.
 */
const PLAIN_ADDRESS =
  /^(https?:\/\/[^/?#@\\\s]+)(?=\/)(?!.*\/(?:\.|%2e))(\/[\w.~!$&'()*+,;=:@%/-]*)(?:(?<!\/\/)\?(?!\?)([!-"$-~]*))?$/i;

let lastServer = { text: '', address: '' };

/** Without its last "/"; empty when it cannot be parsed. */
function serverAddress(text: string): string {
  if (text !== lastServer.text) lastServer = { text, address: parseUrl(text)?.href.slice(0, -1) ?? '' };
  return lastServer.address;
}

function canonicalize(locator: unknown, pathOf: (path: string) => string, volatileInText: RegExp): string {
  const text = String(locator).trim();
  // Parsing each address whole took a quarter of the page's work in an import, and most name the same server.
  const [, server, path = '', query] = PLAIN_ADDRESS.exec(text) ?? [];
  const address = server && serverAddress(server);
  if (address) {
    const lasting = query && withoutVolatileParameters(query);
    return address + pathOf(path) + (lasting ? `?${lasting}` : '');
  }
  const url = parseUrl(text);
  if (!url) return withoutVolatileText(text, volatileInText);
  // Every setter parses the address again, which an import of a large playlist feels.
  if (url.username || url.password) url.username = url.password = '';
  if (url.href.includes('#')) url.hash = '';
  const host = url.hostname.toLowerCase();
  if (host !== url.hostname) url.hostname = host;
  const canonicalPath = pathOf(url.pathname);
  if (canonicalPath !== url.pathname) url.pathname = canonicalPath;
  if (url.href.includes('?')) url.search = withoutVolatileParameters(url.search);
  return url.href;
}

export function toStreamLocator(text: string): string {
  const locator = text.normalize('NFKC').trim();
  if (!locator) throw new Error('streamLocator must not be empty');
  return locator;
}

/** An address of any provider without login, tokens and other parts that change while the stream stays. */
export function canonicalizeStreamLocator(locator: unknown): string {
  return canonicalize(
    locator,
    (path) => (path.length > 1 ? withoutTrailing(path, '/') : path),
    VOLATILE_IN_TEXT,
  );
}

/** The same for a playlist entry, with Xtream addresses reduced to kind and number. */
export function canonicalizeM3UStreamUrl(url: unknown): string {
  return canonicalize(url, streamPath, VOLATILE_IN_PLAYLIST_TEXT);
}

/** The address that all episodes of a series have in common. */
export function canonicalizeM3USeriesLocator(url: unknown): string {
  return canonicalize(url, seriesPath, VOLATILE_IN_PLAYLIST_TEXT);
}
