import { type CSSProperties, type ReactNode, type Ref, useImperativeHandle, useMemo, useRef } from 'react';
import { View as PlainView, type StyleProp, StyleSheet, type ViewStyle } from 'react-native';
import { deviceFacts } from '../../native/deviceFacts';
import type { TvElement } from '../focus/tvProps';
import { useFocusNode } from '../focus/useFocusNode';
import { ListCell, type ListCellProps, placeCell } from './ListCell';
import { LONGEST_ELEMENT, type RowRange } from './rowRange';
import { useRowWindow } from './useRowWindow';
import { type ScrollReports, useScrollReports } from './useScrollReports';

export interface FixedListElement {
  scrollToOffset(to: { offset: number; animated?: boolean }): void;
  /** `viewPosition` 0 puts the item at the start of the view, 1 at its end. Throws for an index without item. */
  scrollToIndex(to: { index: number; animated?: boolean; viewPosition?: number }): void;
  scrollToEnd(options?: { animated?: boolean }): void;
}

export interface FixedListProps<T> extends ScrollReports {
  ref?: Ref<FixedListElement>;
  /** Give the items, or their count and a function that makes one on demand. */
  data?: readonly T[] | null;
  itemCount?: number;
  getItem?(index: number): T;
  /** Keep the function from render to render: another one draws every item again. */
  renderItem(info: { item: T; index: number }): ReactNode;
  keyExtractor?(item: T, index: number): string;
  /** The pitch of the items along the list, gap included. Items are never measured. */
  itemLength: number;
  horizontal?: boolean;
  numColumns?: number;
  columnGap?: number;
  /** Every item is drawn again when it changes. */
  extraData?: unknown;

  initialScrollIndex?: number;
  initialNumToRender?: number;
  maxToRenderPerBatch?: number;
  updateCellsBatchingPeriod?: number;
  /** How many views are drawn in all, the visible one included. */
  windowSize?: number;
  /** In place of `windowSize`: how many pixels are drawn beyond the view on each side. */
  drawDistance?: number;
  /** Item indexes that stay drawn wherever the list stands. */
  keepDrawn?: readonly RowRange[];

  header?: ReactNode;
  footer?: ReactNode;
  separator?: ReactNode;
  /** Shown in place of the items when there are none. */
  empty?: ReactNode;
  refreshControl?: ReactNode;

  scrollEnabled?: boolean;
  showsScrollIndicator?: boolean;
  style?: StyleProp<ViewStyle>;
  contentContainerStyle?: StyleProp<ViewStyle>;
  testID?: string;
}

/**
 * The one virtualised list, for rails, rows and grids: only what is near the view is drawn. Give it another React
 * `key` to start a new list.
 */
