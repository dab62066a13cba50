import type { LibrarySection } from '../libraryTypes';
import { categoryKeyOfId, getLibraryCategoryKey } from './categoryKeys';
import type { LibraryCategoryKey, LibrarySectionCustomization } from './customizationTypes';

const sets = new WeakMap<readonly string[], ReadonlySet<string>>();

/** A playlist that comes without its groups has thousands of items that are locked by themselves. */
function has(list: readonly string[], key: string): boolean {
  const known = sets.get(list) ?? new Set(list);
  sets.set(list, known);
  return known.has(key);
}

/** The user's own decision, the item's before its category's; `undefined` where there is none. */
export function getUserAdultFlag(
  section: LibrarySectionCustomization,
  categoryKey: LibraryCategoryKey,
  itemId?: string,
): boolean | undefined {
  if (itemId !== undefined) {
    if (has(section.adultProtectedItemIds, itemId)) return true;
    if (has(section.adultAllowedItemIds, itemId)) return false;
  }
  if (has(section.adultProtectedCategoryKeys, categoryKey)) return true;
  if (has(section.adultAllowedCategoryKeys, categoryKey)) return false;
  return undefined;
}

/** For an item the provider's flag is that of the item or of its category, either one sufficing. */
export function resolveAdultFlag(
  providerFlag: boolean | undefined,
  section: LibrarySectionCustomization,
  categoryKey: LibraryCategoryKey,
  itemId?: string,
): boolean {
  return getUserAdultFlag(section, categoryKey, itemId) ?? providerFlag === true;
}

/** For a favourite or a watched entry, whose own fields may be older than the library's record. */
export function resolveAdultItemFlag(
  section: LibrarySection,
  customization: LibrarySectionCustomization | undefined,
  itemId: string,
  entry: { categoryId?: string; isAdult?: boolean },
  record?: { categoryId?: string; group?: string; isAdult?: boolean } | null,
): boolean {
  const providerFlag = record?.isAdult ?? entry.isAdult;
  if (!customization) return providerFlag === true;
  const entryCategoryKey = entry.categoryId ? categoryKeyOfId(section, entry.categoryId) : '';
  const categoryKey = record ? getLibraryCategoryKey(section, record) : entryCategoryKey;
  return resolveAdultFlag(providerFlag, customization, categoryKey, itemId);
}
