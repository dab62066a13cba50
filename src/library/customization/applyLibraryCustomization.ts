/*
 * Arranges one section's items for display: they are grouped by category key, the groups and then
 * the items in each are put in the user's order, hidden ones are dropped, and the rest are copied
 * with the resolved adult flag and, for live channels, the guide channel. Categories and items go
 * through the same merge, so what the user never ordered follows in the order of the list passed
 * in. Ids are compared as text, the form in which the customization holds them.
 */
import type { LibrarySection } from '../libraryTypes';
import { resolveAdultFlag } from './adultFlags';
import { getLibraryCategoryKey } from './categoryKeys';
import type {
  LibraryCategoryKey,
  LibraryProfileCustomization,
  LibrarySectionCustomization,
} from './customizationTypes';
import { mergeStoredOrder } from './storedOrder';

export interface CustomizableItem {
  id: string | number;
  categoryId?: string;
  group?: string;
  isAdult?: boolean;
}

export function getLibraryItemId(item: { id: string | number }): string {
  return String(item.id);
}

/** The categories of the items, in the order in which they first appear. */
export function getProviderCategoryOrder(
  section: LibrarySection,
  items: readonly CustomizableItem[],
): LibraryCategoryKey[] {
  return [...new Set(items.map((item) => getLibraryCategoryKey(section, item)))];
}

function inStoredOrder<T extends CustomizableItem>(
  items: readonly T[],
  categoryKey: LibraryCategoryKey,
  customization: LibrarySectionCustomization,
): T[] {
  // Of two items with the same id the map keeps the place of the first and the value of the last,
  // so only one comes out. For items a, b, c and a stored order of c, gone, the result is c, a, b;
  // every merged id is a key of this map, which is what the `!` relies on.
  const itemsById = new Map(items.map((item) => [getLibraryItemId(item), item]));
  const stored = customization.itemOrderByCategory[categoryKey] ?? [];
  return mergeStoredOrder(stored, [...itemsById.keys()]).map((id) => itemsById.get(id)!);
}

/** The items of one category in the user's order, hidden ones included. */
export function getOrderedItemsForCategory<T extends CustomizableItem>(
  section: LibrarySection,
  items: readonly T[],
  categoryKey: LibraryCategoryKey,
  customization: LibrarySectionCustomization,
): T[] {
  const inCategory = items.filter((item) => getLibraryCategoryKey(section, item) === categoryKey);
  return inStoredOrder(inCategory, categoryKey, customization);
}

export function getOrderedItemIdsForCategory(
  section: LibrarySection,
  items: readonly CustomizableItem[],
  categoryKey: LibraryCategoryKey,
  customization: LibrarySectionCustomization,
): string[] {
  return getOrderedItemsForCategory(section, items, categoryKey, customization).map(getLibraryItemId);
}

/** The list as the user arranged it. Adult items are flagged, not left out: that is for the caller to decide. */
export function applyLibraryCustomization<T extends CustomizableItem>(
  section: LibrarySection,
  items: T[],
  profileCustomization?: LibraryProfileCustomization,
): T[] {
  // Without a profile the caller gets the very same array, and a missing `isAdult` stays missing.
  if (!profileCustomization) return items;
  const customization = profileCustomization[section];
  const hiddenCategories = new Set(customization.hiddenCategoryKeys);
  const hiddenItems = new Set(customization.hiddenItemIds);
  const byCategory = new Map<LibraryCategoryKey, T[]>();
  for (const item of items) {
    const categoryKey = getLibraryCategoryKey(section, item);
    const inCategory = byCategory.get(categoryKey);
    if (inCategory) inCategory.push(item);
    else byCategory.set(categoryKey, [item]);
  }
  // Only categories that have items are passed as current, so a stored key without items drops out
  // and the lookup below cannot miss.
  return mergeStoredOrder(customization.categoryOrder, [...byCategory.keys()])
    .filter((categoryKey) => !hiddenCategories.has(categoryKey))
    .flatMap((categoryKey) =>
      inStoredOrder(byCategory.get(categoryKey)!, categoryKey, customization)
        .filter((item) => !hiddenItems.has(getLibraryItemId(item)))
        .map((item) => {
          const id = getLibraryItemId(item);
          const isAdult = resolveAdultFlag(item.isAdult, customization, categoryKey, id);
          // This is `false` outside live and undefined for an unmatched channel; in both cases the
          // copy gets no new `epgChannelId`.
          const epgChannelId = section === 'live' && customization.epgChannelIdByItemId[id];
          return epgChannelId ? { ...item, isAdult, epgChannelId } : { ...item, isAdult };
        }),
    );
}
