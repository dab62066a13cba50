import { normalizeStalkerMediaId } from '../../core/providerAddresses/stalkerIds';
import { StalkerCatalogError } from './StalkerCatalogError';
import { type StalkerPage, walkStalkerPages } from './stalkerPages';

export type KnownIds = Pick<ReadonlySet<string>, 'has'>;
export type LoadCategoryPage = (page: number) => Promise<StalkerPage>;

/** So many of its titles may have gone before a category is read whole again. */
const TOLERATED_SHARE = 0.01;

export const badPaging = (message: string) => new StalkerCatalogError('invalid-pagination', message);

export function requireMediaId(item: unknown): string {
  const id = normalizeStalkerMediaId(item);
  if (!id) throw new StalkerCatalogError('missing-media-id', 'Stalker item has no stable media ID');
  return id;
}

/**
 * Reads all pages and gives the number of items, or nothing when `mayGoOn` has ended it before. Some may come and go
 * meanwhile; a portal that contradicts itself fails the category: one with gaps would replace one that is complete.
 */
export async function readWholeCategory(
  loadPage: LoadCategoryPage,
  maxPages: number,
  onItems: (items: readonly unknown[], place: number) => Promise<unknown>,
  mayGoOn: () => boolean = () => true,
): Promise<number | undefined> {
  const pages = walkStalkerPages({
    loadPage,
    maxPages,
    moved: () => badPaging('Stalker pages moved unexpectedly'),
    endless: () => new StalkerCatalogError('request-budget', 'Stalker page limit exceeded'),
  });
  let received = 0;
  let announced: number | undefined;
  let fewest = Number.POSITIVE_INFINITY;
  for await (const { items, number, totalPages, totalItems, isLast, isRepeated } of pages) {
    announced = totalItems;
    fewest = Math.min(fewest, totalItems ?? fewest);
    await onItems(items, received);
    if (isRepeated) continue;
    received += items.length;
    if (!isLast && !mayGoOn()) return undefined;
    if (items.length > 0 || isLast) continue;
    if (number === 1 && totalItems) throw badPaging('Stalker returned an empty announced catalog');
    if (number > 1 && totalPages !== undefined)
      throw badPaging('Stalker returned an empty intermediate page');
    break;
  }
  if (fewest < Number.POSITIVE_INFINITY && received < fewest)
    throw badPaging('Stalker item totals are incomplete');
  return announced ?? received;
}

/**
 * The items that have come since the category was last read, when it had `readCount` of them. Portals give the newest
 * first: behind one that is known the rest is as it was, if the numbers fit. Nothing when the category has to be read whole.
 */
export async function readNewItems(
  loadPage: LoadCategoryPage,
  readCount: number,
  findKnown: (ids: readonly string[]) => Promise<KnownIds>,
): Promise<unknown[] | undefined> {
  const added = new Map<string, unknown>();
  let announced: number | undefined;
  let received = 0;
  for (let number = 1; ; number += 1) {
    const addedBefore = added.size;
    const { items, totalItems, totalPages } = await loadPage(number);
    // What comes after the first page was read is found the next time.
    announced ??= totalItems;
    if (announced === undefined) return undefined;
    received += items.length;
    const ids = items.map(requireMediaId);
    const known = await findKnown(ids);
    ids.forEach((id, index) => {
      if (!known.has(id)) added.set(id, items[index]);
    });

    const gone = readCount + added.size - announced;
    if (gone > readCount * TOLERATED_SHARE) return undefined;
    // Most portals tell only how many items there are. What comes meanwhile moves the others on, and counts twice.
    const isLast = totalPages === undefined ? received >= (totalItems ?? announced) : number >= totalPages;
    if (gone >= 0 && (isLast || known.has(ids.at(-1) ?? ''))) return [...added.values()];
    if (isLast || added.size === addedBefore) return undefined;
  }
}
