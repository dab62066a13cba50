/** The fixed place of a row along the list, in layout units. */
export interface TvListItemLayout {
  length: number;
  offset: number;
  index: number;
}

/** Grid rows from 0, both included. */
export interface TvGridRenderRegion {
  first: number;
  last: number;
}

export const getGridRowIndex = (index: number, numColumns: number): number =>
  Math.floor(index / Math.max(1, numColumns));

export function getGridRowLayout(rowHeight: number, rowGap: number, rowIndex: number): TvListItemLayout {
  const length = rowHeight + rowGap;
  return { length, offset: length * rowIndex, index: rowIndex };
}

export function getGridItemLayout(
  itemHeight: number,
  rowGap: number,
  numColumns: number,
  index: number,
): TvListItemLayout {
  return { ...getGridRowLayout(itemHeight, rowGap, getGridRowIndex(index, numColumns)), index };
}

/** The rows to keep drawn around the focused item; none when nothing has focus. */
export function getFocusedGridRenderRegions(options: {
  focusedIndex: number;
  itemCount: number;
  numColumns: number;
  overscanRows?: number;
}): TvGridRenderRegion[] {
  const { focusedIndex, itemCount, overscanRows = 3 } = options;
  if (!isListIndex(focusedIndex) || itemCount <= 0) return [];
  const columns = Math.max(1, Math.floor(options.numColumns));
  const lastRow = Math.ceil(itemCount / columns) - 1;
  const focusedRow = getGridRowIndex(focusedIndex, columns);
  return [
    { first: Math.max(0, focusedRow - overscanRows), last: Math.min(lastRow, focusedRow + overscanRows) },
  ];
}

export const isListIndex = (index: number): boolean => Number.isInteger(index) && index >= 0;
