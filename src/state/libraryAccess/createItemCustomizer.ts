import type { LibraryItems } from '../../library/catalogue/itemRows';
import { resolveAdultFlag } from '../../library/customization/adultFlags';
import { getLibraryCategoryKey } from '../../library/customization/categoryKeys';
import type { LibrarySectionCustomization } from '../../library/customization/customizationTypes';
import { sectionOfKind } from '../../library/keys/librarySection';
import type { LibraryKind } from '../../library/libraryTypes';

export type ItemCustomizer<T> = (item: T) => T | null;

/** Gives an item as the user made it, or `null` for one that is not to be shown. Items have the provider's ids. */
export function createItemCustomizer<K extends LibraryKind>(
  kind: K,
  customization: LibrarySectionCustomization | undefined,
  includeAdult: boolean,
): ItemCustomizer<LibraryItems[K]> {
  if (!customization) return (item) => (includeAdult || !item.isAdult ? item : null);
  const section = sectionOfKind(kind);
  const hiddenCategories = new Set(customization.hiddenCategoryKeys);
  const hiddenItems = new Set(customization.hiddenItemIds);
  return (item) => {
    const categoryKey = getLibraryCategoryKey(section, item);
    if (hiddenCategories.has(categoryKey) || hiddenItems.has(item.id)) return null;
    const isAdult = resolveAdultFlag(item.isAdult, customization, categoryKey, item.id);
    if (isAdult && !includeAdult) return null;
    const epgChannelId = kind === 'live' ? customization.epgChannelIdByItemId[item.id] : undefined;
    if (epgChannelId) return { ...item, isAdult, epgChannelId };
    return isAdult === item.isAdult ? item : { ...item, isAdult };
  };
}

/** Whether the items to show are all that the provider has, but for those that it flags as adult itself. */
export function showsProviderItemsAsTheyAre(
  customization: LibrarySectionCustomization | undefined,
  includeAdult: boolean,
): boolean {
  if (!customization) return true;
  const { hiddenCategoryKeys, hiddenItemIds, ...section } = customization;
  const ownAdultFlags = [
    section.adultProtectedCategoryKeys,
    section.adultAllowedCategoryKeys,
    section.adultProtectedItemIds,
    section.adultAllowedItemIds,
  ];
  const omitting = [hiddenCategoryKeys, hiddenItemIds, ...(includeAdult ? [] : ownAdultFlags)];
  return omitting.every((list) => list.length === 0);
}
