import type { CollectionItem, FavoriteItem, RecentlyWatchedItem } from '../collectionTypes';
import { parseLibraryKey } from '../keys/libraryKey';
import type { LibraryKey } from '../libraryTypes';
import { IdentityMoves } from './IdentityMoves';
import type { FilmOfChannel, PlaylistChange } from './PlaylistChange';

type Entry = CollectionItem &
  Pick<RecentlyWatchedItem, 'seriesId' | 'episodeId'> &
  Pick<FavoriteItem, 'categoryId'>;

export function moveEntry<T extends Entry>(entry: T, moves: IdentityMoves): T {
  const parts = parseLibraryKey(entry.libraryKey);
  const providerId = entry.providerId || parts?.providerId;
  if (!providerId) return entry;

  /** Ids of a series or an episode are library keys in some entries and the provider's own in others. */
  const moveSeriesPart = (id: string) =>
    parseLibraryKey(id)?.providerId === providerId
      ? moves.libraryKey(id)
      : moves.itemId({ providerId, section: 'series' }, id);

  const moved = { ...entry, libraryKey: moves.libraryKey(entry.libraryKey) };
  if (moved.libraryKey !== entry.libraryKey) moved.id = moved.libraryKey;
  if (entry.providerItemId) {
    const itemId = parts?.itemId ?? entry.providerItemId;
    moved.providerItemId = moves.itemId({ providerId, section: entry.type }, itemId);
  }
  if (entry.seriesId) moved.seriesId = moveSeriesPart(entry.seriesId);
  if (entry.episodeId) moved.episodeId = moveSeriesPart(entry.episodeId);
  // Until the library is asked for the item, it says by itself whether it is locked with its category.
  if (entry.categoryId) {
    moved.categoryId = moves.categoryId({ providerId, section: entry.type }, entry.categoryId);
  }
  const fields = ['libraryKey', 'providerItemId', 'seriesId', 'episodeId', 'categoryId'] as const;
  return fields.some((field) => moved[field] !== entry[field]) ? moved : entry;
}

/** The lists are newest first: where an old and a new entry meet on one key, the newer one stays. */
function moveEntries<T extends Entry>(entries: readonly T[], moves: IdentityMoves): T[] {
  const moved = new Map<LibraryKey, T>();
  for (const entry of entries.map((each) => moveEntry(each, moves))) {
    if (!moved.has(entry.libraryKey)) moved.set(entry.libraryKey, entry);
  }
  return [...moved.values()];
}

export function migrateM3UCollections(
  favorites: readonly FavoriteItem[],
  recentlyWatched: readonly RecentlyWatchedItem[],
  changes: readonly PlaylistChange[],
  films: readonly FilmOfChannel[] = [],
  moves = new IdentityMoves(changes),
): { favorites: FavoriteItem[]; recentlyWatched: RecentlyWatchedItem[] } {
  const filmsByKey = new Map(films.map((film) => [film.channelKey, film]));
  const ofFilms = favorites.map((favorite) => {
    const film = filmsByKey.get(favorite.libraryKey);
    return film ? { ...favorite, ...film, id: film.libraryKey } : favorite;
  });
  return { favorites: moveEntries(ofFilms, moves), recentlyWatched: moveEntries(recentlyWatched, moves) };
}
