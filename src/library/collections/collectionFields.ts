import type { CollectionItem, FavoriteItem, RecentlyWatchedItem } from '../collectionTypes';
import { type Draft, normalizeCollectionItem } from './normalizeCollectionItem';

// All that entries may hold. Whatever else a caller hands in could be a login in the plain store, and sync refuses a
// list with anything more in it.

const ITEM_FIELDS: Record<keyof CollectionItem, true> = {
  id: true,
  libraryKey: true,
  providerId: true,
  providerName: true,
  providerItemId: true,
  type: true,
  name: true,
  icon: true,
  isAdult: true,
};

const FAVORITE_FIELDS: Record<keyof FavoriteItem, true> = {
  ...ITEM_FIELDS,
  categoryId: true,
  addedAt: true,
  lastWatchedAt: true,
};

const WATCHED_FIELDS: Record<keyof RecentlyWatchedItem, true> = {
  ...ITEM_FIELDS,
  extension: true,
  directSource: true,
  playbackLocator: true,
  lastWatchedAt: true,
  position: true,
  duration: true,
  seriesId: true,
  episodeId: true,
  episodeName: true,
  seasonNumber: true,
  episodeNumber: true,
};

/** Nearly every entry has no more than it may have. */
function pick<T extends object>(item: T, fields: Partial<Record<keyof T, true>>): T {
  for (const field in item) {
    if (Object.hasOwn(fields, field)) continue;
    return Object.fromEntries(Object.entries(item).filter(([name]) => Object.hasOwn(fields, name))) as T;
  }
  return item;
}

export function normalizeFavorite(favorite: Draft<FavoriteItem>, fallbackProviderId?: string): FavoriteItem {
  return pick(normalizeCollectionItem(favorite, fallbackProviderId), FAVORITE_FIELDS);
}

export function normalizeWatchedItem(
  entry: Draft<RecentlyWatchedItem>,
  fallbackProviderId?: string,
): RecentlyWatchedItem {
  return pick(normalizeCollectionItem(entry, fallbackProviderId), WATCHED_FIELDS);
}
