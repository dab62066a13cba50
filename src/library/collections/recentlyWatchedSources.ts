import { logger } from '../../core/logging/logger';
import { RECENTLY_WATCHED_SOURCES_SECURE_KEY } from '../../core/storage/storageKeys';
import { secureStore } from '../../native/secureStore';
import type { RecentlyWatchedItem } from '../collectionTypes';
import type { LibraryKey } from '../libraryTypes';

// Stream addresses of many providers hold the user's login, so they are kept apart from the plain list.

async function readSources(): Promise<Map<LibraryKey, string>> {
  const text = await secureStore.getItem(RECENTLY_WATCHED_SOURCES_SECURE_KEY);
  try {
    return new Map(Object.entries(JSON.parse(text ?? '{}') as Record<LibraryKey, string>));
  } catch {
    return new Map();
  }
}

function toText(sources: ReadonlyMap<LibraryKey, string>): string {
  return JSON.stringify(Object.fromEntries([...sources].sort(([a], [b]) => (a < b ? -1 : 1))));
}

/** Keeps the addresses of exactly these entries. Call it before the list is written. */
export async function storeRecentlyWatchedSources(entries: readonly RecentlyWatchedItem[]): Promise<void> {
  const stored = await readSources();
  const sources = new Map<LibraryKey, string>();
  for (const { libraryKey, directSource } of entries) {
    const source = directSource ?? stored.get(libraryKey);
    if (source) sources.set(libraryKey, source);
  }
  const text = toText(sources);
  // The list is written every few seconds of playback, its addresses rarely change.
  if (text === toText(stored)) return;
  if (sources.size === 0) await secureStore.deleteItem(RECENTLY_WATCHED_SOURCES_SECURE_KEY);
  else await secureStore.setItem(RECENTLY_WATCHED_SOURCES_SECURE_KEY, text, 'afterFirstUnlockThisDeviceOnly');
}

/** Lists of earlier versions still hold their addresses. */
export async function restoreRecentlyWatchedSources(
  entries: readonly RecentlyWatchedItem[],
): Promise<RecentlyWatchedItem[]> {
  const sources = await readSources().catch((error) => {
    logger.warn('Addresses of recently watched items cannot be read', error);
    return new Map<LibraryKey, string>();
  });
  return entries.map((entry) => {
    const directSource = entry.directSource ?? sources.get(entry.libraryKey);
    return directSource ? { ...entry, directSource } : entry;
  });
}
