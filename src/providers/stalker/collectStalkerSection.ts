import type { JsonObject } from '../jsonObject';
import type { LostTitle, MovedTitle } from './findMovedTitles';
import {
  badPaging,
  type KnownIds,
  readNewItems,
  readWholeCategory,
  requireMediaId,
} from './readStalkerCategory';
import { SharedItems } from './SharedItems';
import { StalkerCatalogError } from './StalkerCatalogError';
import { isStalkerAuthError, isStalkerRefusal, StalkerProviderError } from './StalkerProviderError';
import type { StalkerCategory } from './stalkerCategories';
import { findPageFault, type StalkerPage } from './stalkerPages';

/** An item of the portal with the id that it keeps from load to load. */
export type CollectedItem = JsonObject & { remoteId: string };

export interface CollectedBatch {
  items: readonly CollectedItem[];
  category: StalkerCategory;
  /** Of the first item in its category. */
  place: number;
}

export interface SectionToCollect {
  /** In the order in which they are read. */
  categories: readonly StalkerCategory[];
  loadPage(categoryId: string, page: number): Promise<StalkerPage>;
  /** `place` is that of the first item in its category. */
  onItems(items: CollectedItem[], category: StalkerCategory, place: number): Promise<unknown>;
  /** Knows all categories of the section, where not all are read. */
  shared?: SharedItems;
  /** How many items the library has of a category of which only the new ones are to be read. */
  readCountOf?(category: StalkerCategory): number;
  /** Which of these items the library has. */
  findKnown?(ids: readonly string[]): Promise<KnownIds>;
  /** Asked before each category but the first. One that has begun is read to its end. */
  mayBegin?(): boolean;
  /** People wait for the first items. Where one category stands for all, they need not wait for the last. */
  isFirstLoad?: boolean;
  shouldContinue?(): boolean;
  maxPages?: number;
  batchSize?: number;
}

export interface ListReading {
  /** How many items it has now. */
  count: number;
  /** Whether all of them were read. */
  isWhole: boolean;
  isRefused?: boolean;
}

export interface CollectedSection {
  /**
   * By category. One that the portal refuses keeps what it had, and nobody needs to ask for it again before the next refresh.
   */
  readings: ReadonlyMap<string, ListReading>;
  /** Of the last category that failed, or of all. */
  failure?: Error;
  /** Titles of the library that stand in categories of which only the new ones were read. */
  moved?: readonly MovedTitle[];
  /** Others that no list has had, and for which the portal is still to be asked. They stay until then. */
  left?: readonly LostTitle[];
}

/** After so many in a row the portal is taken to be gone. */
const MOST_FAILURES = 3;

/** Reads one category after another. One that fails costs the others nothing. */
export async function collectStalkerSection(section: SectionToCollect): Promise<CollectedSection> {
  const { onItems, maxPages = 100, batchSize = 500, shared = new SharedItems(section.categories) } = section;

  async function takeNew(items: readonly unknown[], category: StalkerCategory, place: number): Promise<void> {
    const fresh = items
      .map((item) => ({ ...(item as JsonObject), remoteId: requireMediaId(item) }))
      .filter((item) => shared.take(item, category));
    for (let start = 0; start < fresh.length; start += batchSize) {
      await onItems(fresh.slice(start, start + batchSize), category, place + start);
    }
  }

  const knownCountOf = (category: StalkerCategory) => section.readCountOf?.(category) ?? 0;

  async function read(category: StalkerCategory) {
    const loadPage = async (number: number) => {
      if (section.shouldContinue?.() === false)
        throw new StalkerCatalogError('cancelled', 'Stalker import cancelled');
      const page = await section.loadPage(category.id, number);
      if (findPageFault(page)) throw badPaging('invalid Stalker pagination metadata');
      return page;
    };
    // The pages of new items are the first of all, if these are needed in the end.
    const first = new Map<number, StalkerPage>();
    const loadFirst = async (number: number) => {
      const page = await loadPage(number);
      first.set(number, page);
      return page;
    };
    const readCount = knownCountOf(category);
    if (readCount > 0 && section.findKnown) {
      const added = await readNewItems(loadFirst, readCount, section.findKnown);
      if (added) {
        await takeNew(added, category, 0);
        return { count: readCount + added.length, isWhole: false };
      }
    }
    const count = await readWholeCategory(
      async (number) => {
        const page = first.get(number);
        // Asked for once more, it may have changed.
        first.delete(number);
        return page ?? loadPage(number);
      },
      maxPages,
      (items, place) => takeNew(items, category, place),
      section.isFirstLoad && category.wildcard ? section.mayBegin : undefined,
    );
    return count === undefined ? undefined : { count, isWhole: true };
  }

  const readings = new Map<string, ListReading>();
  const waiting = [...section.categories];
  const refused: StalkerCategory[] = [];
  let refusal: Error | undefined;
  let failure: Error | undefined;
  let failures = 0;
  while (waiting.length > 0 && failures < MOST_FAILURES) {
    if (readings.size > 0 && section.mayBegin?.() === false) break;
    // The first ones may be those that always fail: the last word has one from the other end.
    const category = (failures === MOST_FAILURES - 1 ? waiting.pop() : waiting.shift())!;
    try {
      const reading = await read(category);
      if (reading) readings.set(category.id, reading);
      failures = 0;
    } catch (error) {
      const isOfPortal = error instanceof StalkerProviderError || error instanceof StalkerCatalogError;
      if (!isOfPortal || section.shouldContinue?.() === false) throw error;
      if (isStalkerRefusal(error)) {
        refused.push(category);
        refusal = error;
        // It is not gone, as it has given others.
        if (readings.size > 0) continue;
      } else failure = error;
      failures += 1;
      if (isStalkerAuthError(error)) break;
    }
  }
  if (readings.size === 0) return { readings, failure: failure ?? refusal };
  for (const category of refused)
    readings.set(category.id, { count: knownCountOf(category), isWhole: false, isRefused: true });
  return { readings, failure };
}
