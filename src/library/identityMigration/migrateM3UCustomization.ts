/*
 * Rewrites the item ids in a customization after playlist items got new ones. The aliases become
 * one set of moves, which is applied to the three sections of each provider they name and then to
 * the favourites, whose keys span providers.
 */
import type {
  LibraryCustomizationState,
  LibrarySectionCustomization,
} from '../customization/customizationTypes';
import { textRecord } from '../customization/textRecord';
import type { LibrarySection, M3UIdentityAlias } from '../libraryTypes';
import { IdentityMoves } from './IdentityMoves';

function moveSection(
  section: LibrarySectionCustomization,
  move: (itemId: string) => string,
): LibrarySectionCustomization {
  // The category keys stay as they are; the ids under them move and keep their order.
  const orders = Object.entries(section.itemOrderByCategory).map(([key, ids]) => [key, ids.map(move)]);
  // If two old ids move to the same new one, the later entry wins.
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
  // Each provider is taken once, since a second pass would start from ids that have already moved.
  for (const providerId of new Set(aliases.map((alias) => alias.providerId))) {
    const profile = profiles[providerId];
    if (!profile) continue;
    const moved = (section: LibrarySection) =>
      moveSection(profile[section], (itemId) => moves.itemId({ providerId, section }, itemId));
    profiles[providerId] = { live: moved('live'), vod: moved('vod'), series: moved('series') };
  }
  const { favoriteOrder } = customization;
  if (!favoriteOrder) return { ...customization, profiles };
  // Two favourites that become one key are kept once, at the place of the first.
  const movedOrder = new Set(favoriteOrder.map((key) => moves.libraryKey(key)));
  return { ...customization, profiles, favoriteOrder: [...movedOrder] };
}
