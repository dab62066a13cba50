export const XTREAM_CATEGORY_FETCH_SLICE_SIZE = 80;
export const XTREAM_CATEGORY_FETCH_MAX_TOTAL_CATEGORIES = 1000;

export interface XtreamCategorySlicePlan {
  categoryIds: string[];
  /** Empty when there are more ids than are asked for one by one. */
  slices: string[][];
  isOverTotalCap: boolean;
}

/** Each id once; "0" and "*" stand for all categories. */
export function normalizeXtreamCategoryIds(ids: readonly unknown[]): string[] {
  const texts = ids.map((id) => String(id ?? '').trim());
  return [...new Set(texts)].filter((id) => id !== '' && id !== '0' && id !== '*');
}

export function buildXtreamCategorySlicePlan(
  ids: readonly unknown[],
  sliceSize = XTREAM_CATEGORY_FETCH_SLICE_SIZE,
  maxTotal = XTREAM_CATEGORY_FETCH_MAX_TOTAL_CATEGORIES,
): XtreamCategorySlicePlan {
  const categoryIds = normalizeXtreamCategoryIds(ids);
  const isOverTotalCap = categoryIds.length > maxTotal;
  const length = Math.max(1, Math.floor(sliceSize));
  const slices: string[][] = [];
  for (let start = 0; !isOverTotalCap && start < categoryIds.length; start += length) {
    slices.push(categoryIds.slice(start, start + length));
  }
  return { categoryIds, slices, isOverTotalCap };
}
