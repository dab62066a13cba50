/*
 * Turns window width, TV flag and row densities into one set of measures for a category pane. The
 * surface is settled first and picks the way: TV measures are computed from row height, gutter and
 * grid gap, while tablet and phone take a fixed table and clamp just the row height. The functions
 * keep no state, so equal input gives equal measures.
 */
import { breakpoints, focus } from '../../core/theme/designTokens';

export type MediaSurfaceClass = 'tv' | 'tablet' | 'phone';

/** Every category pane carries it. */
export const MEDIA_CATEGORY_LIST_ID = 'shared-media-category-list';

export interface MediaCategoryMetrics {
  surface: MediaSurfaceClass;
  /** Exact on TV, the least elsewhere. */
  rowHeight: number;
  rowGap: number;
  rowRadius: number;
  rowHorizontalInset: number;
  rowPaddingHorizontal: number;
  rowPaddingVertical: number;
  headerPaddingHorizontal: number;
  headerPaddingVertical: number;
  listPaddingTop: number;
  listPaddingBottom: number;
  countMinWidth: number;
  focusRingWidth: number;
  titleFontSize: number;
  titleLineHeight: number;
  headerFontSize: number;
  headerLineHeight: number;
}

/**
 * The TV flag goes before the width, so a TV stays a TV however narrow its window; a width equal
 * to the breakpoint is already a tablet.
 */
export function resolveMediaSurfaceClass({
  width,
  isTV,
}: {
  width: number;
  isTV: boolean;
}): MediaSurfaceClass {
  if (isTV) return 'tv';
  return width >= breakpoints.tablet ? 'tablet' : 'phone';
}

const clamp = (value: number, least: number, most: number) => Math.min(most, Math.max(least, value));

/**
 * Surface and row height are left out, as they are added when the metrics are resolved.
 */
const TABLET = {
  rowGap: 8,
  rowRadius: 12,
  rowHorizontalInset: 12,
  rowPaddingHorizontal: 16,
  rowPaddingVertical: 8,
  headerPaddingHorizontal: 20,
  headerPaddingVertical: 12,
  listPaddingTop: 8,
  listPaddingBottom: 20,
  countMinWidth: 30,
  focusRingWidth: 1,
  titleFontSize: 15,
  titleLineHeight: 22,
  headerFontSize: 17,
  headerLineHeight: 22,
};

/**
 * Spread from the tablet table: a value not listed here, such as the radius or the ring width,
 * changes on phones too when the tablet one does.
 */
const PHONE: typeof TABLET = {
  ...TABLET,
  rowGap: 6,
  rowHorizontalInset: 8,
  rowPaddingHorizontal: 14,
  rowPaddingVertical: 6,
  headerPaddingHorizontal: 16,
  headerPaddingVertical: 10,
  listPaddingTop: 6,
  listPaddingBottom: 16,
  titleFontSize: 14,
  titleLineHeight: 19,
};

const COMPACT_TV_ROW_HEIGHT = 60;

function tvMetrics(rowHeight: number, gutter: number, gridGap: number): MediaCategoryMetrics {
  // The ring width feeds the list's top and bottom padding, so both grow with a thicker ring: with
  // a ring of 3 the bottom is at least 19.
  const ring = focus.ringWidth;
  const shared = {
    surface: 'tv',
    rowHeight,
    rowRadius: 8,
    headerPaddingHorizontal: gutter,
    listPaddingBottom: Math.max(gutter, ring + 16),
    focusRingWidth: ring,
  } as const;
  const halfGap = Math.round(gridGap / 2);
  // Heights up to and including 60 take the compact measures. Gutter 12 and gap 6 give an inset of
  // 3 and a horizontal row padding of 12 here.
  if (rowHeight <= COMPACT_TV_ROW_HEIGHT)
    return {
      ...shared,
      rowGap: Math.min(gridGap, 6),
      rowHorizontalInset: Math.max(2, halfGap),
      rowPaddingHorizontal: Math.max(8, gutter),
      rowPaddingVertical: 4,
      headerPaddingVertical: 4,
      listPaddingTop: Math.max(4, ring + 4),
      countMinWidth: 28,
      titleFontSize: 13,
      titleLineHeight: 17,
      headerFontSize: 15,
      headerLineHeight: 19,
    };
  // Gutter 20 and gap 12 give an inset of 6, a horizontal padding of 16 and a vertical one of 12,
  // which the clamp holds there for wider gutters.
  return {
    ...shared,
    rowGap: Math.min(gridGap, 12),
    rowHorizontalInset: Math.max(4, halfGap),
    rowPaddingHorizontal: Math.max(12, gutter - 4),
    rowPaddingVertical: clamp(gutter - 8, 6, 12),
    headerPaddingVertical: Math.max(4, gutter - 8),
    listPaddingTop: Math.max(12, ring + 8),
    countMinWidth: 34,
    titleFontSize: 15,
    titleLineHeight: 20,
    headerFontSize: 17,
    headerLineHeight: 22,
  };
}

export function resolveMediaCategoryMetrics(options: {
  width: number;
  isTV: boolean;
  densityRowHeight?: number;
  tvCategoryRowHeight?: number;
  tvContentGutter?: number;
  tvGridGap?: number;
}): MediaCategoryMetrics {
  // Defaults stand in for undefined alone; a zero is used as given.
  const { densityRowHeight = 64, tvCategoryRowHeight = 74, tvContentGutter = 20, tvGridGap = 12 } = options;
  const surface = resolveMediaSurfaceClass(options);
  if (surface === 'tv') return tvMetrics(tvCategoryRowHeight, tvContentGutter, tvGridGap);
  // Density 64 gives 60 on a tablet and 52 on a phone, already the upper limits, so a larger
  // density changes nothing.
  return surface === 'tablet'
    ? { surface, rowHeight: clamp(densityRowHeight - 4, 54, 60), ...TABLET }
    : { surface, rowHeight: clamp(densityRowHeight - 12, 48, 52), ...PHONE };
}

/** From one row to the next. */
export const getMediaCategoryItemLayoutLength = ({ rowHeight, rowGap }: MediaCategoryMetrics): number =>
  rowHeight + rowGap;
