import type { LibraryItemKind, LibraryKey } from '../libraryTypes';

/** The exact parts of a library key. The library's own form with checks is in `libraryKey`. */
export interface SourceLibraryKeyParts {
  sourceId: string;
  kind: LibraryItemKind;
  sourceItemId: string;
}

const KEY = /^([^:]+):(live|movie|series|season|episode):([^:]+)$/;

// Keys are made and read for every row of a library, and most ids need neither direction.
const NEEDS_NO_ENCODING = /^[\w.!~*'()-]*$/;

function encode(text: string): string {
  return NEEDS_NO_ENCODING.test(text) ? text : encodeURIComponent(text);
}

function decode(text: string): string {
  return text.includes('%') ? decodeURIComponent(text) : text;
}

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
  return `${encode(sourceId)}:${kind}:${encode(sourceItemId)}`;
}

export function parseLibraryKey(text: string): SourceLibraryKeyParts | null {
  const [, source, kind, item] = KEY.exec(text) ?? [];
  if (!source || !item) return null;
  try {
    const sourceId = normalizeSourceId(decode(source));
    return sourceId ? { sourceId, kind: kind as LibraryItemKind, sourceItemId: decode(item) } : null;
  } catch {
    return null;
  }
}

export function isLibraryKey(value: unknown): value is LibraryKey {
  return typeof value === 'string' && parseLibraryKey(value) !== null;
}
