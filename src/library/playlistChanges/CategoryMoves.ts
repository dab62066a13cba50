import type { AliasScope } from './AliasChains';
import { type CategoryMove, isCategoryMove, type PlaylistChange } from './PlaylistChange';

const LISTS = ['heirs', 'partedCategoryIds', 'leftItemIds', 'strangeItemIds'] as const;

/** As the arguments of one `push`, the ids of a long playlist would overflow the stack. */
export function append(ids: string[], further: readonly string[]): void {
  for (const id of further) ids.push(id);
}

/** One record for each category, in the order in which they went. */
export class CategoryMoves {
  readonly #moves = new Map<string, CategoryMove>();

  /** The same change may come twice: it waits in the database until it is carried out, and is handed on from there. */
  static join(changes: readonly PlaylistChange[]): CategoryMove[] {
    const joined = new CategoryMoves();
    for (const change of changes) {
      if (!isCategoryMove(change)) continue;
      const move = joined.of(change, change.categoryId);
      for (const list of LISTS) append(move[list], change[list]);
      move.isOutdated ||= change.isOutdated;
      move.wasOfChannels ||= change.wasOfChannels;
    }
    return joined.list();
  }

  of({ providerId, section }: AliasScope, categoryId: string): CategoryMove {
    const key = `${section} ${providerId}\0${categoryId}`;
    const known = this.#moves.get(key);
    if (known) return known;
    const move: CategoryMove = {
      providerId,
      section,
      categoryId,
      heirs: [],
      partedCategoryIds: [],
      leftItemIds: [],
      strangeItemIds: [],
      isOutdated: false,
      wasOfChannels: false,
    };
    this.#moves.set(key, move);
    return move;
  }

  list = (): CategoryMove[] => [...this.#moves.values()];
}
