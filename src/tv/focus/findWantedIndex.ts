/** An array, or whatever else knows its items by key and place. */
export type ItemKeys = Pick<readonly string[], 'length' | 'at' | 'indexOf'>;

/** What is to have the focus. With nothing in it: the item that the focus enters at. */
export interface TvFocusWish {
  /** Stands until the list shows this section. */
  section?: string;
  key?: string;
  /** Names the item once the list is there. */
  find?(): string | undefined;
  /** What stands here counts when no item is named, or it has gone. */
  index?: number;
  /** So many more pages may be read for it. */
  pages?: number;
}

/** A wish as its list keeps it. */
export interface StandingWish extends TvFocusWish {
  /** The section that its place belongs to. */
  madeIn?: string;
  /** How many items there were when the last page was asked for. */
  readTo?: number;
}

export interface WantedItemList {
  itemKeys: ItemKeys;
  section?: string;
  hasMore?: boolean;
  loadMore?(): void;
  getEntryKey?(): string | undefined;
}

/** Where the wanted item stands in a list that has items; -1 while it is looked for on the next page. */
export function findWantedIndex(wish: StandingWish, list: WantedItemList): number {
  const { itemKeys, section, hasMore, getEntryKey } = list;
  const isHere = wish.madeIn === undefined || wish.madeIn === section;
  const { key = wish.find?.(), index } = isHere ? wish : {};
  const wanted = key ?? (index === undefined ? getEntryKey?.() : undefined);
  const found = itemKeys.indexOf(wanted ?? '');
  if (found >= 0) return found;
  if (wanted !== undefined && hasMore && mayReadOn(wish, itemKeys.length)) {
    list.loadMore?.();
    return -1;
  }
  if (index !== undefined) return Math.min(Math.max(0, index), itemKeys.length - 1);
  return Math.max(0, itemKeys.indexOf(getEntryKey?.() ?? ''));
}

/** Asked again while a page is on its way, it counts that page once. */
function mayReadOn(wish: StandingWish, itemCount: number): boolean {
  const { pages = wish.index === undefined ? Number.POSITIVE_INFINITY : 0 } = wish;
  if (wish.readTo === itemCount) return true;
  if (pages <= 0) return false;
  wish.pages = pages - 1;
  wish.readTo = itemCount;
  return true;
}
