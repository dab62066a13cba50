import { categoryKeyOfId, getCategoryIdFromCategoryKey } from '../customization/categoryKeys';
import type { LibrarySectionCustomization } from '../customization/customizationTypes';
import { textRecord } from '../customization/textRecord';
import type { LibrarySection } from '../libraryTypes';
import type { CategoryMove } from './categoryAliases';

/**
 * What was said of a category is said of those that stand in its place now. Only its lock goes further: whoever has locked
 * it would not look for its items elsewhere. That people have opened a category themselves is not taken along, as nothing
 * but their own lock stands before the categories of a playlist.
 */
export function moveCategories(
  customization: LibrarySectionCustomization,
  section: LibrarySection,
  moves: readonly CategoryMove[],
): { customization: LibrarySectionCustomization; lockedItemIds: string[] } {
  const lockedItemIds: string[] = [];
  let moved = customization;
  for (const move of moves) {
    const heirs = move.heirs.map((id) => categoryKeyOfId(section, id));
    const isMoved = (key: string) => getCategoryIdFromCategoryKey(section, key) === move.categoryId;
    const replace = (keys: string[]) =>
      heirs.length > 0 && keys.some(isMoved)
        ? [...new Set(keys.flatMap((key) => (isMoved(key) ? heirs : key)))]
        : keys;
    const isLocked = moved.adultProtectedCategoryKeys.some(isMoved);
    const locked = isLocked ? move.lockedCategoryIds.map((id) => categoryKeyOfId(section, id)) : [];
    const protectedKeys = new Set([...replace(moved.adultProtectedCategoryKeys), ...locked]);
    const orders = Object.entries(moved.itemOrderByCategory).flatMap(([key, ids]) => {
      if (heirs.length === 0 || !isMoved(key)) return [[key, ids] as const];
      return heirs.map((heir) => [heir, moved.itemOrderByCategory[heir] ?? ids] as const);
    });
    if (isLocked) for (const id of move.lockedItemIds) lockedItemIds.push(id);
    moved = {
      ...moved,
      categoryOrder: replace(moved.categoryOrder),
      itemOrderByCategory: textRecord(Object.fromEntries(orders)),
      hiddenCategoryKeys: replace(moved.hiddenCategoryKeys),
      adultProtectedCategoryKeys: [...protectedKeys],
      adultAllowedCategoryKeys: moved.adultAllowedCategoryKeys.filter((key) => !protectedKeys.has(key)),
    };
  }
  return { customization: moved, lockedItemIds };
}
