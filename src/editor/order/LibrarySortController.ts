import { LIBRARY_SORT_PAGE_SIZE } from '../../browse/editorPages';
import { createPublishedValue } from '../../core/publishedValue';
import type { LibraryEditor } from '../../library/editor/LibraryEditor';
import type { LibraryEditorScope } from '../../library/editor/libraryEditorTypes';
import { LoadedRows } from './LoadedRows';
import { RowList } from './RowList';

export interface LibrarySortState {
  /** While a list is read again, the one before it. */
  rows: LoadedRows;
  /** The row that has been picked up. */
  heldKey: string | null;
  /** The row before which it would land; null is the end. */
  previewKey: string | null;
  /** Where the focus is to go. Each new object is a new wish, and none comes because somebody moved the focus. */
  focusWish: { key: string } | null;
  loading: boolean;
  saving: boolean;
  /** Rows are read up to a place that somebody wants to go to. */
  jumping: boolean;
  error: Error | null;
  lastMove: { title: string; position: number; total: number } | null;
}

type Editor = Pick<LibraryEditor, 'readPage' | 'moveBefore'>;

interface Hold {
  key: string;
  /** Of the library, when the row was picked up. */
  revision: number;
  before: string | null;
  /** Somebody has chosen where it goes. */
  hasDestination: boolean;
}

const toError = (error: unknown) => (error instanceof Error ? error : new Error(String(error)));
const hasRead = (key: string) => (rows: LoadedRows) => rows.indexOf(key) >= 0;
const hasPassed = (count: number) => (rows: LoadedRows) => rows.length > count;

/**
 * The order of one scope: reads its rows as far as they are needed, holds the one that is being moved and saves where
 * it is dropped. What still waits for rows ends as soon as people do something else or the library changes.
 */
export class LibrarySortController {
  readonly published = createPublishedValue<LibrarySortState>({
    rows: LoadedRows.create(),
    heldKey: null,
    previewKey: null,
    focusWish: null,
    loading: true,
    saving: false,
    jumping: false,
    error: null,
    lastMove: null,
  });
  readonly #scope: LibraryEditorScope;
  readonly #editor: Editor;
  /** The newest that is known of the library. */
  #revision: number;
  #list: RowList;
  #hold: Hold | null = null;
  /** The row that people came from or picked last: the focus returns to it when the list has been read again. */
  #selectedKey: string | null;
  #operation = 0;
  #aiming: Promise<void> = Promise.resolve();
  #hasEnded = false;

  constructor(scope: LibraryEditorScope, initialKey: string | null, revision: number, editor: Editor) {
    this.#scope = scope;
    this.#selectedKey = initialKey;
    this.#revision = revision;
    this.#editor = editor;
    this.#list = this.#createList();
  }

  start(): void {
    this.#hasEnded = false;
    void this.#readAgain();
  }

  /** Nothing that still comes counts any more. A move that is being saved lands in the library all the same. */
  end(): void {
    this.#hasEnded = true;
    this.#operation += 1;
    this.#list = this.#createList();
  }

