/** Where the host answers with web pictures. */
export const PICTURE_PATH = '/picture';

/**
 * Browsers open six connections to one name. Pictures of a dead server would hold them all, and a video would wait
 * behind them, so pictures have a name of their own.
 */
export const PICTURE_SUBDOMAIN = 'pictures';

/**
 * The address under which the page shows a web picture: the host fetches it and keeps it on disk. Any other
 * address, such as that of a bundled picture, stays as it is.
 */
export function pictureAddress(address: string): string {
  if (!/^https?:/i.test(address)) return address;
  const { hostname = '', host = '' } = globalThis.location ?? {};
  const origin = hostname.endsWith('.localhost') ? `//${PICTURE_SUBDOMAIN}.${host}` : '';
  return `${origin}${PICTURE_PATH}?of=${encodeURIComponent(address)}`;
}
