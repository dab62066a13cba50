import type { LibraryEditorPage, LibraryEditorRow } from './libraryEditorTypes';

const DEFAULT_PAGE_SIZE = 50;
const MAX_PAGE_SIZE = 100;

/** Offset and page size come from a browser too: anything but a number falls back to the default. */
export function createLibraryEditorPage<T>(
  entries: readonly T[],
  toRow: (entry: T) => LibraryEditorRow,
  revision: number,
  offset = 0,
  pageSize = DEFAULT_PAGE_SIZE,
): LibraryEditorPage {
  const start = Number.isFinite(offset) ? Math.max(0, Math.trunc(offset)) : 0;
  const size = Number.isFinite(pageSize)
    ? Math.min(MAX_PAGE_SIZE, Math.max(1, Math.trunc(pageSize)))
    : DEFAULT_PAGE_SIZE;
  const end = start + size;
  return {
    revision,
    total: entries.length,
    rows: entries.slice(start, end).map(toRow),
    nextOffset: end < entries.length ? end : null,
  };
}
