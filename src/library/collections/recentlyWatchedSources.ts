import { logger } from '../../core/logging/logger';
import { RECENTLY_WATCHED_SOURCES_SECURE_KEY } from '../../core/storage/storageKeys';
import { secureStore } from '../../native/secureStore';
import type { RecentlyWatchedItem } from '../collectionTypes';
import { parseLibraryKey } from '../keys/libraryKey';
import type { LibraryKey } from '../libraryTypes';

// Stream addresses of many providers hold the user's login, so they are kept apart from the plain list.

type Sources = ReadonlyMap<LibraryKey, string>;

/** `null` when the secure store cannot be read. */
async function readSources(): Promise<Sources | null> {
  try {
    const text = await secureStore.getItem(RECENTLY_WATCHED_SOURCES_SECURE_KEY);
    return new Map(Object.entries(JSON.parse(text ?? '{}') as Record<LibraryKey, string>));
  } catch (error) {
    if (error instanceof SyntaxError) return new Map();
    logger.warn('Addresses of recently watched items cannot be read', error);
    return null;
  }
}

function toText(sources: Sources): string {
  return JSON.stringify(Object.fromEntries([...sources].sort(([a], [b]) => (a < b ? -1 : 1))));
}

/** The list is written every few seconds of playback, its addresses rarely change. */
async function replaceSources(stored: Sources, sources: Sources): Promise<void> {
  const text = toText(sources);
  if (text === toText(stored)) return;
  try {
    if (sources.size === 0) await secureStore.deleteItem(RECENTLY_WATCHED_SOURCES_SECURE_KEY);
    else {
      const access = 'afterFirstUnlockThisDeviceOnly';
      await secureStore.setItem(RECENTLY_WATCHED_SOURCES_SECURE_KEY, text, access);
    }
  } catch (error) {
    logger.warn('Addresses of recently watched items cannot be stored', error);
  }
}

/**
 * Writes the list of these entries, and keeps the addresses of exactly these. Without a secure store that works the
 * list is written all the same.
 */
export async function writeWithSources(
  entries: readonly RecentlyWatchedItem[],
  writeList: () => Promise<void>,
): Promise<void> {
  const stored = await readSources();
  // A damaged store begins anew with the next write, and the providers' logins would be gone from it.
  if (!stored) return writeList();
  const sources = new Map<LibraryKey, string>();
  for (const { libraryKey, directSource } of entries) {
    const source = directSource ?? stored.get(libraryKey);
    if (source) sources.set(libraryKey, source);
  }
  // Should the list not be written, the entries of the old one still need theirs.
  const all = new Map([...stored, ...sources]);
  await replaceSources(stored, all);
  await writeList();
  await replaceSources(all, sources);
}

/** For entries that have lost theirs; otherwise the next write of the list would find them here again. */
export async function forgetProviderSources(providerId: string): Promise<void> {
  const stored = await readSources();
  if (!stored) return;
  const kept = [...stored].filter(([libraryKey]) => parseLibraryKey(libraryKey)?.providerId !== providerId);
  await replaceSources(stored, new Map(kept));
}

/** Lists of earlier versions still hold their addresses. */
export async function restoreRecentlyWatchedSources(
  entries: readonly RecentlyWatchedItem[],
): Promise<RecentlyWatchedItem[]> {
  const sources = await readSources();
  return entries.map((entry) => {
    const directSource = entry.directSource ?? sources?.get(entry.libraryKey);
    return directSource ? { ...entry, directSource } : entry;
  });
}
