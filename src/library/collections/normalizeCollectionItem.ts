import { isVisibleText, normalizeDisplayText } from '../../core/displayText/normalizeDisplayText';
import type { CollectionItem } from '../collectionTypes';
import { getRawProviderItemId, type ItemIdentity } from '../keys/itemIdentity';
import { buildLibraryKey, parseLibraryKey } from '../keys/libraryKey';
import type { LibraryItemKind, LibrarySection } from '../libraryTypes';

interface CollectionItemDraft extends ItemIdentity {
  type: LibrarySection;
  name: string;
  episodeName?: string;
  episodeId?: string;
  /** Only favourites have it. */
  addedAt?: number;
}

type CollectionIdentity = Pick<CollectionItem, 'id' | 'libraryKey' | 'providerId' | 'providerItemId'>;

/** An entry as screens hand it in: its identity may be missing or partial. */
export type Draft<T extends CollectionItem> = Omit<T, keyof CollectionIdentity> & ItemIdentity;

/** An entry whose name cannot be seen is known by its id. Sync refuses a list with one that has no name. */
function withRepairedTexts<T extends CollectionItemDraft>(entry: T, itemId: string): T {
  const repaired = normalizeDisplayText(entry.name);
  const name = isVisibleText(repaired) ? repaired : itemId;
  const episodeName = normalizeDisplayText(entry.episodeName);
  if (name === entry.name && episodeName === entry.episodeName) return entry;
  return episodeName === undefined ? { ...entry, name } : { ...entry, name, episodeName };
}

function isWatchedSeries({ type, addedAt }: CollectionItemDraft): boolean {
  return type === 'series' && addedAt === undefined;
}

function fitsType(kind: LibraryItemKind, entry: CollectionItemDraft): boolean {
  if (entry.type === 'vod') return kind === 'movie';
  return kind === entry.type || (kind === 'episode' && isWatchedSeries(entry));
}

function kindOf(entry: CollectionItemDraft): LibraryItemKind {
  if (entry.type === 'vod') return 'movie';
  return isWatchedSeries(entry) && entry.episodeId ? 'episode' : entry.type;
}

/** Gives the entry its canonical key; throws when it has none that fits its type and none can be built. */
export function normalizeCollectionItem<T extends CollectionItemDraft>(
  entry: T,
  fallbackProviderId?: string,
): Omit<T, keyof CollectionIdentity> & CollectionIdentity {
  // Thousands are read at once when another device has changed one: each key is taken apart a single time.
  for (const key of [entry.libraryKey, entry.id]) {
    const parts = typeof key === 'string' && parseLibraryKey(key);
    if (!parts) continue;
    const { providerId, kind, itemId } = parts;
    if (!fitsType(kind, entry)) throw new Error('Collection libraryKey kind does not match item type');
    const repaired = withRepairedTexts(entry, itemId);
    return { ...repaired, id: key, libraryKey: key, providerId, providerItemId: itemId };
  }

  const providerId = entry.providerId || fallbackProviderId;
  if (!providerId) throw new Error('Collection item requires a canonical libraryKey');
  const providerItemId = getRawProviderItemId(entry);
  const libraryKey = buildLibraryKey(providerId, kindOf(entry), providerItemId);
  const repaired = withRepairedTexts(entry, providerItemId);
  return { ...repaired, id: libraryKey, libraryKey, providerId, providerItemId };
}
