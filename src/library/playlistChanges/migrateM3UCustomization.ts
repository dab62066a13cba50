import type {
  LibraryCustomizationState,
  LibrarySectionCustomization,
} from '../customization/customizationTypes';
import { textRecord } from '../customization/textRecord';
import type { LibrarySection } from '../libraryTypes';
import { IdentityMoves } from './IdentityMoves';
import { moveCategories } from './moveCategories';
import type { PlaylistChange } from './PlaylistChange';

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
      return moveCategories(moveItems(profile[section], move), section, moves.categoryMoves(scope), move);
    };
    profiles[providerId] = { live: moved('live'), vod: moved('vod'), series: moved('series') };
  }
  const { favoriteOrder } = customization;
  if (!favoriteOrder) return { ...customization, profiles };
  const movedOrder = new Set(favoriteOrder.map((key) => moves.libraryKey(key)));
  return { ...customization, profiles, favoriteOrder: [...movedOrder] };
}
