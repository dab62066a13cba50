import { resolveNearestTvFocusKey } from './resolveNearestTvFocusKey';

/** What is to have the focus. With nothing in it: the item that the focus enters at. */
export interface TvFocusWish {
  /** Stands until the list shows this section. */
  section?: string;
  key?: string;
  /** What stands here counts when there is no key, or its item has gone. */
  index?: number;
  /** The section that the place belongs to. */
  madeIn?: string;
}

export interface WantedItemList {
  itemKeys: readonly string[];
  section?: string;
  hasMore?: boolean;
  loadMore?(): void;
  getEntryKey?(): string | undefined;
}

/** Where the wanted item stands in a list that has items; -1 while it is looked for on the next page. */
export function findWantedIndex(wish: TvFocusWish, list: WantedItemList): number {
  const { itemKeys, section, hasMore, loadMore, getEntryKey } = list;
  const { key, index } = [undefined, section].includes(wish.madeIn) ? wish : {};
  if (index !== undefined) {
    const nearest = resolveNearestTvFocusKey({ orderedKeys: itemKeys, triggerKey: key, triggerIndex: index });
    return itemKeys.indexOf(nearest ?? '');
  }
  const wanted = key ?? getEntryKey?.();
  const found = itemKeys.indexOf(wanted ?? '');
  if (found < 0 && wanted !== undefined && hasMore) {
    loadMore?.();
    return -1;
  }
  return found >= 0 ? found : Math.max(0, itemKeys.indexOf(getEntryKey?.() ?? ''));
}
