import { categoryKeyOfId, getCategoryIdFromCategoryKey } from '../customization/categoryKeys';
import type { LibrarySectionCustomization } from '../customization/customizationTypes';
import { textRecord } from '../customization/textRecord';
import type { LibrarySection } from '../libraryTypes';
import type { CategoryMove } from './PlaylistChange';

/** What was said of a category is said of those that stand in its place now. */
function moveToHeirs(
  customization: LibrarySectionCustomization,
  section: LibrarySection,
  { categoryId, heirs: heirIds }: CategoryMove,
): LibrarySectionCustomization {
  if (heirIds.length === 0) return customization;
  const heirs = heirIds.map((id) => categoryKeyOfId(section, id));
  const isMoved = (key: string) => getCategoryIdFromCategoryKey(section, key) === categoryId;
  const replace = (keys: string[]) =>
    keys.some(isMoved) ? [...new Set(keys.flatMap((key) => (isMoved(key) ? heirs : key)))] : keys;
  const { itemOrderByCategory } = customization;
  const orders = Object.entries(itemOrderByCategory).flatMap(([key, ids]) =>
    isMoved(key)
      ? heirs.map((heir) => [heir, itemOrderByCategory[heir] ?? ids] as const)
      : [[key, ids] as const],
  );
  return {
    ...customization,
    categoryOrder: replace(customization.categoryOrder),
    itemOrderByCategory: textRecord(Object.fromEntries(orders)),
    hiddenCategoryKeys: replace(customization.hiddenCategoryKeys),
    adultProtectedCategoryKeys: replace(customization.adultProtectedCategoryKeys),
  };
}

/**
 * Only the lock of a category goes further than to those in its place: whoever has locked it would not look for its items
 * elsewhere. So each of them is locked by itself, and nothing else is. That people have opened a category themselves is not
 * taken along, as nothing but their own lock stands before the categories of a playlist.
 *
 * Another device of the family may have moved all this already, and people may have opened since what was locked there:
 * whatever is said of an item holds.
 */
export function moveCategories(
  customization: LibrarySectionCustomization,
  section: LibrarySection,
  moves: readonly CategoryMove[],
  moveItemId: (itemId: string) => string,
): LibrarySectionCustomization {
  const decided = new Set([...customization.adultProtectedItemIds, ...customization.adultAllowedItemIds]);
  // All items of a long playlist can have left their groups: only those of locked ones are gone through.
  const undecided = (itemIds: readonly string[]) => itemIds.map(moveItemId).filter((id) => !decided.has(id));
  const lockedItemIds = new Set<string>();
  const strangeItemIds = new Set<string>();
  /** Of categories that are made of parts of others: how many of these are not known to be locked. */
  const openParts = new Map<string, number>();
  for (const id of moves.flatMap(({ partedCategoryIds }) => partedCategoryIds)) {
    openParts.set(id, (openParts.get(id) ?? 0) + 1);
  }

  let moved = customization;
  for (const move of moves) {
    const isOther = (key: string) => getCategoryIdFromCategoryKey(section, key) !== move.categoryId;
    const protectedKeys = new Set(moved.adultProtectedCategoryKeys);
    if (!moved.adultProtectedCategoryKeys.every(isOther)) {
      const leftItemIds = undecided(move.leftItemIds);
      for (const id of leftItemIds) lockedItemIds.add(id);
      for (const id of undecided(move.strangeItemIds)) strangeItemIds.add(id);
      const isMovedAlready = leftItemIds.length === 0 && move.leftItemIds.length > 0;
      for (const id of isMovedAlready ? [] : move.partedCategoryIds) {
        const left = openParts.get(id)! - 1;
        openParts.set(id, left);
        if (left === 0) protectedKeys.add(categoryKeyOfId(section, id));
      }
    }
    moved = moveToHeirs({ ...moved, adultProtectedCategoryKeys: [...protectedKeys] }, section, move);
    if (move.isOutdated && undecided(move.leftItemIds).length > 0) {
      moved.adultProtectedCategoryKeys = moved.adultProtectedCategoryKeys.filter(isOther);
      moved.hiddenCategoryKeys = moved.hiddenCategoryKeys.filter(isOther);
    }
  }

  const protectedKeys = new Set(moved.adultProtectedCategoryKeys);
  return {
    ...moved,
    adultAllowedCategoryKeys: moved.adultAllowedCategoryKeys.filter((key) => !protectedKeys.has(key)),
    adultProtectedItemIds: [...moved.adultProtectedItemIds, ...lockedItemIds],
    adultAllowedItemIds: [...moved.adultAllowedItemIds, ...new Set([...lockedItemIds, ...strangeItemIds])],
  };
}
