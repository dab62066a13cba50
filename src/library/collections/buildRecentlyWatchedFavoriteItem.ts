import { clock } from '../../native/clock';
import type { FavoriteItem, RecentlyWatchedItem } from '../collectionTypes';
import { parseLibraryKey } from '../keys/libraryKey';
import { resolveFavoriteItemIdentity } from './favoriteIdentity';

const KINDS = { live: 'live', vod: 'movie', series: 'series' } as const;

/** The favourite that something watched would become: of an episode, its series. Null where that is not known. */
export function buildRecentlyWatchedFavoriteItem(
  entry: RecentlyWatchedItem,
  addedAt = clock.now(),
): FavoriteItem | null {
  const { type, providerName, name, icon, isAdult } = entry;
  const { providerId, providerItemId, ...identity } = resolveFavoriteItemIdentity(entry, type);
  if (!providerId || !providerItemId || parseLibraryKey(identity.libraryKey)?.kind !== KINDS[type])
    return null;
  return { ...identity, providerId, providerItemId, providerName, type, name, icon, isAdult, addedAt };
}
