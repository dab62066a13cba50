import type { TranslationKey } from '../../core/i18n/resources';
import type { HomeTabId } from '../../core/routeParams';
import type { FavoriteItem, RecentlyWatchedItem, ShownWatchedItem } from '../../library/collectionTypes';
import type { LibraryMovie, LibrarySeries } from '../../library/libraryTypes';
import type { HomeSectionId } from './homeSections';

interface HomeTileItems {
  recent: ShownWatchedItem;
  favorite: FavoriteItem;
  movie: LibraryMovie;
  series: LibrarySeries;
}

export type HomeTileKind = keyof HomeTileItems;

export interface HomeTileOf<Kind extends HomeTileKind> {
  kind: Kind;
  /** Names the tile wherever focus has to find it again. */
  key: string;
  item: HomeTileItems[Kind];
}

export type HomeTile = { [Kind in HomeTileKind]: HomeTileOf<Kind> }[HomeTileKind];

export interface HomeRail {
  id: HomeSectionId;
  titleKey: TranslationKey;
  /** The tab that holds the rest. */
  seeAllTab: HomeTabId;
  tiles: readonly HomeTile[];
}

export const HERO_KEY = 'home:hero';

/** The tiles of what people keep or have watched. */
export const getCollectionTiles = (rails: readonly HomeRail[]) =>
  rails.flatMap(({ tiles }) => tiles).filter((tile) => tile.kind === 'favorite' || tile.kind === 'recent');

export const getHomeRecentTileKey = (entry: RecentlyWatchedItem): string =>
  [
    'recent',
    entry.libraryKey,
    ...(entry.type === 'series' ? [entry.seriesId || undefined, entry.episodeId] : []),
  ]
    .filter((part) => part !== undefined)
    .join(':');
export const getHomeContinueTileKey = (entry: RecentlyWatchedItem): string =>
  `continue:${getHomeRecentTileKey(entry)}`;
export const getHomeFavoriteTileKey = (favorite: FavoriteItem): string => `favorite:${favorite.libraryKey}`;

/** Where focus belongs: where the player was opened, else where it was last, else at the start. */
export function resolveHomeFocusTarget(
  returnKey: string | undefined,
  rememberedKey: string | undefined,
  orderedKeys: readonly string[],
): string | null {
  const wanted = [returnKey, rememberedKey].find((key) => key && orderedKeys.includes(key));
  return wanted ?? orderedKeys[0] ?? null;
}
