import { normalizeKey } from '../../tv/focus/normalizeKey';
import type { TvFocusMemory } from '../../tv/focus/TvFocusMemory';

export const getRememberedLiveCategory = (memory: TvFocusMemory): string | undefined =>
  normalizeKey(memory.lastOpenedCategoryId) ?? normalizeKey(memory.lastFocusedCategoryId);

/** The category that a tab without a valid one opens: the one last looked at, else the first one with channels. */
export function resolveTvLiveCategoryTarget(
  memory: TvFocusMemory,
  categoryTitles: readonly string[],
  firstTitle: string | undefined,
): string | undefined {
  const remembered = getRememberedLiveCategory(memory);
  return remembered && categoryTitles.includes(remembered) ? remembered : firstTitle;
}
