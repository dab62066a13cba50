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
import type { CategoryMove, FilmOfChannel, PlaylistChange } from './PlaylistChange';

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

type MarkList = keyof LibrarySectionCustomization & `${'adultProtected' | 'hidden'}${string}`;

/**
 * Whoever has locked or hidden films among the channels would not look for them elsewhere. The marks stay there as well:
 * another television may still have the earlier version.
 */
function withMarksOfChannels(
  profile: LibraryProfileCustomization,
  section: LibrarySection,
  moves: readonly CategoryMove[],
  films: readonly FilmOfChannel[],
): LibrarySectionCustomization {
  const marks = profile[section];
  const categories = moves
    .filter(({ wasOfChannels, categoryId }) => wasOfChannels && categoryId)
    .map(({ categoryId }) => [categoryId, categoryKeyOfId(section, categoryId)] as const);
  const items = films
    .filter(({ type }) => type === section)
    .map(({ channelId, providerItemId }) => [channelId, providerItemId] as const);
  const join = (list: MarkList, ids: typeof items, opened: string[] = []) => {
    const marked = new Set(profile.live[list].map((key) => getCategoryIdFromCategoryKey('live', key) ?? key));
    const keys = new Set(ids.filter(([id]) => marked.has(id)).map(([, key]) => key));
    // Whoever has opened a film since has meant it.
    for (const key of opened) keys.delete(key);
    return [...new Set([...marks[list], ...keys])];
  };
  return {
    ...marks,
    adultProtectedCategoryKeys: join(
      'adultProtectedCategoryKeys',
      categories,
      marks.adultAllowedCategoryKeys,
    ),
    hiddenCategoryKeys: join('hiddenCategoryKeys', categories),
    adultProtectedItemIds: join('adultProtectedItemIds', items, marks.adultAllowedItemIds),
    // Only with the first list that has films here, as nothing tells that people have shown one since: the published
    // channels may stay for hours. And nobody has hidden a series with one of its episodes.
    hiddenItemIds: join('hiddenItemIds', section === 'series' || categories.length === 0 ? [] : items),
  };
}

export function migrateM3UCustomization(
  customization: LibraryCustomizationState,
  changes: readonly PlaylistChange[],
  films: readonly FilmOfChannel[] = [],
  moves = new IdentityMoves(changes),
): LibraryCustomizationState {
  const profiles = textRecord(customization.profiles);
  for (const providerId of new Set(changes.map((change) => change.providerId))) {
    const profile = profiles[providerId];
    if (!profile) continue;
    const ownFilms = films.filter((film) => film.providerId === providerId);
    const moved = (section: LibrarySection) => {
      const scope = { providerId, section };
      const move = (itemId: string) => moves.itemId(scope, itemId);
      const categoryMoves = moves.categoryMoves(scope);
      const customization = withMarksOfChannels(profile, section, categoryMoves, ownFilms);
      return moveCategories(moveItems(customization, move), section, categoryMoves, move);
    };
    profiles[providerId] = { live: moved('live'), vod: moved('vod'), series: moved('series') };
  }
  const { favoriteOrder } = customization;
  if (!favoriteOrder) return { ...customization, profiles };
  const filmKeys = new Map(films.map(({ channelKey, libraryKey }) => [channelKey, libraryKey]));
  const movedOrder = new Set(favoriteOrder.map((key) => filmKeys.get(key) ?? moves.libraryKey(key)));
  return { ...customization, profiles, favoriteOrder: [...movedOrder] };
}
