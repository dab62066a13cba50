import { normalizeStalkerMediaId } from '../../core/providerAddresses/stalkerIds';
import { isJsonObject, type JsonObject } from '../jsonObject';
import { invalidResponse } from './StalkerProviderError';
import { strictInteger } from './strictInteger';

export interface StalkerPage {
  items: unknown[];
  /** As the portal numbers it, from 1. Some portals give no numbers, or 0 for every page. */
  page?: number;
  totalPages?: number;
  totalItems?: number;
  maxPageItems?: number;
}

type PageTotal = 'totalPages' | 'totalItems' | 'maxPageItems';

/** What is wrong with the figures of a page: a portal that lies about them would leave items out unnoticed. */
export function findPageFault(facts: StalkerPage): string | undefined {
  const { page = 1, totalPages, totalItems = Infinity, maxPageItems = Infinity } = facts;
  const count = facts.items.length;
  if (totalPages === 0) {
    const isEmpty = count === 0 && page === 1 && !facts.totalItems;
    return isEmpty ? undefined : 'zero-page response contains catalog data';
  }
  if (totalPages !== undefined && page > totalPages) return 'page exceeds total pages';
  if (count > totalItems) return 'page exceeds total items';
  return count > maxPageItems ? 'page exceeds page size' : undefined;
}

/** A bare list is a page without number and totals. */
export function parseStalkerPageResponse(reply: unknown): StalkerPage {
  const payload = isJsonObject(reply) ? reply.js : undefined;
  if (Array.isArray(payload)) return { items: payload };
  const facts: JsonObject = isJsonObject(payload) ? payload : {};
  const items = [facts.data, facts.items].find(Array.isArray);
  if (!items) throw invalidResponse('invalid page data');
  const page = {
    items,
    page: strictInteger(facts.cur_page ?? facts.page, 'page') || undefined,
    totalPages: strictInteger(facts.total_pages, 'total pages'),
    totalItems: strictInteger(facts.total_items, 'total items'),
    maxPageItems: strictInteger(facts.max_page_items, 'page size'),
  };
  const fault = findPageFault(page);
  if (fault) throw invalidResponse(fault);
  return page;
}

export interface PageWalk {
  loadPage(page: number): Promise<StalkerPage>;
  maxPages: number;
  /** The figures that must stay the same from page to page. */
  totals: readonly PageTotal[];
  /** Make the errors for a portal that answers with another page, changes a total, or never comes to an end. */
  moved(): Error;
  changed(): Error;
  endless(): Error;
}

export interface WalkedPage extends Pick<StalkerPage, 'items' | PageTotal> {
  number: number;
  /** As far as the portal says how many pages there are. */
  isLast: boolean;
}

const idsOf = (items: readonly unknown[]) =>
  JSON.stringify(items.map((item) => normalizeStalkerMediaId(item) ?? item));

/**
 * Gives page after page with the totals known so far. Ends at the last page, or when the caller stops. A portal whose
 * first page has no number is taken at its word: the page is the one that was asked for, until one repeats itself.
 */
export async function* walkStalkerPages(walk: PageWalk): AsyncGenerator<WalkedPage, void> {
  const known: Partial<Record<PageTotal, number>> = {};
  let isNumbered = true;
  let received = 0;
  let idsBefore = '';
  for (let number = 1; number <= walk.maxPages; number += 1) {
    const page = await walk.loadPage(number);
    if (number === 1) isNumbered = page.page !== undefined;
    if (isNumbered && page.page !== number) throw walk.moved();
    for (const total of walk.totals) {
      known[total] ??= page[total];
      if (page[total] !== undefined && page[total] !== known[total]) throw walk.changed();
    }
    const { totalPages, totalItems } = known;
    received += page.items.length;
    const ids = idsOf(page.items);
    if (!isNumbered && received > 0 && ids === idsBefore) {
      // What is still missing of an announced total would be lost unnoticed.
      if (totalPages !== undefined || totalItems !== undefined) throw walk.moved();
      return;
    }
    idsBefore = ids;
    const isLast =
      (totalPages !== undefined && number >= totalPages) ||
      (!isNumbered && totalItems !== undefined && received >= totalItems);
    yield { items: page.items, ...known, number, isLast };
    if (isLast) return;
  }
  throw walk.endless();
}