  /** The library has changed: what was read is out of date. */
  follow(revision: number): void {
    if (revision <= this.#revision) return;
    this.#revision = revision;
    // A move that is being saved reads the list again by itself.
    if (this.published.get().saving) return;
    this.#release();
    void this.#readAgain();
  }

  readonly retry = (): void => {
    this.#release();
    void this.#readAgain();
  };

  readonly loadMore = (): void => {
    if (!this.published.get().jumping) void this.#readUntil(hasPassed(this.#list.rows.length));
  };

  readonly pick = async (key: string): Promise<void> => {
    const isCurrent = this.#beginOperation();
    await this.#readUntil(hasRead(key));
    const { rows, revision } = this.#list;
    const index = rows.indexOf(key);
    if (!isCurrent() || this.published.get().saving || index < 0) return;
    const before = rows.at(index + 1)?.key ?? null;
    this.#hold = { key, revision, before, hasDestination: false };
    this.#selectedKey = key;
    this.#change({ heldKey: key, previewKey: before });
  };

  /** The focus is on this row: the held one would land below it on the way down, above it on the way up. */
  readonly previewAt = (key: string): void => {
    if (this.#hold && !this.published.get().saving) this.#aiming = this.#aimAt(this.#hold, key);
  };

  /** Gives the focus to the row at this place, from 1; a held row would land there. */
  readonly jump = async (position: number): Promise<void> => {
    const { rows, saving, jumping } = this.published.get();
    const isPlace = Number.isInteger(position) && position >= 1 && position <= rows.total;
    if (!isPlace || saving || jumping) return;
    const isCurrent = this.#beginOperation();
    this.#change({ jumping: true });
    await this.#readUntil(hasPassed(position - 1));
    this.#change({ jumping: false });
    const row = this.#list.rows.at(position - 1);
    if (!row || !isCurrent()) return;
    this.previewAt(row.key);
    this.#wishFocus(row.key);
  };

  /** Saves the held row where it would land now. */
  readonly drop = async (): Promise<void> => {
    const hold = this.#hold;
    const operation = this.#operation;
    await this.#aiming;
    if (!hold || operation !== this.#operation || this.published.get().saving) return;
    this.#hold = null;
    this.#change({ heldKey: null, previewKey: null, saving: true });
    if (hold.hasDestination) await this.#save(hold);
    this.#change({ saving: false });
    if (this.#hasEnded) return;
    if (this.#list.revision === this.#revision) this.#wishFocus(hold.key);
    else await this.#readAgain();
  };

  /** False when no row was held. */
  readonly handleBack = (): boolean => {
    const hold = this.#hold;
    this.#release();
    if (hold) this.#wishFocus(hold.key);
    return hold !== null;
  };

  async #aimAt(hold: Hold, key: string): Promise<void> {
    const isCurrent = this.#beginOperation();
    const from = this.#list.rows.indexOf(hold.key);
    const to = this.#list.rows.indexOf(key);
    if (from < 0 || to < 0) return;
    const place = to >= from ? to + 1 : to;
    await this.#readUntil(hasPassed(place));
    if (isCurrent() && this.#hold === hold) this.#previewBefore(hold, this.#list.rows.at(place)?.key ?? null);
  }

  #previewBefore(hold: Hold, before: string | null): void {
    // Without the next page nobody knows what follows.
    if (before === null && this.#list.rows.nextOffset !== null) return;
    hold.before = before;
    hold.hasDestination = true;
    this.#change({ previewKey: before });
  }

  async #save({ key, before, revision }: Hold): Promise<void> {
    let error: Error | null = null;
    try {
      const move = { scope: this.#scope, targetKey: key, beforeKey: before, expectedRevision: revision };
      const result = await this.#editor.moveBefore(move);
      this.#revision = Math.max(this.#revision, result.revision);
      if (result.status !== 'applied' && result.status !== 'unchanged')
        throw new Error('Library changed; try again');
    } catch (failure) {
      error = toError(failure);
    }
    if (this.#hasEnded) return;
    this.#list = this.#createList();
    await this.#readUntil(hasRead(key));
    const { rows } = this.#list;
    const index = rows.indexOf(key);
    const row = rows.at(index);
    if (error) this.#change({ error });
    else if (row) this.#change({ lastMove: { title: row.title, position: index + 1, total: rows.total } });
  }

  /** From the top as far as the selected row, which gets the focus; the first one does when it is gone. */
  async #readAgain(): Promise<void> {
    const key = this.#selectedKey;
    const list = this.#createList();
    this.#list = list;
    await this.#readUntil(key === null ? hasPassed(0) : hasRead(key));
    if (list !== this.#list) return;
    const isThere = list.rows.indexOf(key) >= 0;
    this.#wishFocus(isThere ? key : (list.rows.at(0)?.key ?? null));
  }

  /** People see the rows when all of them are there: a list that grew under them would jump. */
  async #readUntil(isEnough: (rows: LoadedRows) => boolean): Promise<void> {
    const list = this.#list;
    if (!list.isShort(isEnough)) return;
    this.#change({ loading: true, error: null });
    let error: Error | null = null;
    try {
      await list.readUntil(isEnough);
    } catch (failure) {
      error = toError(failure);
    }
    if (list !== this.#list) return;
    if (error) this.#release();
    this.#change({ rows: list.rows, loading: list.isReading, error });
  }

  #createList(): RowList {
    return new RowList(this.#revision, (offset) =>
      this.#editor.readPage(this.#scope, offset, LIBRARY_SORT_PAGE_SIZE),
    );
  }

  /** What waited before no longer counts. */
  #beginOperation(): () => boolean {
    this.#operation += 1;
    const operation = this.#operation;
    return () => operation === this.#operation;
  }

  #release(): void {
    this.#operation += 1;
    this.#hold = null;
    this.#change({ heldKey: null, previewKey: null });
  }

  #wishFocus(key: string | null): void {
    if (key !== null) this.#change({ focusWish: { key } });
  }

  #change(change: Partial<LibrarySortState>): void {
    this.published.set({ ...this.published.get(), ...change });
  }
}
