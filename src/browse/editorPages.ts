import type { LibraryEditor } from '../library/editor/LibraryEditor';
import type {
  LibraryEditorPage,
  LibraryEditorRow,
  LibraryEditorScope,
} from '../library/editor/libraryEditorTypes';

export const LIBRARY_SORT_PAGE_SIZE = 100;

/** Where the page after this one begins; null after the last one. `offset` is where this one began. */
export function nextLibraryOffset(page: LibraryEditorPage, offset: number): number | null {
  const { rows, nextOffset, total } = page;
  const isFurther =
    rows.length > 0 && Number.isInteger(nextOffset) && nextOffset! > offset && nextOffset! < total;
  return isFurther ? nextOffset : null;
}

export interface FoundLibraryRow extends LibraryEditorRow {
  /** Its place in the whole scope. */
  index: number;
  total: number;
}

/** Null when the row is not there, the library is no longer at `revision`, or nobody waits for the answer. */
export async function findLibraryRow(
  readPage: LibraryEditor['readPage'],
  scope: LibraryEditorScope,
  key: string,
  revision: number,
  isCurrent: () => boolean,
): Promise<FoundLibraryRow | null> {
  for (let offset: number | null = 0; offset !== null && isCurrent(); ) {
    const page = await readPage(scope, offset, LIBRARY_SORT_PAGE_SIZE);
    if (!isCurrent() || page.revision !== revision) return null;
    const position = page.rows.findIndex((row) => row.key === key);
    const row = page.rows[position];
    if (row) return { ...row, index: offset + position, total: page.total };
    offset = nextLibraryOffset(page, offset);
  }
  return null;
}
