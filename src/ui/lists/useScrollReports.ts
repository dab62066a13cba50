import { type RefObject, useEffect, useInsertionEffect, useMemo } from 'react';
import { clock } from '../../native/clock';
import type { Off } from '../../native/off';
import type { ScrollPlace } from './useRowWindow';
import { useScrollEnds } from './useScrollEnds';

export interface ScrollEvent {
  nativeEvent: {
    contentOffset: { x: number; y: number };
    contentSize: { width: number; height: number };
    layoutMeasurement: { width: number; height: number };
  };
}

export interface ScrollReports {
  /** At most every 16 ms; the last offset always comes. */
  onScroll?(event: ScrollEvent): void;
  onScrollEndDrag?(event: ScrollEvent): void;
  onMomentumScrollEnd?(event: ScrollEvent): void;
  onContentSizeChange?(width: number, height: number): void;
  /** Once for each length of the list, when the end is nearer than the threshold, in views. */
  onEndReached?(): void;
  onEndReachedThreshold?: number;
  /** The first and last item of which at least `share` has shown for `forMs`. */
  onVisibleItemsChange?(visible: { first: number; last: number }): void;
  visibleItems?: { share: number; forMs: number };
}

interface Items {
  itemLength: number;
  numColumns: number;
  itemCount: number;
  horizontal: boolean;
}

const SCROLL_PERIOD_MS = 16;

/** Tells the callers of a list what its scrolling means for them. */
class ScrollReporter {
  reports!: ScrollReports;
  items!: Items;
  #place: ScrollPlace | null = null;
  #lastScrollAt = Number.NEGATIVE_INFINITY;
  #stopScroll: Off = () => {};
  #stopVisible: Off = () => {};
  #visible = { first: -1, last: -1 };
  #endReachedAt = -1;

  move = (place: ScrollPlace): void => {
    const before = this.#place;
    this.#place = place;
    if (before && before.offset !== place.offset) this.#reportScroll();
    if (before?.contentLength !== place.contentLength) this.#reportSize();
    this.#watchVisible();
    this.#checkEnd();
  };

  event(): ScrollEvent {
    const { offset, viewLength, contentLength } = this.#place ?? {
      offset: 0,
      viewLength: 0,
      contentLength: 0,
    };
    const { horizontal } = this.items;
    const size = (length: number) => ({ width: horizontal ? length : 0, height: horizontal ? 0 : length });
    return {
      nativeEvent: {
        contentOffset: { x: horizontal ? offset : 0, y: horizontal ? 0 : offset },
        contentSize: size(contentLength),
        layoutMeasurement: size(viewLength),
      },
    };
  }

  dispose(): void {
    this.#stopScroll();
    this.#stopVisible();
  }

  #reportScroll(): void {
    if (!this.reports.onScroll) return;
    this.#stopScroll();
    const wait = Math.max(0, this.#lastScrollAt + SCROLL_PERIOD_MS - clock.monotonicNow());
    this.#stopScroll = clock.setTimer(() => {
      this.#lastScrollAt = clock.monotonicNow();
      this.reports.onScroll?.(this.event());
    }, wait);
  }

  #reportSize(): void {
    if (!this.reports.onContentSizeChange) return;
    const { width, height } = this.event().nativeEvent.contentSize;
    queueMicrotask(() => this.reports.onContentSizeChange?.(width, height));
  }

  #watchVisible(): void {
    if (!this.reports.onVisibleItemsChange || !this.#place?.viewLength) return;
    const { share, forMs } = this.reports.visibleItems ?? { share: 0.01, forMs: 0 };
    const { itemLength, numColumns, itemCount } = this.items;
    const { offset, viewLength, rowsStart } = this.#place;
    const from = offset - rowsStart;
    const firstRow = Math.max(0, Math.ceil((from - (1 - share) * itemLength) / itemLength));
    const lastRow = Math.floor((from + viewLength - share * itemLength) / itemLength);
    const first = firstRow * numColumns;
    const last = Math.min(itemCount, (lastRow + 1) * numColumns) - 1;
    if (first === this.#visible.first && last === this.#visible.last) return;
    this.#visible = { first, last };
    this.#stopVisible();
    this.#stopVisible = clock.setTimer(() => {
      if (last >= first) this.reports.onVisibleItemsChange?.({ first, last });
    }, forMs);
  }

  #checkEnd(): void {
    const { onEndReached, onEndReachedThreshold = 0.5 } = this.reports;
    if (!onEndReached || !this.#place?.viewLength) return;
    const { offset, viewLength, contentLength } = this.#place;
    const { itemCount } = this.items;
    const isNear = contentLength - offset - viewLength < onEndReachedThreshold * viewLength;
    if (!isNear || itemCount === 0 || this.#endReachedAt === itemCount) return;
    this.#endReachedAt = itemCount;
    queueMicrotask(() => this.reports.onEndReached?.());
  }
}

export function useScrollReports(
  reports: ScrollReports,
  scroller: RefObject<HTMLElement | null>,
  items: Items,
): (place: ScrollPlace) => void {
  const reporter = useMemo(() => new ScrollReporter(), []);
  useInsertionEffect(() => {
    reporter.reports = reports;
    reporter.items = items;
  });
  useEffect(() => () => reporter.dispose(), [reporter]);
  useScrollEnds(scroller, {
    onDragEnd: () => reports.onScrollEndDrag?.(reporter.event()),
    onRest: () => reports.onMomentumScrollEnd?.(reporter.event()),
  });
  return reporter.move;
}
