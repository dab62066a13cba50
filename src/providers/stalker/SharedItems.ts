import { normalizeStalkerMediaId } from '../../core/providerAddresses/stalkerIds';
import { isJsonObject } from '../jsonObject';
import type { CollectedItem } from './collectStalkerSection';
import type { CollectedBatch } from './filmLists';
import { categoryIdOf } from './mapStalkerItems';
import type { StalkerCategory } from './stalkerCategories';

/**
 * Some portals list an item in several categories and name whichever was asked for, also one that holds no more than the
 * newest. Such items are for the other category: they would go when they leave the first.
 */
export class SharedItems {
  readonly #namedIn = new Map<string, string>();
  readonly #batches: CollectedBatch[] = [];
  #hasAny = false;

  /** Where no item names two categories, one that names another than before has moved there. */
  look(items: readonly unknown[], categoryId: string): void {
    if (this.#hasAny) return;
    for (const item of items) {
      const id = normalizeStalkerMediaId(item);
      if (!id || !isJsonObject(item) || categoryIdOf(item) !== categoryId) continue;
      this.#hasAny ||= (this.#namedIn.get(id) ?? categoryId) !== categoryId;
      this.#namedIn.set(id, categoryId);
    }
  }

  /** @param category in which the library has the item */
  add(item: CollectedItem, category: StalkerCategory, place: number): void {
    this.#batches.push({ items: [{ ...item, category_id: category.id }], category, place });
  }

  get batches(): readonly CollectedBatch[] {
    return this.#hasAny ? this.#batches : [];
  }
}
