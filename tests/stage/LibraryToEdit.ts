import { moveKeyBefore } from '../../src/library/customization/storedOrder';
import type {
  LibraryEditorMoveRequest,
  LibraryEditorMutationResult,
} from '../../src/library/editor/libraryEditorTypes';

/** A library of rows named "1", "2", …, which answers as the real one does. */
export class LibraryToEdit {
  order: string[];
  revision = 1;
  readonly reads: number[] = [];
  readonly moves: LibraryEditorMoveRequest[] = [];
  /** What a read or a move waits for. */
  beforeAnswer = async () => {};
  onChange = () => {};

  constructor(count: number) {
    this.order = Array.from({ length: count }, (_, index) => `${index + 1}`);
  }

  readPage = async (_scope: object, offset = 0, size = 0) => {
    this.reads.push(offset);
    const { revision, order } = this;
    await this.beforeAnswer();
    if (revision !== this.revision) throw new Error('Library changed; reload the page');
    const end = offset + size;
    return {
      revision,
      total: order.length,
      rows: order.slice(offset, end).map((key) => ({ key, title: `Title ${key}` })),
      nextOffset: end < order.length ? end : null,
    };
  };

  moveBefore = async (move: LibraryEditorMoveRequest): Promise<LibraryEditorMutationResult> => {
    this.moves.push(move);
    await this.beforeAnswer();
    if (move.expectedRevision !== this.revision) return { status: 'conflict', revision: this.revision };
    this.order = moveKeyBefore(this.order, move.targetKey, move.beforeKey);
    this.change();
    return { status: 'applied', revision: this.revision };
  };

  change(): void {
    this.revision += 1;
    this.onChange();
  }
}
