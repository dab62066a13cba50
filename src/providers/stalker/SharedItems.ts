import { normalizeStalkerMediaId } from '../../core/providerAddresses/stalkerIds';
import { isJsonObject } from '../jsonObject';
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
  readonly #categories;
  #hasAny = false;

  /** @param categories in the order of the portal */
  constructor(categories: readonly StalkerCategory[]) {
    this.#categories = categories;
  }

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

  /** @param published by item, the category in which the library has it */
  note({ items, category, place }: CollectedBatch, published: ReadonlyMap<string, string | undefined>): void {
    const later = this.#categories.slice(this.#categories.findIndex(({ id }) => id === category.id) + 1);
    for (const [index, item] of items.entries()) {
      if (categoryIdOf(item) !== category.id) continue;
      const other = later.find(({ id }) => id === published.get(item.remoteId));
      if (!other) continue;
      const moved = { ...item, category_id: other.id };
      this.#batches.push({ items: [moved], category: other, place: place + index });
    }
  }

  get batches(): readonly CollectedBatch[] {
    return this.#hasAny ? this.#batches : [];
  }
}
