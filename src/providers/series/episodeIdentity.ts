import { buildLibraryKey, parseLibraryKey } from '../../library/keys/libraryKey';
import { VIDEO_FILE_EXTENSIONS } from './seriesInfoKeys';

export interface EpisodeIdentity {
  itemId: string;
  libraryKey: string;
  /** The file extension that the id carried. */
  extension?: string;
}

const WEB_ADDRESS = /^[a-z][a-z0-9+.-]*:\/\//i;
const FILE_NAME = /^(.+)\.([a-z0-9][a-z0-9_-]{0,15})$/is;

export function safeDecodeURIComponent(text: string): string {
  try {
    return decodeURIComponent(text);
  } catch {
    return text;
  }
}

const beforeQuery = (text: string) => text.split(/[?#]/, 1)[0] ?? '';

function lastSegment(path: string): string {
  return safeDecodeURIComponent(path.split('/').filter(Boolean).at(-1) ?? '');
}

function splitFileName(name: string): { itemId: string; extension: string } | null {
  const [, itemId, extension] = FILE_NAME.exec(name) ?? [];
  return itemId && extension ? { itemId, extension } : null;
}

/** In a web address the last segment must be a file, and any extension counts. */
export function parseUrlEpisodeId(address: string): { itemId: string; extension: string } | null {
  const path = URL.canParse(address) ? new URL(address).pathname : beforeQuery(address);
  return splitFileName(lastSegment(path));
}

/** `null` for a web address that names no file. */
export function getEpisodeIdentity(rawId: string, providerId: string): EpisodeIdentity | null {
  const key = parseLibraryKey(rawId);
  const id = key?.itemId ?? rawId;
  const toIdentity = (itemId: string, extension?: string): EpisodeIdentity => ({
    itemId,
    extension,
    libraryKey: key ? rawId : buildLibraryKey(providerId, 'episode', itemId),
  });
  if (WEB_ADDRESS.test(id)) {
    const file = parseUrlEpisodeId(id);
    return file && toIdentity(file.itemId, file.extension);
  }
  const path = beforeQuery(id).trim();
  const file = path ? splitFileName(lastSegment(path)) : null;
  return file && VIDEO_FILE_EXTENSIONS.has(file.extension.toLowerCase())
    ? toIdentity(file.itemId, file.extension)
    : toIdentity(id);
}
