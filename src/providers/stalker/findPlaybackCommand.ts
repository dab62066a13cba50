import { normalizeStalkerMediaId } from '../../core/providerAddresses/stalkerIds';
import type { PlaceInCategory } from '../../library/catalogue/catalogueReads';
import type { LibrarySection } from '../../library/libraryTypes';
import { isJsonObject } from '../jsonObject';
import { askTwice, inCategory, PORTAL_TYPES } from './catalogueRequests';
import type { PortalCall } from './PortalConnection';
import type { OperationScope } from './PortalRequests';
import { parseStalkerPageResponse } from './stalkerPages';

export interface ItemToFind {
  section: LibrarySection;
  mediaId: string;
  categoryId: string;
  /** In the library, which may be older than the portal. */
  place?: PlaceInCategory;
}

/** New items have moved the others on; those that have gone are missing anywhere. */
function placeAmong(totalItems: number | undefined, { before, count }: PlaceInCategory): number {
  if (!totalItems || count === 0) return before;
  return totalItems < count ? (before * totalItems) / count : before + totalItems - count;
}

/** From `start` outwards, the later pages first. */
function* pagesAround(start: number, isThere: (page: number) => boolean): Generator<number> {
  for (let distance = 0; isThere(start + distance) || start - distance > 1; distance += 1) {
    if (isThere(start + distance)) yield start + distance;
    if (distance > 0 && start - distance > 1) yield start - distance;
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
  const list = { type: PORTAL_TYPES[section], ...inCategory(section, categoryId), sortby: 'added' };
  let pageCount = Number.POSITIVE_INFINITY;
  async function look(page: number) {
    const ask = () => call('get_ordered_list', { ...list, p: page, page }, section, scope);
    const reply = parseStalkerPageResponse(await askTwice(ask, scope.signal));
    const { items, totalPages, totalItems, maxPageItems } = reply;
    pageCount = items.length === 0 ? page - 1 : (totalPages ?? pageCount);
    const item = items.find((record) => normalizeStalkerMediaId(record) === mediaId);
    const expectedPage = Math.floor(placeAmong(totalItems, place) / (maxPageItems || items.length || 1)) + 1;
    return { item, expectedPage };
  }

  let { item, expectedPage } = await look(1);
  let asked = 1;
  const start = Math.max(2, Math.min(expectedPage, pageCount));
  for (const page of pagesAround(start, (number) => number <= pageCount)) {
    if (item || asked >= pages) break;
    asked += 1;
    if (asked > seen) ({ item } = await look(page));
  }
  if (!isJsonObject(item)) return undefined;
  const command = item.cmd ?? item.command;
  return (typeof command === 'string' && command.trim()) || undefined;
}
