import { nextLibraryOffset } from '../../browse/editorPages';
import type { LibraryEditorPage, LibraryEditorRow } from '../../library/editor/libraryEditorTypes';

interface Storage {
  readonly rows: LibraryEditorRow[];
  readonly indexes: Map<string, number>;
}

/**
 * The rows of a scope as far as they have been read. Each page gives a new value over the same storage: copying the
 * rows each time would make the way to the end four times as long for twice the rows.
 */
export class LoadedRows {
  static create(): LoadedRows {
    return new LoadedRows({ rows: [], indexes: new Map() }, 0, 0, 0);
  }

  readonly #storage: Storage;

  private constructor(
    storage: Storage,
    readonly length: number,
    /** How many there are, read or not. */
    readonly total: number,
    /** Where the next page begins; null after the last one. */
    readonly nextOffset: number | null,
  ) {
    this.#storage = storage;
  }

  /** Only the newest value can grow. */
  append(page: LibraryEditorPage): LoadedRows {
    const { rows, indexes } = this.#storage;
    for (const row of page.rows) indexes.set(row.key, rows.push(row) - 1);
    return new LoadedRows(this.#storage, rows.length, page.total, nextLibraryOffset(page, this.length));
  }

  at(index: number): LibraryEditorRow | undefined {
    return index < this.length ? this.#storage.rows[index] : undefined;
  }

  /** -1 for a row that has not been read. */
  indexOf(key: string | null): number {
    const index = key === null ? undefined : this.#storage.indexes.get(key);
    return index !== undefined && index < this.length ? index : -1;
  }
}
