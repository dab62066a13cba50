import { clock } from '../../native/clock';
import type { FavoriteItem } from '../collectionTypes';
import type { ItemIdentity } from '../keys/itemIdentity';
import type { LibrarySection } from '../libraryTypes';
import { resolveFavoriteItemIdentity } from './favoriteIdentity';
import type { Draft } from './normalizeCollectionItem';

/** Whatever screens show: a record of the library, a hit, something watched. */
export interface FavoriteSource extends ItemIdentity {
  name: string;
  providerName?: string;
  /** Of an episode. */
  seriesId?: string;
  categoryId?: string;
  isAdult?: boolean;
  icon?: string;
  logo?: string;
  cover?: string;
}

export type NewFavorite = Draft<FavoriteItem> & Pick<FavoriteItem, 'libraryKey'>;

/** The favourite that an item becomes: of an episode, its series; of a recording, its channel. */
export function favoriteOf(
  item: FavoriteSource,
  type: LibrarySection,
  addedAt: number = clock.now(),
): NewFavorite {
  const { name, providerName, categoryId, isAdult } = item;
  const icon = item.icon || item.logo || item.cover;
  const identity = resolveFavoriteItemIdentity(item, type);
  return { ...identity, providerName, type, name, icon, categoryId, isAdult, addedAt };
}