export function FixedList<T>(props: FixedListProps<T>) {
  const { data, renderItem, keyExtractor, itemLength, extraData, separator } = props;
  const { horizontal = false, numColumns = 1, columnGap = 0, windowSize = 5 } = props;
  const itemCount = props.itemCount ?? data?.length ?? 0;
  const rowCount = Math.ceil(itemCount / numColumns);
  const scrollerRef = useRef<HTMLElement>(null);
  const rowsRef = useRef<HTMLDivElement>(null);
  const onMove = useScrollReports(props, scrollerRef, { itemLength, numColumns, itemCount, horizontal });
  const { window, drawn } = useRowWindow(
    {
      horizontal,
      rowLength: itemLength,
      rowCount,
      initialRow: Math.floor((props.initialScrollIndex ?? 0) / numColumns),
      firstCount: Math.ceil((props.initialNumToRender ?? 10) / numColumns),
      batch: Math.max(1, Math.ceil((props.maxToRenderPerBatch ?? 10) / numColumns)),
      batchPeriodMs: props.updateCellsBatchingPeriod ?? 50,
      drawDistance: props.drawDistance,
      viewsBeyond: (windowSize - 1) / 2,
      onMove,
    },
    scrollerRef,
    rowsRef,
  );

  useImperativeHandle(
    props.ref,
    () => ({
      scrollToOffset: ({ offset, animated = true }) => void window.scrollTo(offset, animated),
      scrollToIndex({ index, animated = true, viewPosition = 0 }) {
        const { rowCount: rows } = window.options;
        const row = Math.floor(index / numColumns);
        if (!(row >= 0 && row < rows)) throw new RangeError(`The list has no item ${index}`);
        window.scrollTo(window.offsetOf(row, viewPosition), animated);
      },
      scrollToEnd: ({ animated = true } = {}) => void window.scrollTo(Number.MAX_SAFE_INTEGER, animated),
    }),
    [window, numColumns],
  );

  const { first, last } = drawn.rows;
  const scroller = useMemo(
    () => ({
      horizontal,
      unmounted: { before: first > 0, after: last < rowCount - 1 },
      scrollBy: (distance: number) => window.scrollBy(distance),
    }),
    [horizontal, first, last, rowCount, window],
  );
  const attach = useFocusNode(deviceFacts.isTV ? { scroller } : null, scrollerRef as Ref<TvElement>);

  const places = { horizontal, itemLength, numColumns, columnGap, base: drawn.base };
  const rows = rowsToDraw(drawn.rows, props.keepDrawn, numColumns, rowCount);
  const cells = rows.flatMap((row, position) =>
    Array.from({ length: Math.min(numColumns, itemCount - row * numColumns) }, (_, column) => {
      const index = row * numColumns + column;
      const item = data ? (data[index] as T) : (props.getItem?.(index) as T);
      return (
        <ListCell
          key={keyExtractor?.(item, index) ?? index}
          item={item}
          index={index}
          renderItem={renderItem as ListCellProps['renderItem']}
          extraData={extraData}
          separator={row < rowCount - 1 ? separator : undefined}
          place={placeCell(row, column, rows[position - 1], places)}
        />
      );
    }),
  );

  const length = Math.min(rowCount * itemLength, LONGEST_ELEMENT);
  return (
    <PlainView
      ref={attach as unknown as Ref<PlainView>}
      testID={props.testID}
      style={[
        horizontal ? styles.sideways : styles.upright,
        props.scrollEnabled === false && styles.fixed,
        props.showsScrollIndicator !== true && styles.bare,
        props.style,
      ]}
    >
      {props.refreshControl}
      <PlainView style={[horizontal ? styles.row : styles.column, props.contentContainerStyle]}>
        {props.header}
        <div ref={rowsRef} style={{ ...styles.rows, [horizontal ? 'width' : 'height']: length }}>
          {cells}
        </div>
        {itemCount === 0 && props.empty}
        {props.footer}
      </PlainView>
    </PlainView>
  );
}

function rowsToDraw(drawn: RowRange, kept: readonly RowRange[] = [], columns: number, rowCount: number) {
  const rows = new Set<number>();
  const add = (first: number, last: number) => {
    for (let row = Math.max(0, first); row <= Math.min(last, rowCount - 1); row += 1) rows.add(row);
  };
  add(drawn.first, drawn.last);
  for (const { first, last } of kept) add(Math.floor(first / columns), Math.floor(last / columns));
  // Document order is the order of the list: the focus search relies on it.
  return kept.length ? [...rows].sort((a, b) => a - b) : [...rows];
}

const styles = {
  rows: { position: 'relative', display: 'flex', flexShrink: 0 } as CSSProperties,
  ...StyleSheet.create({
    upright: { flexGrow: 1, flexShrink: 1, overflowX: 'hidden', overflowY: 'auto' } as object,
    sideways: {
      flexDirection: 'row',
      flexGrow: 1,
      flexShrink: 1,
      overflowX: 'auto',
      overflowY: 'hidden',
    } as object,
    fixed: { overflowX: 'hidden', overflowY: 'hidden' } as object,
    bare: { scrollbarWidth: 'none' } as object,
    row: { flexDirection: 'row' },
    column: { flexGrow: 1 },
  }),
};
