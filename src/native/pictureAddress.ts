/** Where the host answers with web pictures. */
export const PICTURE_PATH = '/picture';

/**
 * The address under which the page shows a web picture: the host fetches it and keeps it on disk. Any other
 * address, such as that of a bundled picture, stays as it is.
 */
export function pictureAddress(address: string): string {
  return /^https?:/i.test(address) ? `${PICTURE_PATH}?of=${encodeURIComponent(address)}` : address;
}
