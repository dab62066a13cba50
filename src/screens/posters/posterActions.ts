/*
 * Builds the actions of the menu that opens for a category or a title. Either one is described as
 * a plain target and handed to getLibraryTargetActions; a title gets one more entry in front,
 * which adds it to the favourites or takes it out. Nothing is stored here: state and callbacks
 * come in through the services, so the list holds for the moment it was built.
 */
import type { LibraryActionItem } from '../../browse/LibraryActionMenu';
import type { ProviderLibraryDataGroup } from '../../browse/libraryGroups';
import {
  getLibraryTargetActions,
  type LibraryTargetActionServices,
  type LibraryTargetPlace,
} from '../../browse/libraryTargetActions';
import { favoriteOf } from '../../library/collections/favoriteOf';
import { getLibraryCategoryKey } from '../../library/customization/categoryKeys';
import type { LibrarySection } from '../../library/libraryTypes';
import type { IPTVCollectionsValue } from '../../state/contexts/contextValues';
import type { PosterTitle } from './posterEntries';

/** What the menu of a tab of posters is open for. */
export type PosterMenuTarget = { place: LibraryTargetPlace } & (
  | { kind: 'category'; group: ProviderLibraryDataGroup }
  | { kind: 'title'; title: PosterTitle }
);

export interface PosterActionServices
  extends LibraryTargetActionServices,
    Pick<IPTVCollectionsValue, 'isFavorite' | 'addFavorite' | 'removeFavorite'> {
  section: LibrarySection;
}

export function getPosterActions(
  target: PosterMenuTarget,
  services: PosterActionServices,
): LibraryActionItem[] {
  const { section } = services;
  // This branch returns, so below it the target can only be a title.
  if (target.kind === 'category') {
    const { categoryKey, providerId, isAdult } = target.group;
    const category = { type: 'category', section, categoryKey, providerId } as const;
    return getLibraryTargetActions(category, isAdult, target.place, services);
  }
  const { title, place } = target;
  const { id, providerId } = title;
  // A group brings its category key along; for a title it has to be derived from the section and
  // the title.
  const categoryKey = getLibraryCategoryKey(section, title);
  const item = { type: 'item', section, itemId: id, categoryKey, providerId } as const;
  // Only an explicit true counts as adult, so a title without the flag passes false.
  return [
    favoriteAction(title, services),
    ...getLibraryTargetActions(item, title.isAdult === true, place, services),
  ];
}

function favoriteAction(title: PosterTitle, services: PosterActionServices): LibraryActionItem {
  const { section, isFavorite, addFavorite, removeFavorite, t } = services;
  // Read once, so that label, icon and handler agree even if the favourites change while the menu
  // is open.
  const isOne = isFavorite(title.libraryKey);
  return {
    key: 'favorite',
    label: t(isOne ? 'libraryActions.removeFavorite' : 'libraryActions.addFavorite'),
    icon: isOne ? 'favorite' : 'favorite-border',
    // Removing needs the key alone, adding needs a whole favourite made from the title and its
    // section.
    onPress: () => (isOne ? removeFavorite(title.libraryKey) : addFavorite(favoriteOf(title, section))),
  };
}
