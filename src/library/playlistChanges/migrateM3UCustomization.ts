import { categoryKeyOfId, getCategoryIdFromCategoryKey } from '../customization/categoryKeys';
import type {
  LibraryCustomizationState,
  LibraryProfileCustomization,
  LibrarySectionCustomization,
} from '../customization/customizationTypes';
import { textRecord } from '../customization/textRecord';
import type { LibrarySection } from '../libraryTypes';
import { IdentityMoves } from './IdentityMoves';
import { moveCategories } from './moveCategories';
import type { CategoryMove, PlaylistChange } from './PlaylistChange';

function moveItems(
  section: LibrarySectionCustomization,
  move: (itemId: string) => string,
): LibrarySectionCustomization {
  const orders = Object.entries(section.itemOrderByCategory).map(([key, ids]) => [key, ids.map(move)]);
  const matches = Object.entries(section.epgChannelIdByItemId).map(([id, channelId]) => [
    move(id),
    channelId,
  ]);
  return {
    ...section,
    itemOrderByCategory: textRecord(Object.fromEntries(orders)),
    hiddenItemIds: section.hiddenItemIds.map(move),
    adultProtectedItemIds: section.adultProtectedItemIds.map(move),
    adultAllowedItemIds: section.adultAllowedItemIds.map(move),
    epgChannelIdByItemId: textRecord(Object.fromEntries(matches)),
  };
}

/** Whoever has locked or hidden a category among the channels would not look for its films elsewhere. */
function withMarksOfChannels(
  profile: LibraryProfileCustomization,
  section: LibrarySection,
  moves: readonly CategoryMove[],
): LibrarySectionCustomization {
  const categoryIds = moves.filter(({ wasOfChannels }) => wasOfChannels).map(({ categoryId }) => categoryId);
  const join = (list: 'adultProtectedCategoryKeys' | 'hiddenCategoryKeys') => {
    const marked = new Set(profile.live[list].map((key) => getCategoryIdFromCategoryKey('live', key)));
    const keys = categoryIds.filter((id) => marked.has(id)).map((id) => categoryKeyOfId(section, id));
    return [...new Set([...profile[section][list], ...keys])];
  };
  return {
    ...profile[section],
    adultProtectedCategoryKeys: join('adultProtectedCategoryKeys'),
    hiddenCategoryKeys: join('hiddenCategoryKeys'),
  };
}

export function migrateM3UCustomization(
  customization: LibraryCustomizationState,
  changes: readonly PlaylistChange[],
): LibraryCustomizationState {
  const moves = new IdentityMoves(changes);
  const profiles = textRecord(customization.profiles);
  for (const providerId of new Set(changes.map((change) => change.providerId))) {
    const profile = profiles[providerId];
    if (!profile) continue;
    const moved = (section: LibrarySection) => {
      const scope = { providerId, section };
      const move = (itemId: string) => moves.itemId(scope, itemId);
      const categoryMoves = moves.categoryMoves(scope);
      const customization = withMarksOfChannels(profile, section, categoryMoves);
      return moveCategories(moveItems(customization, move), section, categoryMoves, move);
    };
    profiles[providerId] = { live: moved('live'), vod: moved('vod'), series: moved('series') };
  }
  const { favoriteOrder } = customization;
  if (!favoriteOrder) return { ...customization, profiles };
  const movedOrder = new Set(favoriteOrder.map((key) => moves.libraryKey(key)));
  return { ...customization, profiles, favoriteOrder: [...movedOrder] };
}
