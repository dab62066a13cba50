import type { LibraryCustomizationTarget, LibrarySectionCustomization } from './customizationTypes';
import { textRecord } from './textRecord';

const LISTS = {
  category: {
    hidden: 'hiddenCategoryKeys',
    protected: 'adultProtectedCategoryKeys',
    allowed: 'adultAllowedCategoryKeys',
  },
  item: { hidden: 'hiddenItemIds', protected: 'adultProtectedItemIds', allowed: 'adultAllowedItemIds' },
} as const;

function keyOf(target: LibraryCustomizationTarget): string {
  return target.type === 'category' ? target.categoryKey : target.itemId;
}

function withMembership(keys: readonly string[], key: string, isMember: boolean): string[] {
  if (!isMember) return keys.filter((other) => other !== key);
  return keys.includes(key) ? [...keys] : [...keys, key];
}

export function updateLibraryHiddenTarget(
  section: LibrarySectionCustomization,
  target: LibraryCustomizationTarget,
  isHidden: boolean,
): LibrarySectionCustomization {
  const { hidden } = LISTS[target.type];
  return { ...section, [hidden]: withMembership(section[hidden], keyOf(target), isHidden) };
}

export function clearLibraryHiddenTargets(section: LibrarySectionCustomization): LibrarySectionCustomization {
  return { ...section, hiddenCategoryKeys: [], hiddenItemIds: [] };
}

/** Taking the mark away is remembered too: it clears the provider's own flag. */
export function updateLibraryAdultTarget(
  section: LibrarySectionCustomization,
  target: LibraryCustomizationTarget,
  isProtected: boolean,
): LibrarySectionCustomization {
  const lists = LISTS[target.type];
  const key = keyOf(target);
  return {
    ...section,
    [lists.protected]: withMembership(section[lists.protected], key, isProtected),
    [lists.allowed]: withMembership(section[lists.allowed], key, !isProtected),
  };
}

/**
 * Whoever locks or opens a category means all that is in it. Only what people have locked by itself stays locked: of the
 * items here, it is not among the allowed ones.
 */
export function updateAdultItemsOfCategory(
  section: LibrarySectionCustomization,
  itemIds: readonly string[],
  isProtected: boolean,
): LibrarySectionCustomization {
  const inCategory = new Set(itemIds);
  const followers = section.adultAllowedItemIds.filter((id) => inCategory.has(id));
  const others = new Set(section.adultProtectedItemIds);
  for (const id of followers) others.delete(id);
  return { ...section, adultProtectedItemIds: [...others, ...(isProtected ? followers : [])] };
}

/** Matches a live channel to a channel of the guide by hand; without a guide channel the match goes. */
export function updateLibraryEpgChannelTarget(
  section: LibrarySectionCustomization,
  target: LibraryCustomizationTarget,
  epgChannelId?: string,
): LibrarySectionCustomization {
  const itemId = target.type === 'item' && target.section === 'live' ? target.itemId.trim() : '';
  if (!itemId) return section;
  const epgChannelIdByItemId = textRecord(section.epgChannelIdByItemId);
  const match = epgChannelId?.trim();
  if (match) epgChannelIdByItemId[itemId] = match;
  else delete epgChannelIdByItemId[itemId];
  return { ...section, epgChannelIdByItemId };
}
