import { fingerprint } from '../fingerprint';

/** In the order in which a portal is tried. */
const ENDPOINT_PATHS = [
  '/portal.php',
  '/server/load.php',
  '/stalker_portal/server/load.php',
  '/c/server/load.php',
];
// The shorter paths also end the longer ones.
const ENDPOINT_PATHS_LONGEST_FIRST = ENDPOINT_PATHS.toSorted((a, b) => b.length - a.length);

function cleanPortalUrl(text: string): URL {
  const url = URL.parse(text.trim());
  if (url?.protocol !== 'http:' && url?.protocol !== 'https:') throw new Error('invalid-portal-url');
  url.username = '';
  url.password = '';
  url.search = '';
  url.hash = '';
  url.pathname = url.pathname.replace(/\/+/g, '/').replace(/\/$/, '');
  return url;
}

const withoutTrailingSlash = (url: URL) => url.href.replace(/\/$/, '');
const namesPhpFile = (url: URL) => url.pathname.toLowerCase().endsWith('.php');

function cutEndpoint(path: string): string {
  const lowerCased = path.toLowerCase();
  const endpoint = ENDPOINT_PATHS_LONGEST_FIRST.find((known) => lowerCased.endsWith(known));
  if (endpoint) return path.slice(0, -endpoint.length);
  if (lowerCased.endsWith('/c')) return path.slice(0, -'/c'.length);
  return lowerCased.endsWith('.php') ? path.slice(0, path.lastIndexOf('/')) : path;
}

/** The base address of a portal, whichever of its pages was typed. Fails with "invalid-portal-url". */
export function normalizeStalkerPortalUrl(text: string): string {
  const url = cleanPortalUrl(text);
  url.pathname = cutEndpoint(url.pathname);
  return withoutTrailingSlash(url);
}

/** Fails with "invalid-portal-url" or "invalid-portal-endpoint". */
export function normalizeStalkerEndpointUrl(text: string): string {
  const url = cleanPortalUrl(text);
  if (!namesPhpFile(url)) throw new Error('invalid-portal-endpoint');
  return url.href;
}

/** The endpoints to try, a typed one first. */
export function stalkerPortalCandidates(text: string): string[] {
  const typed = cleanPortalUrl(text);
  const base = normalizeStalkerPortalUrl(text);
  const derived = ENDPOINT_PATHS.map((path) => base + path);
  return [...new Set(namesPhpFile(typed) ? [typed.href, ...derived] : derived)];
}

/** Six upper-case pairs joined by ":". Fails with "invalid-mac". */
export function normalizeMacAddress(value: unknown): string {
  const digits = typeof value === 'string' ? value.replace(/[.:-]/g, '').trim().toUpperCase() : '';
  if (!/^[\dA-F]{12}$/.test(digits)) throw new Error('invalid-mac');
  return digits.match(/../g)!.join(':');
}

/** Tells whether two profiles speak to the same portal as the same device. Stored beside the device identity. */
export function normalizeStalkerSourceIdentity(portal: string, mac: string, endpoint?: string): string {
  const parts = [
    normalizeStalkerPortalUrl(portal),
    endpoint ? normalizeStalkerEndpointUrl(endpoint) : '',
    normalizeMacAddress(mac),
  ];
  return `stalker:${fingerprint(parts.join('\0'))}`;
}
