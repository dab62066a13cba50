/*
 * Turns untyped favourites and watched items from old plain backups into typed entries, and merges
 * such lists by library key. An entry passes a shared check of its id, name, type and key first,
 * and then gains the members of its own kind. Unusable entries drop out without an error, so a
 * caller that wants to reject a file has to notice the loss itself. The merge also serves to
 * remove duplicates and sort a single list, by merging it into an empty one.
 */
import type { CollectionItem, FavoriteItem, RecentlyWatchedItem } from '../../../library/collectionTypes';
import { parseLibraryKey } from '../../../library/keys/libraryKey';
import { kindOfSection } from '../../../library/keys/librarySection';
import type { LibraryKey } from '../../../library/libraryTypes';
import { getPersistedProviderPlaybackLocator } from '../../../library/playback/providerPlaybackLocator';
import { isFilledText, isFiniteNumber, isRecord, type JsonRecord } from '../jsonChecks';
import { sanitizeProviderSyncAssetUrl } from './sanitizeAddresses';

export const MOST_RECENTLY_WATCHED = 50;

const filled = (value: unknown): string | undefined => (isFilledText(value) ? value : undefined);
const finite = (value: unknown): number | undefined => (isFiniteNumber(value) ? value : undefined);

/**
 * Leaves out undefined members altogether, so that an optional value which was missing or unusable
 * does not remain as an own key. Null, 0 and false would stay.
 */
function withoutGaps<T extends object>(record: T): T {
  return Object.fromEntries(Object.entries(record).filter(([, value]) => value !== undefined)) as T;
}

/** What favourites and watched items share. The provider is always the one of the key. */
function normalizeEntry(value: JsonRecord, mayBeEpisode: boolean): CollectionItem | undefined {
  const { type, libraryKey } = value;
  const isKnownType = type === 'live' || type === 'vod' || type === 'series';
  const parts = typeof libraryKey === 'string' ? parseLibraryKey(libraryKey) : null;
  if (!isFilledText(value.id) || !isFilledText(value.name) || !isKnownType || !parts) return undefined;
  // An episode key such as "home:episode:3" does not match the kind of the series section. It is
  // accepted for watched items of type series, but not for favourites, which pass false.
  const isEpisode = mayBeEpisode && type === 'series' && parts.kind === 'episode';
  if (parts.kind !== kindOfSection(type) && !isEpisode) return undefined;
  return {
    id: value.id as LibraryKey,
    libraryKey: libraryKey as LibraryKey,
    providerId: parts.providerId,
    providerName: filled(value.providerName),
    providerItemId: parts.itemId,
    type,
    name: value.name,
    icon: sanitizeProviderSyncAssetUrl(value.icon),
    isAdult: value.isAdult === true || undefined,
  };
}

export function normalizeFavoriteItem(value: unknown): FavoriteItem | undefined {
  const entry = isRecord(value) ? normalizeEntry(value, false) : undefined;
  if (!entry) return undefined;
  const { categoryId, addedAt, lastWatchedAt } = value as JsonRecord;
  // Without a usable time an entry gets 0 and so sorts behind those with a later one.
  // lastWatchedAt has no such default and is simply left out.
  return withoutGaps({
    ...entry,
    categoryId: filled(categoryId),
    addedAt: finite(addedAt) ?? 0,
    lastWatchedAt: finite(lastWatchedAt),
  });
}

export function normalizeRecentlyWatchedItem(value: unknown): RecentlyWatchedItem | undefined {
  const entry = isRecord(value) ? normalizeEntry(value, true) : undefined;
  if (!entry) return undefined;
  const given = value as JsonRecord;
  // A numeric episodeId stays a number at run time; the cast only satisfies the type. Text is
  // tried first, and a blank one counts as missing.
  return withoutGaps({
    ...entry,
    extension: filled(given.extension),
    playbackLocator: getPersistedProviderPlaybackLocator(given.playbackLocator),
    lastWatchedAt: finite(given.lastWatchedAt) ?? 0,
    position: finite(given.position),
    duration: finite(given.duration),
    seriesId: filled(given.seriesId),
    // Earlier versions kept numbers here.
    episodeId: (filled(given.episodeId) ?? finite(given.episodeId)) as string | undefined,
    episodeName: filled(given.episodeName),
    seasonNumber: finite(given.seasonNumber),
    episodeNumber: finite(given.episodeNumber),
  });
}

/** One entry for each key, the newer one and of equally old ones the later; newest first. */
export function mergeCollection<T extends { libraryKey: string }>(
  local: readonly T[],
  incoming: readonly T[],
  time: (entry: T) => number,
): T[] {
  const byKey = new Map(local.map((entry) => [entry.libraryKey, entry]));
  for (const entry of incoming) {
    const held = byKey.get(entry.libraryKey);
    // With a held time of 3, an incoming 3 replaces the entry and an incoming 2 does not.
    // Replacing keeps the place in the map, which decides the order among equal times because the
    // sort is stable.
    if (!held || time(entry) >= time(held)) byKey.set(entry.libraryKey, entry);
  }
  return [...byKey.values()].sort((a, b) => time(b) - time(a));
}

function normalizeList<T>(value: unknown, normalize: (entry: unknown) => T | undefined): T[] {
  return Array.isArray(value) ? value.map(normalize).filter((entry) => entry !== undefined) : [];
}

export const normalizeProviderSyncFavorites = (value: unknown): FavoriteItem[] =>
  mergeCollection([], normalizeList(value, normalizeFavoriteItem), ({ addedAt }) => addedAt);

/**
 * The cut has to come after the merge: by then duplicates are gone and the newest come first, so
 * the oldest beyond fifty are lost.
 */
export const normalizeProviderSyncRecentlyWatched = (value: unknown): RecentlyWatchedItem[] =>
  mergeCollection(
    [],
    normalizeList(value, normalizeRecentlyWatchedItem),
    ({ lastWatchedAt }) => lastWatchedAt,
  ).slice(0, MOST_RECENTLY_WATCHED);
