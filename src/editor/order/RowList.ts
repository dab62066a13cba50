import type { LibraryEditorPage } from '../../library/editor/libraryEditorTypes';
import { clock } from '../../native/clock';
import { LoadedRows } from './LoadedRows';

const TURN_MS = 8;

/** The rows of a scope at one revision of the library, read page by page. After a change a new list takes its place. */
export class RowList {
  rows = LoadedRows.create();
  readonly revision: number;
  readonly #readPage: (offset: number) => Promise<LibraryEditorPage>;
  #page: Promise<void> | null = null;
  #readers = 0;

  constructor(revision: number, readPage: (offset: number) => Promise<LibraryEditorPage>) {
    this.revision = revision;
    this.#readPage = readPage;
  }

  get isReading(): boolean {
    return this.#readers > 0;
  }

  /** Whether there is more to read before it is enough. */
  isShort(isEnough: (rows: LoadedRows) => boolean): boolean {
    return this.rows.nextOffset !== null && !isEnough(this.rows);
  }

  /** Reads on until it is enough or the last row is there. */
  async readUntil(isEnough: (rows: LoadedRows) => boolean): Promise<void> {
    this.#readers += 1;
    try {
      let turnEnds = clock.monotonicNow() + TURN_MS;
      while (this.isShort(isEnough)) {
        await this.#readNext();
        if (clock.monotonicNow() < turnEnds) continue;
        await clock.yieldToUi();
        turnEnds = clock.monotonicNow() + TURN_MS;
      }
    } finally {
      this.#readers -= 1;
    }
  }

  /** Whoever asks while a page is on its way gets the same one. */
  #readNext(): Promise<void> {
    this.#page ??= this.#read().finally(() => {
      this.#page = null;
    });
    return this.#page;
  }

  async #read(): Promise<void> {
    const page = await this.#readPage(this.rows.nextOffset ?? 0);
    if (page.revision !== this.revision) throw new Error('Library changed; reload the page');
    this.rows = this.rows.append(page);
  }
}
