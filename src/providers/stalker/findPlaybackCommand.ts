import { normalizeStalkerMediaId } from '../../core/providerAddresses/stalkerIds';
import type { PlaceInCategory } from '../../library/catalogue/catalogueReads';
import type { LibrarySection } from '../../library/libraryTypes';
import { isJsonObject } from '../jsonObject';
import { askTwice, inCategory, orderOf, PORTAL_TYPES } from './catalogueRequests';
import type { PortalCall } from './PortalConnection';
import type { OperationScope } from './PortalRequests';
import { playbackCommandOf } from './playbackLink';
import { parseStalkerPageResponse } from './stalkerPages';

export interface ItemToFind {
  section: LibrarySection;
  mediaId: string;
  categoryId: string;
  /** In the library, which may be older than the portal. */
  place?: PlaceInCategory;
}

/**
 * New items have moved the others on; those that have gone are missing anywhere, and so are those that the library has in
 * another category.
 */
function placesAmong(totalItems: number | undefined, { before, count }: PlaceInCategory): number[] {
  if (!totalItems || count === 0) return [before];
  const evenly = (before * totalItems) / count;
  return totalItems < count ? [evenly] : [before + totalItems - count, evenly];
}

/** From each start outwards, the later pages first. The first page is known. */
function* pagesAround(starts: readonly number[], isThere: (page: number) => boolean): Generator<number> {
  const given = new Set([1]);
  const goesOn = (distance: number) => (start: number) => isThere(start + distance) || start - distance > 1;
  for (let distance = 0; starts.some(goesOn(distance)); distance += 1) {
    for (const page of starts.flatMap((start) => [start + distance, start - distance])) {
      if (page < 1 || given.has(page) || !isThere(page)) continue;
      given.add(page);
      yield page;
    }
  }
}

/**
 * Looks through a category for the command by which an item is played, on `pages` pages at most, the first of which tells
 * how long they are. Those that an earlier search has seen can be left out.
 */
export async function findPlaybackCommand(
  call: PortalCall,
  { section, mediaId, categoryId, place = { before: 0, count: 0 } }: ItemToFind,
  { pages, seen = 0 }: { pages: number; seen?: number },
  scope: OperationScope,
): Promise<string | undefined> {
  const list = { type: PORTAL_TYPES[section], ...inCategory(section, categoryId), sortby: orderOf(section) };
  let pageCount = Number.POSITIVE_INFINITY;
  async function look(page: number) {
    const ask = () => call('get_ordered_list', { ...list, p: page, page }, section, scope);
    const reply = parseStalkerPageResponse(await askTwice(ask, scope.signal));
    const { items, totalPages, totalItems, maxPageItems } = reply;
    pageCount = items.length === 0 ? page - 1 : (totalPages ?? pageCount);
    const item = items.find((record) => normalizeStalkerMediaId(record) === mediaId);
    const pageItems = maxPageItems || items.length || 1;
    const expectedPages = placesAmong(totalItems, place).map((at) => Math.floor(at / pageItems) + 1);
    return { item, expectedPages };
  }

  let { item, expectedPages } = await look(1);
  let asked = 1;
  const starts = expectedPages.map((page) => Math.max(2, Math.min(page, pageCount)));
  for (const page of pagesAround(starts, (number) => number <= pageCount)) {
    if (item || asked >= pages) break;
    asked += 1;
    if (asked > seen) ({ item } = await look(page));
  }
  return isJsonObject(item) ? playbackCommandOf(item) : undefined;
}
