/** Rows from `first` to `last`, both included; `last` below `first` is none. */
export interface RowRange {
  first: number;
  last: number;
}

// Chromium's layout ends at 2^25 pixels; nothing can be laid out beyond.
export const LONGEST_ELEMENT = 33_000_000;

export function rowsBetween(from: number, to: number, rowLength: number, rowCount: number): RowRange {
  const last = rowCount - 1;
  const clamp = (row: number) => Math.min(Math.max(row, 0), last);
  if (last < 0) return { first: 0, last: -1 };
  return { first: clamp(Math.floor(from / rowLength)), last: clamp(Math.ceil(to / rowLength) - 1) };
}

export const covers = (outer: RowRange, inner: RowRange) =>
  inner.last < inner.first || (outer.first <= inner.first && outer.last >= inner.last);

export const isSameRange = (a: RowRange, b: RowRange) => a.first === b.first && a.last === b.last;

/**
 * The rows to draw now: all that are needed at once, and `batch` more on the way to all that are wanted. What is
 * drawn and still wanted stays.
 */
export function growRange(drawn: RowRange, needed: RowRange, wanted: RowRange, batch: number): RowRange {
  const kept = { first: Math.max(drawn.first, wanted.first), last: Math.min(drawn.last, wanted.last) };
  const touches = kept.first <= needed.last + 1 && kept.last >= needed.first - 1 && kept.first <= kept.last;
  const start = touches
    ? { first: Math.min(kept.first, needed.first), last: Math.max(kept.last, needed.last) }
    : needed;
  const last = Math.min(wanted.last, start.last + batch);
  const left = batch - (last - start.last);
  return { first: Math.max(wanted.first, start.first - left), last };
}

/**
 * Where the laid-out part of a very long list begins. It moves only when the offset comes near one of its ends, so
 * that a short way keeps every row where it is.
 */
export function chooseBase(offset: number, base: number, length: number): number {
  if (length <= LONGEST_ELEMENT) return 0;
  const within = offset - base;
  const isNearStart = within < LONGEST_ELEMENT / 4 && base > 0;
  const isNearEnd = within > (LONGEST_ELEMENT * 3) / 4 && base < length - LONGEST_ELEMENT;
  if (!isNearStart && !isNearEnd) return base;
  return Math.min(Math.max(0, Math.round(offset - LONGEST_ELEMENT / 2)), length - LONGEST_ELEMENT);
}
