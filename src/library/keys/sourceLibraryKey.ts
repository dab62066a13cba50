import type { LibraryItemKind, LibraryKey } from '../libraryTypes';

/** The exact parts of a library key. The library's own form with checks is in `libraryKey`. */
export interface SourceLibraryKeyParts {
  sourceId: string;
  kind: LibraryItemKind;
  sourceItemId: string;
}

const KEY = /^([^:]+):(live|movie|series|season|episode):([^:]+)$/;

function normalizeSourceId(text: string): string {
  return text.normalize('NFKC').trim();
}

export function toSourceId(text: string): string {
  const sourceId = normalizeSourceId(text);
  if (!sourceId) throw new Error('sourceId must not be empty');
  return sourceId;
}

/** Encodes the parts as they are; callers normalise the source id first. */
export function buildLibraryKey({ sourceId, kind, sourceItemId }: SourceLibraryKeyParts): LibraryKey {
  return `${encodeURIComponent(sourceId)}:${kind}:${encodeURIComponent(sourceItemId)}`;
}

export function parseLibraryKey(text: string): SourceLibraryKeyParts | null {
  const [, source, kind, item] = KEY.exec(text) ?? [];
  if (!source || !item) return null;
  try {
    const sourceId = normalizeSourceId(decodeURIComponent(source));
    return sourceId
      ? { sourceId, kind: kind as LibraryItemKind, sourceItemId: decodeURIComponent(item) }
      : null;
  } catch {
    return null;
  }
}

export function isLibraryKey(value: unknown): value is LibraryKey {
  return typeof value === 'string' && parseLibraryKey(value) !== null;
}
