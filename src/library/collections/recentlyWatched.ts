import type { RecentlyWatchedItem } from '../collectionTypes';
import { isLibraryKey } from '../keys/libraryKey';
import type { LibraryKey } from '../libraryTypes';
import { normalizeWatchedItem } from './collectionFields';

const MAX_RECENTLY_WATCHED = 50;

function newestFirst(entries: readonly RecentlyWatchedItem[]): RecentlyWatchedItem[] {
  return entries.toSorted((a, b) => b.lastWatchedAt - a.lastWatchedAt);
}

export function getRecentlyWatchedContentKey(entry: RecentlyWatchedItem): LibraryKey {
  return entry.libraryKey;
}

export function recentlyWatchedMatchesLibraryKey(
  entry: RecentlyWatchedItem,
  libraryKey: LibraryKey,
): boolean {
  return libraryKey !== '' && entry.libraryKey === libraryKey;
}

/** What the new entry does not say, such as the position, stays as it was known. */
function mergeEntries(known: RecentlyWatchedItem, entry: RecentlyWatchedItem): RecentlyWatchedItem {
  const stated = Object.fromEntries(Object.entries(entry).filter(([, value]) => value != null));
  const merged: RecentlyWatchedItem = { ...known, ...stated };
  if (known.isAdult) merged.isAdult = true;
  return merged;
}

export function upsertRecentlyWatchedItem(
  entries: readonly RecentlyWatchedItem[],
  entry: RecentlyWatchedItem,
  limit = MAX_RECENTLY_WATCHED,
): RecentlyWatchedItem[] {
  const known = entries.find(({ libraryKey }) => libraryKey === entry.libraryKey);
  const others = entries.filter(({ libraryKey }) => libraryKey !== entry.libraryKey);
  return newestFirst([known ? mergeEntries(known, entry) : entry, ...others]).slice(0, limit);
}

/** Zapping records every channel, and would soon push all half-seen films out: channels make room first. */
export function recordWatchedItem(
  entries: readonly RecentlyWatchedItem[],
  entry: RecentlyWatchedItem,
): RecentlyWatchedItem[] {
  const isKnown = entries.some(({ libraryKey }) => libraryKey === entry.libraryKey);
  const isFull = !isKnown && entries.length >= MAX_RECENTLY_WATCHED;
  const leaving = isFull ? entries.findLastIndex(({ type }) => type === 'live') : -1;
  return upsertRecentlyWatchedItem(leaving < 0 ? entries : entries.toSpliced(leaving, 1), entry);
}

/** The lists of two devices as one: each title at its newest place. */
export function joinRecentlyWatched(
  ...lists: readonly (readonly RecentlyWatchedItem[])[]
): RecentlyWatchedItem[] {
  const byKey = new Map<LibraryKey, RecentlyWatchedItem>();
  for (const entry of newestFirst(lists.flat()).reverse()) {
    const earlier = byKey.get(entry.libraryKey);
    byKey.set(entry.libraryKey, earlier ? mergeEntries(earlier, entry) : entry);
  }
  const joined = newestFirst([...byKey.values()]);
  while (joined.length > MAX_RECENTLY_WATCHED) {
    // Channels make room before films, as when somebody zaps.
    const channel = joined.findLastIndex(({ type }) => type === 'live');
    joined.splice(channel < 0 ? joined.length - 1 : channel, 1);
  }
  return joined;
}

/** The list itself when it does not hold the item. */
export function updateRecentlyWatchedPlaybackPosition(
  entries: RecentlyWatchedItem[],
  libraryKey: LibraryKey,
  position: number,
  duration: number | undefined,
  lastWatchedAt: number,
): RecentlyWatchedItem[] {
  const index = entries.findIndex((entry) => recentlyWatchedMatchesLibraryKey(entry, libraryKey));
  const entry = entries[index];
  if (!entry) return entries;
  const watched = { ...entry, lastWatchedAt, position, duration: duration ?? entry.duration };
  return newestFirst(entries.with(index, watched));
}

/** Entries without a library key are dropped; one whose key does not fit its type throws. */
export function normalizeRecentlyWatchedCollection(
  entries: readonly RecentlyWatchedItem[],
): RecentlyWatchedItem[] {
  return entries
    .filter((entry) => isLibraryKey(entry?.libraryKey))
    .map((entry) => normalizeWatchedItem(entry))
    .sort((a, b) => a.lastWatchedAt - b.lastWatchedAt)
    .reduce<RecentlyWatchedItem[]>((watched, entry) => upsertRecentlyWatchedItem(watched, entry), []);
}
