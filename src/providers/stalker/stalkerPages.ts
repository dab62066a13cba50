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

/** What is wrong with the figures of a page: a portal that lies about them would leave items out unnoticed. */
export function findPageFault(facts: StalkerPage): string | undefined {
  const { page = 1, totalPages, totalItems = Infinity, maxPageItems = Infinity } = facts;
  const count = facts.items.length;
  if (totalPages === 0) {
    return count === 0 && !facts.totalItems ? undefined : 'zero-page response contains catalog data';
  }
  // The last page may have gone since the one before it was read.
  if (totalPages !== undefined && page > totalPages && count > 0) return 'page exceeds total pages';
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
  /** For a portal that does not say how many there are. */
  maxPages: number;
  /** Make the errors for a portal that answers with another page, or never comes to an end. */
  moved(): Error;
  endless(): Error;
  /** For a list of which nothing may come or go meanwhile. */
  changed?(): Error;
}

export interface WalkedPage extends Pick<StalkerPage, 'items' | 'totalPages' | 'totalItems'> {
  number: number;
  /** As far as the portal says how many pages there are. */
  isLast: boolean;
  /** It was there before, with other items perhaps. */
  isRepeated: boolean;
}

/** Some portals give another total each time. */
const MOST_REPETITIONS = 10;

const idsOf = (items: readonly unknown[]) =>
  JSON.stringify(items.map((item) => normalizeStalkerMediaId(item) ?? item));

/**
 * Gives page after page with the totals that hold by then. Ends at the last page, or when the caller stops. Where items
 * have gone meanwhile, the others have moved up, and the page before is given once more. A portal whose first page has no
 * number is taken at its word: the page is the one that was asked for, until one repeats itself.
 */
export async function* walkStalkerPages(walk: PageWalk): AsyncGenerator<WalkedPage, void> {
  let known: Pick<StalkerPage, 'totalPages' | 'totalItems'> = {};
  let mostPages = walk.maxPages;
  let isNumbered = true;
  let received = 0;
  let repetitions = 0;
  let idsBefore = '';
  for (let number = 1; number <= mostPages; number += 1) {
    const page = await walk.loadPage(number);
    if (number === 1) isNumbered = page.page !== undefined;
    if (isNumbered && page.page !== number) throw walk.moved();
    const { items, totalPages = known.totalPages, totalItems = known.totalItems } = page;
    let hasShrunk = (totalItems ?? 0) < (known.totalItems ?? 0);
    const isSame =
      (known.totalItems ?? totalItems) === totalItems && (known.totalPages ?? totalPages) === totalPages;
    if (walk.changed && !isSame) throw walk.changed();
    known = { totalPages, totalItems };
    // Few portals say how many there are, and some not how long they may be. Then an empty one comes last.
    const fullPages = Math.floor((totalItems ?? 0) / (items.length || Infinity));
    mostPages = Math.max(mostPages, totalPages ?? fullPages + 1);

    received += items.length;
    const ids = idsOf(items);
    if (!isNumbered && received > 0 && ids === idsBefore) {
      // What is still missing of an announced total would be lost unnoticed.
      if (totalPages !== undefined || totalItems !== undefined) throw walk.moved();
      return;
    }
    idsBefore = ids;
    const isLast = () =>
      number >= (known.totalPages ?? Infinity) || (!isNumbered && received >= (known.totalItems ?? Infinity));
    yield { items, ...known, number, isLast: isLast(), isRepeated: false };
    // Until nothing has changed between the two pages.
    for (let again = number - 1; hasShrunk && again > 0 && repetitions < MOST_REPETITIONS; ) {
      repetitions += 1;
      const { items, totalPages, totalItems } = await walk.loadPage(again);
      hasShrunk = totalItems !== known.totalItems;
      known = { totalPages, totalItems };
      yield { items, ...known, number: again, isLast: isLast(), isRepeated: true };
      again = again === number ? number - 1 : number;
    }
    if (isLast()) return;
  }
  throw walk.endless();
}
