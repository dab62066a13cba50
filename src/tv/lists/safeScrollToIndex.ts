import { isListIndex } from './gridLayout';

/** Lists of any kind: each may lack one of the two. */
export interface ScrollableList {
  /** Throws for an item that the list cannot reach. */
  scrollToIndex?(to: { index: number; animated?: boolean; viewPosition?: number }): void;
  scrollToOffset?(to: { offset: number; animated?: boolean }): void;
}

export interface ScrollToItem {
  index: number;
  itemCount: number;
  animated?: boolean;
  /** Where in the view the item comes to stand: 0 at its start, 1 at its end. */
  viewPosition?: number;
  /** Where the item begins, for lists that cannot go by index. */
  fallbackOffset?: number;
  preferOffset?: boolean;
}

/** True when the list was sent to the item, or to the offset that was preferred. */
export function safeScrollToIndex(list: ScrollableList | null | undefined, to: ScrollToItem): boolean {
  const { index, itemCount, animated = false, viewPosition, fallbackOffset, preferOffset = false } = to;
  if (!list || !isListIndex(index) || index >= itemCount) return false;
  const scrollToFallback = () => {
    if (fallbackOffset === undefined || !list.scrollToOffset) return false;
    list.scrollToOffset({ offset: Math.max(0, fallbackOffset), animated });
    return true;
  };
  if (preferOffset && scrollToFallback()) return true;
  try {
    if (list.scrollToIndex) {
      list.scrollToIndex({ index, animated, viewPosition });
      return true;
    }
  } catch {
    // The list has not got that far yet.
  }
  scrollToFallback();
  return false;
}

/** The way to a focus target: at once, and with some of what comes before it in view. */
export function scrollTVListToIndex({
  listRef,
  viewPosition = 0.35,
  ...to
}: Omit<ScrollToItem, 'animated'> & { listRef: { current: ScrollableList | null } }): void {
  safeScrollToIndex(listRef.current, { ...to, viewPosition });
}
