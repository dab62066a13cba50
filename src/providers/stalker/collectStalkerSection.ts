import { normalizeStalkerMediaId } from '../../core/providerAddresses/stalkerIds';
import type { JsonObject } from '../jsonObject';
import { StalkerCatalogError } from './StalkerCatalogError';
import { chooseStalkerCategories, type StalkerCategory } from './stalkerCategories';
import { findPageFault, type StalkerPage, walkStalkerPages } from './stalkerPages';

/** An item of the portal with the id that it keeps from load to load. */
export type CollectedItem = JsonObject & { remoteId: string };

export interface SectionToCollect {
  categories: readonly StalkerCategory[];
  loadPage(categoryId: string, page: number): Promise<StalkerPage>;
  onItems(items: CollectedItem[], category: StalkerCategory): Promise<unknown>;
  maxPages?: number;
  batchSize?: number;
  shouldContinue?(): boolean;
}

const badPaging = (message: string) => new StalkerCatalogError('invalid-pagination', message);

/**
 * Reads all pages of all categories. A portal that contradicts itself fails the whole section: a catalogue with
 * gaps would replace a complete one.
 */
export async function collectStalkerSection(section: SectionToCollect) {
  const { categories, loadPage, onItems, maxPages = 100, batchSize = 500, shouldContinue } = section;
  const seen = new Set<string>();

  /** An item in several categories belongs to the first. */
  function takeNew(items: readonly unknown[]): CollectedItem[] {
    const fresh: CollectedItem[] = [];
    for (const item of items) {
      const remoteId = normalizeStalkerMediaId(item);
      if (!remoteId) throw new StalkerCatalogError('missing-media-id', 'Stalker item has no stable media ID');
      if (seen.has(remoteId)) continue;
      seen.add(remoteId);
      fresh.push({ ...(item as JsonObject), remoteId });
    }
    return fresh;
  }

  async function collect(category: StalkerCategory): Promise<void> {
    const pages = walkStalkerPages({
      async loadPage(number) {
        if (shouldContinue?.() === false)
          throw new StalkerCatalogError('cancelled', 'Stalker import cancelled');
        const page = await loadPage(category.id, number);
        if (findPageFault(page)) throw badPaging('invalid Stalker pagination metadata');
        return page;
      },
      maxPages,
      totals: ['totalPages', 'totalItems', 'maxPageItems'],
      moved: () => badPaging('Stalker pages moved unexpectedly'),
      changed: () => badPaging('Stalker page totals changed'),
      endless: () => new StalkerCatalogError('request-budget', 'Stalker page limit exceeded'),
    });
    let received = 0;
    let announced: number | undefined;
    for await (const { items, number, totalPages, totalItems, isLast } of pages) {
      announced = totalItems;
      if (items.length === 0) {
        if (number === 1 && totalItems) throw badPaging('Stalker returned an empty announced catalog');
        if (number > 1 && totalPages !== undefined && !isLast) {
          throw badPaging('Stalker returned an empty intermediate page');
        }
        break;
      }
      received += items.length;
      const fresh = takeNew(items);
      for (let start = 0; start < fresh.length; start += batchSize) {
        await onItems(fresh.slice(start, start + batchSize), category);
      }
    }
    if (announced !== undefined && announced !== received) {
      throw badPaging('Stalker item totals are incomplete');
    }
  }

  for (const category of chooseStalkerCategories(categories)) await collect(category);
  return {
    count: seen.size,
    complete: true,
    wildcardOnly: categories.every(({ wildcard }) => wildcard),
  };
}
