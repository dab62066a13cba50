import type {
  LibraryCustomizationState,
  LibrarySectionCustomization,
} from '../customization/customizationTypes';
import { textRecord } from '../customization/textRecord';
import type { LibrarySection, M3UIdentityAlias } from '../libraryTypes';
import { readCategoryMoves } from './categoryAliases';
import { IdentityMoves } from './IdentityMoves';
import { moveCategories } from './moveCategories';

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

export function migrateM3UCustomization(
  customization: LibraryCustomizationState,
  aliases: readonly M3UIdentityAlias[],
): LibraryCustomizationState {
  const moves = new IdentityMoves(aliases);
  const profiles = textRecord(customization.profiles);
  for (const providerId of new Set(aliases.map((alias) => alias.providerId))) {
    const profile = profiles[providerId];
    if (!profile) continue;
    const moved = (section: LibrarySection) => {
      const scope = { providerId, section };
      const move = (itemId: string) => moves.itemId(scope, itemId);
      const categoryMoves = readCategoryMoves(aliases, scope);
      return moveCategories(moveItems(profile[section], move), section, categoryMoves, move);
    };
    profiles[providerId] = { live: moved('live'), vod: moved('vod'), series: moved('series') };
  }
  const { favoriteOrder } = customization;
  if (!favoriteOrder) return { ...customization, profiles };
  const movedOrder = new Set(favoriteOrder.map((key) => moves.libraryKey(key)));
  return { ...customization, profiles, favoriteOrder: [...movedOrder] };
}
