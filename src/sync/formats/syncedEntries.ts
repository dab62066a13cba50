import type { FavoriteItem, RecentlyWatchedItem } from '../../library/collectionTypes';
import { isLibrarySection } from '../../library/keys/librarySection';
import { getPersistedProviderPlaybackLocator } from '../../library/playback/providerPlaybackLocator';
import { isFilledText, isFiniteNumber, isRecord, isText, type JsonRecord } from './jsonChecks';
import { logProviderSyncValidationWarning } from './syncLog';
import type { ValidationMode } from './tombstones';

/** Gives what is kept of a member, or `undefined`. */
type Keep = (value: unknown) => unknown;

const text: Keep = (value) => (isText(value) ? value : undefined);
const number: Keep = (value) => (isFiniteNumber(value) ? value : undefined);
const yes: Keep = (value) => value === true || undefined;

interface EntryForm {
  word: string;
  logName: string;
  /** When the person did it; always there. */
  time: string;
  /** In the order in which they are written. */
  optional: Record<string, Keep>;
}

const FAVORITE: EntryForm = {
  word: 'favorite',
  logName: 'favorites',
  time: 'addedAt',
  optional: {
    providerId: text,
    providerName: text,
    providerItemId: text,
    icon: text,
    categoryId: text,
    isAdult: yes,
    lastWatchedAt: number,
  },
};

const RECENT: EntryForm = {
  word: 'recent',
  logName: 'recentlyWatched',
  time: 'lastWatchedAt',
  optional: {
    providerId: text,
    providerName: text,
    providerItemId: text,
    icon: text,
    extension: text,
    directSource: text,
    playbackLocator: getPersistedProviderPlaybackLocator,
    position: number,
    duration: number,
    isAdult: yes,
    seriesId: text,
    episodeId: (value) => text(value) ?? number(value),
    episodeName: text,
    seasonNumber: number,
    episodeNumber: number,
  },
};

export const normalizeSyncedFavorites = (value: unknown, mode: ValidationMode) =>
  normalizeUniqueCollection<FavoriteItem>(value, FAVORITE, mode);

export const normalizeSyncedRecentItems = (value: unknown, mode: ValidationMode) =>
  normalizeUniqueCollection<RecentlyWatchedItem>(value, RECENT, mode);

function normalizeUniqueCollection<T>(
  value: unknown,
  { word, logName, time, optional }: EntryForm,
  mode: ValidationMode,
): T[] {
  if (!Array.isArray(value)) throw new Error(`Invalid ${word} collection`);
  const required = ['id', 'libraryKey', 'type', 'name', time];
  const accepted = new Set([...required, ...Object.keys(optional)]);

  function normalize(entry: unknown): JsonRecord | undefined {
    const isValid =
      isRecord(entry) &&
      (mode === 'lenient' || Object.keys(entry).every((name) => accepted.has(name))) &&
      isFilledText(entry.id) &&
      isFilledText(entry.libraryKey) &&
      isLibrarySection(entry.type) &&
      isFilledText(entry.name) &&
      isFiniteNumber(entry[time]);
    if (!isValid) return undefined;
    const normalized: JsonRecord = {};
    for (const name of required) normalized[name] = entry[name];
    for (const [name, keep] of Object.entries(optional)) {
      const kept = keep(entry[name]);
      if (kept !== undefined) normalized[name] = kept;
    }
    return normalized;
  }

  const byKey = new Map<unknown, JsonRecord>();
  for (const entry of value) {
    const normalized = normalize(entry);
    const isNew = normalized && !byKey.has(normalized.libraryKey);
    if (isNew) byKey.set(normalized.libraryKey, normalized);
    else if (mode === 'strict') {
      throw new Error(normalized ? `Duplicate ${word} record` : `Invalid ${word} record`);
    }
  }
  logProviderSyncValidationWarning(logName, value.length - byKey.size);
  return [...byKey.values()] as T[];
}
