/*
 * Builds the action menu of a home tile from its kind and its item. The shared actions are
 * prepared first, then each kind picks its own selection and order, and the callbacks pass the
 * work on to the playback object and the library services. Nothing runs until an entry is pressed.
 */
import type { LibraryActionItem } from '../../browse/LibraryActionMenu';
import { type FavoriteActionServices, favoriteAction } from '../../browse/menu/favoriteAction';
import { favoriteOf } from '../../library/collections/favoriteOf';
import { getLibraryCategoryKey } from '../../library/customization/categoryKeys';
import type { LibraryCategoryKey } from '../../library/customization/customizationTypes';
import type { LibrarySection } from '../../library/libraryTypes';
import type { IPTVCollectionsValue, IPTVCustomizationActionsValue } from '../../state/contexts/contextValues';
import type { HomePlayback } from './createHomePlayback';
import type { HomeTile } from './homeTiles';

export interface HomeTileActionServices
  extends FavoriteActionServices,
    Pick<IPTVCollectionsValue, 'removeRecentlyWatched'>,
    Pick<IPTVCustomizationActionsValue, 'hideLibraryTarget'> {
  playback: HomePlayback;
  /** At once: until the library has been read again, it would still show the title. */
  dropFromRails(id: string): void;
}

const SECTIONS = { movie: 'vod', series: 'series' } as const;

/** The menu of a tile. */
export function getHomeTileActions(tile: HomeTile, services: HomeTileActionServices): LibraryActionItem[] {
  const { playback, t } = services;
  const { kind, item } = tile;
  // Movie and series tiles get their section from the kind, so movie becomes vod; favourites and
  // watched entries bring it as their own type.
  const type: LibrarySection = kind === 'movie' || kind === 'series' ? SECTIONS[kind] : item.type;

  // Reads as resume only for a watched entry with a position: 300 gives home.heroResume, 0 or none
  // gives home.heroPlay.
  const play: LibraryActionItem = {
    key: 'play',
    label: t(kind === 'recent' && item.position ? 'home.heroResume' : 'home.heroPlay'),
    icon: 'play-arrow',
    closeBeforeRun: true,
    onPress: () => playback.pressTile(tile),
  };
  const details: LibraryActionItem = {
    key: 'details',
    label: t('home.heroDetails'),
    icon: 'info',
    closeBeforeRun: true,
    onPress: () => playback.openTileDetails(tile),
  };
  // A function, so that the category key is worked out only for the menus that offer hiding.
  const hide = (categoryKey: LibraryCategoryKey): LibraryActionItem => ({
    key: 'hide',
    label: t('libraryActions.hide'),
    icon: 'block',
    destructive: true,
    async onPress() {
      const { id: itemId, providerId } = item;
      // Awaited before the tile is dropped: if hiding fails, dropFromRails is not reached.
      await services.hideLibraryTarget({ type: 'item', section: type, itemId, categoryKey, providerId });
      services.dropFromRails(itemId);
    },
  });

  // Live favourites have no details entry, and hiding is offered only with a categoryId, from
  // which the category key can be made.
  if (kind === 'favorite') {
    return [
      play,
      ...(type === 'live' ? [] : [details]),
      {
        key: 'remove-favorite',
        label: t('libraryActions.removeFavorite'),
        icon: 'favorite',
        destructive: true,
        onPress: () => services.removeFavorite(item.libraryKey),
      },
      ...(item.categoryId ? [hide(getLibraryCategoryKey(type, item))] : []),
    ];
  }
  const favorite = favoriteAction(favoriteOf(item, type), services);
  // Only movies and series get here. They have no play entry; details comes first instead.
  if (kind !== 'recent') return [details, favorite, hide(getLibraryCategoryKey(type, item))];
  return [
    play,
    ...(type === 'live' ? [] : [details]),
    favorite,
    {
      key: 'remove',
      label: t('remove'),
      icon: 'delete',
      destructive: true,
      // Removes by libraryKey, whereas hiding goes by the item id together with its provider.
      onPress: () => services.removeRecentlyWatched(item.libraryKey),
    },
  ];
}
