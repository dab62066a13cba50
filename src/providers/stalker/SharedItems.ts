import { normalizeStalkerMediaId } from '../../core/providerAddresses/stalkerIds';
import { isJsonObject } from '../jsonObject';
import type { CollectedBatch, CollectedItem } from './collectStalkerSection';
import { categoryIdOf } from './mapStalkerItems';
import type { StalkerCategory } from './stalkerCategories';

/** Some portals name whichever category was asked for. */
const isNamed = (item: CollectedItem, category: StalkerCategory) => categoryIdOf(item) === category.id;

/**
 * Tells which category an item belongs to that several list: the first, but the last where each names itself. The first may
 * list no more than the newest, and the item would go when it leaves that list. What is for adults stays so.
 */
export class SharedItems {
  readonly #categories: readonly StalkerCategory[];
  /** By item, with the category if that was named. */
  readonly #taken = new Map<string, StalkerCategory | undefined>();
  readonly #namedIn = new Map<string, string>();
  readonly #batches: CollectedBatch[] = [];
  #hasAny = false;

  /** @param categories in the order of the portal */
  constructor(categories: readonly StalkerCategory[]) {
    this.#categories = categories;
  }

  /** Of two that an item has named. */
  #isHome(category: StalkerCategory, before: StalkerCategory): boolean {
    return !before.isAdult && this.#categories.indexOf(category) > this.#categories.indexOf(before);
  }

  /** Whether an item is new, or belongs to this category and not to the one before. */
  take(item: CollectedItem, category: StalkerCategory): boolean {
    const named = isNamed(item, category) ? category : undefined;
    if (this.#taken.has(item.remoteId)) {
      const before = this.#taken.get(item.remoteId);
      if (!named || !before || !this.#isHome(named, before)) return false;
    }
    this.#taken.set(item.remoteId, named);
    return true;
  }

  hasTaken(id: string): boolean {
    return this.#taken.has(id);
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

  /**
   * The library may have an item in a category that is not read whole this time.
   * @param published its category there, by item
   */
  note({ items, category, place }: CollectedBatch, published: ReadonlyMap<string, string | undefined>): void {
    for (const [index, item] of items.entries()) {
      const other = this.#categories.find(({ id }) => id === published.get(item.remoteId));
      if (!other || !isNamed(item, category) || !this.#isHome(other, category)) continue;
      const moved = { ...item, category_id: other.id };
      this.#batches.push({ items: [moved], category: other, place: place + index });
    }
  }

  /** What belongs to such categories, though others have listed it. */
  get batches(): readonly CollectedBatch[] {
    return this.#hasAny ? this.#batches : [];
  }
}
