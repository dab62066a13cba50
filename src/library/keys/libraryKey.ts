/*
 * Puts the library's own names for the parts, provider and item, over the source key functions,
 * which do the encoding and checking.
 */
import type { LibraryItemKind, LibraryKey } from '../libraryTypes';
import {
  buildLibraryKey as buildSourceLibraryKey,
  parseLibraryKey as parseSourceLibraryKey,
  toSourceId,
} from './sourceLibraryKey';

export { isLibraryKey } from './sourceLibraryKey';

export interface LibraryKeyParts {
  providerId: string;
  kind: LibraryItemKind;
  itemId: string;
}

export function buildLibraryKey(
  providerId: string,
  kind: LibraryItemKind,
  itemId: string | number,
): LibraryKey {
  // `toSourceId` trims the provider id and throws if nothing is left, before any key is built.
  return buildSourceLibraryKey({ sourceId: toSourceId(providerId), kind, sourceItemId: String(itemId) });
}

export function parseLibraryKey(text: string): LibraryKeyParts | null {
  const parts = parseSourceLibraryKey(text);
  return parts && { providerId: parts.sourceId, kind: parts.kind, itemId: parts.sourceItemId };
}
