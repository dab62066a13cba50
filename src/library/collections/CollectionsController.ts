import { logger } from '../../core/logging/logger';
import { createPublishedValue } from '../../core/publishedValue';
import type { AsyncMutationQueue } from '../../core/timing/createAsyncMutationQueue';
import { clock } from '../../native/clock';
import type { CollectionItem, FavoriteItem, RecentlyWatchedItem } from '../collectionTypes';
import { parseLibraryKey } from '../keys/libraryKey';
import type { LibraryKey } from '../libraryTypes';
import type { ControllerPersistence } from '../persistence/ControllerPersistence';
import type { IdentityMoves } from '../playlistChanges/IdentityMoves';
import { moveEntry } from '../playlistChanges/migrateM3UCollections';
import { CollectionLists, type FavoriteOrderOwner, type ListChange } from './CollectionLists';
import { normalizeFavorite, normalizeWatchedItem } from './collectionFields';
import {
  addFavoriteToCollection,
  normalizeFavoriteCollection,
  removeFavoriteFromCollection,
} from './favorites';
import type { Draft } from './normalizeCollectionItem';
import { readStoredCollection } from './readStoredCollection';
import {
  normalizeRecentlyWatchedCollection,
  recentlyWatchedMatchesLibraryKey,
  recordWatchedItem,
  updateRecentlyWatchedPlaybackPosition,
} from './recentlyWatched';
import { forgetProviderSources, restoreRecentlyWatchedSources } from './recentlyWatchedSources';

export interface PublishedCollections {
  favorites: FavoriteItem[];
  recentlyWatched: RecentlyWatchedItem[];
  /** The entries that count as adult; empty while adult content is unlocked. */
  adultKeys: ReadonlySet<LibraryKey>;
}

export interface CollectionsServices {
  getCurrentProfileId(): string | undefined;
  isAdultLocked(): boolean;
  /** Never fails. */
  resolveCollectionItemAdultFlag(item: CollectionItem): Promise<boolean>;
  /** What can be said of an item at once, before the library is asked. */
  isMarkedAdult(item: CollectionItem): boolean;
  onPersistenceError(message: string): void;
  runProviderMutation: AsyncMutationQueue;
  customization: FavoriteOrderOwner;
  /** Where the item that plays went since it began. */
  getMovesOfPlaying(): IdentityMoves;
}

/** Owns favourites and recently watched items. */
export class CollectionsController {
  readonly published = createPublishedValue<PublishedCollections>({
    favorites: [],
    recentlyWatched: [],
    adultKeys: new Set(),
  });

  readonly #services: CollectionsServices;
  readonly #lists: CollectionLists;
  /** The latest lists, for readers that cannot wait for a screen to update. */
  readonly favoritesRef: { readonly current: FavoriteItem[] };
  readonly recentlyWatchedRef: { readonly current: RecentlyWatchedItem[] };
  #latestAdultScan = 0;
  /** What the library said of each entry. The lists change every few seconds of playback, nearly all entries stay. */
  #judged = new WeakMap<CollectionItem, boolean>();
  /** By the last whole look at the library, which takes seconds at the start. Other entries count as they are marked. */
  #verdicts: ReadonlyMap<LibraryKey, boolean> = new Map();
  /** Adult entries that a failed write brings back would otherwise be found and removed again for ever. */
  readonly #triedToRemove = new Set<LibraryKey>();
  /** How often all entries were thrown away. */
  #clearings = 0;

  constructor(services: CollectionsServices) {
    this.#services = services;
    this.#lists = new CollectionLists(
      services.customization,
      () => this.#publishLists(),
      (message, error) => this.#report(message, error),
    );
    this.favoritesRef = this.#lists.favoritesRef;
    this.recentlyWatchedRef = this.#lists.recentlyWatchedRef;
  }

  get persistence(): ControllerPersistence {
    return this.#lists.persistence;
  }

  isActive(): boolean {
    return this.persistence.isActive;
  }

  readonly isFavorite = (libraryKey: LibraryKey): boolean =>
    this.favoritesRef.current.some((favorite) => favorite.libraryKey === libraryKey);

  readonly addFavorite = (item: Draft<FavoriteItem>): Promise<void> =>
    this.#queuedUnlessCleared(() => {
      const favorite = normalizeFavorite(item, this.#services.getCurrentProfileId());
      return this.changeFavorites({
        update: (favorites) => addFavoriteToCollection(favorites, favorite),
        message: 'Error adding to favorites',
      });
    });

  readonly removeFavorite = (libraryKey: LibraryKey): Promise<void> =>
    this.#queuedUnlessCleared(() =>
      this.changeFavorites({
        update: (favorites) => removeFavoriteFromCollection(favorites, libraryKey),
        message: 'Error removing from favorites',
      }),
    );

  /** Not queued: the removal of a profile calls it, and that is a provider mutation itself. */
  readonly removeProviderFavoritesNow = (providerId: string): Promise<void> =>
    this.changeFavorites({
      update: (favorites) => {
        const kept = favorites.filter(
          ({ libraryKey }) => parseLibraryKey(libraryKey)?.providerId !== providerId,
        );
        return kept.length === favorites.length ? favorites : kept;
      },
      message: 'Error removing provider favorites',
    });

  /**
   * After a new server or login the addresses that watched items were played from lead nowhere; without them the
   * library is asked. Not queued either.
   */
  readonly forgetProviderSourcesNow = async (providerId: string): Promise<void> => {
    await forgetProviderSources(providerId);
    await this.#changeWatched((entries) => {
      const isConcerned = (entry: RecentlyWatchedItem) =>
        entry.directSource !== undefined && entry.providerId === providerId;
      if (!entries.some(isConcerned)) return entries;
      return entries.map((entry) => (isConcerned(entry) ? { ...entry, directSource: undefined } : entry));
    }, 'Error removing addresses of recently watched items');
  };

  /** Without queueing. */
  changeFavorites(
    change: Omit<ListChange, 'lists' | 'update'> & { update: (favorites: FavoriteItem[]) => FavoriteItem[] },
  ): Promise<void> {
    return this.#lists.change({
      ...change,
      lists: ['favorites'],
      update: ({ favorites }) => ({ favorites: change.update(favorites) }),
    });
  }

  /** Adult items are never recorded; whatever is known of them goes. */
  readonly addRecentlyWatched = (item: Draft<RecentlyWatchedItem>): Promise<void> =>
    this.#queuedUnlessCleared(async () => {
      const { generation } = this.persistence;
      const { getCurrentProfileId, getMovesOfPlaying } = this.#services;
      const entry = moveEntry(normalizeWatchedItem(item, getCurrentProfileId()), getMovesOfPlaying());
      const isAdult = await this.#isAdult(entry);
      if (generation !== this.persistence.generation) return;
      if (isAdult) {
        await this.#removeWatched([entry.libraryKey], 'Error removing adult item from recently watched');
        return;
      }
      await this.#changeWatched(
        (entries) => recordWatchedItem(entries, entry),
        'Error adding to recently watched',
      );
    });

  /** Milliseconds. */
  readonly updatePlaybackPosition = (
    libraryKey: LibraryKey,
    position: number,
    duration?: number,
  ): Promise<void> =>
    this.#services.runProviderMutation(() =>
      this.#changeWatched(
        (entries) =>
          updateRecentlyWatchedPlaybackPosition(
            entries,
            this.#services.getMovesOfPlaying().libraryKey(libraryKey),
            position,
            duration,
            clock.now(),
          ),
        'Error saving updated playback position',
      ),
    );

  readonly removeRecentlyWatched = (libraryKey: LibraryKey): Promise<void> =>
    this.#services.runProviderMutation(() =>
      this.#removeWatched([libraryKey], 'Error removing from recently watched'),
    );

  readonly clearRecentlyWatched = (): Promise<void> =>
    this.#services.runProviderMutation(() =>
      this.#changeWatched(
        (entries) => (entries.length > 0 ? [] : entries),
        'Error clearing recently watched',
      ),
    );

  readonly applySyncedCollections = (
    favorites: FavoriteItem[],
    recentlyWatched: RecentlyWatchedItem[],
  ): Promise<void> =>
    this.#services.runProviderMutation(() =>
      this.#lists.change({
        lists: ['favorites', 'recentlyWatched'],
        update: () => ({
          favorites: normalizeFavoriteCollection(favorites),
          recentlyWatched: normalizeRecentlyWatchedCollection(recentlyWatched),
        }),
        message: 'Failed to save synced collections',
      }),
    );

  readonly loadCollectionsFromStorage = async ({
    favoritesJson,
    recentlyWatchedJson,
  }: {
    favoritesJson: string | null;
    recentlyWatchedJson: string | null;
  }): Promise<void> => {
    const report = (message: string, error: unknown) => this.#report(message, error);
    if (favoritesJson) {
      const normalize = normalizeFavoriteCollection;
      this.#lists.adopt({
        favorites: await readStoredCollection('favorites', favoritesJson, normalize, report),
      });
    }
    if (recentlyWatchedJson) {
      const normalize = normalizeRecentlyWatchedCollection;
      const stored = await readStoredCollection('recentlyWatched', recentlyWatchedJson, normalize, report);
      this.#lists.adopt({ recentlyWatched: await restoreRecentlyWatchedSources(stored) });
    }
    this.persistence.markRead();
  };

  /** For `takeOver`: these lists are stored now, and come as they are read. */
  readonly publishPersistedCollections = (
    favorites: FavoriteItem[],
    recentlyWatched: RecentlyWatchedItem[],
  ): void => {
    this.persistence.startGeneration();
    this.#lists.adopt({ favorites, recentlyWatched });
    this.#services.customization.invalidateLibrary(false);
  };

  /** For a reset of all data, which takes over the stored lists and removes them. */
  readonly clearCollectionsRuntime = (): void => {
    this.#clearings += 1;
    this.#lists.adopt({ favorites: [], recentlyWatched: [] });
    this.persistence.markRead();
  };

  mount(): void {
    this.persistence.mount();
  }

  unmount(): void {
    this.persistence.unmount();
  }

  /** To be called when adult content is locked or unlocked, or when items may be classified differently. */
  readonly refreshAdultFlags = (): Promise<void> => {
    this.#triedToRemove.clear();
    this.#judged = new WeakMap();
    // What was harmless may have been marked since.
    this.#verdicts = new Map([...this.#verdicts].filter(([, isAdult]) => isAdult));
    this.#publish();
    return this.#findAdultItems();
  };

  async #findAdultItems(): Promise<void> {
    this.#latestAdultScan += 1;
    const scan = this.#latestAdultScan;
    if (!this.#services.isAdultLocked()) return;
    const judged = this.#judged;
    const verdicts = new Map<LibraryKey, boolean>();
    for (const item of [...this.favoritesRef.current, ...this.recentlyWatchedRef.current]) {
      const isAdult = judged.get(item) ?? (await this.#isAdult(item));
      judged.set(item, isAdult);
      verdicts.set(item.libraryKey, isAdult || verdicts.get(item.libraryKey) === true);
      if (scan !== this.#latestAdultScan) return;
    }
    this.#verdicts = verdicts;
    this.#publish();
    await this.#removeAdultWatched(this.published.get().adultKeys);
  }

  async #removeAdultWatched(adultKeys: ReadonlySet<LibraryKey>): Promise<void> {
    // Before the user's own marks are read, what they have cleared counts as adult too.
    if (!this.#services.customization.isActive()) return;
    const untried = [...adultKeys].filter((key) => !this.#triedToRemove.has(key));
    for (const key of untried) this.#triedToRemove.add(key);
    // Reported by then.
    await this.#removeWatched(untried, 'Error pruning adult recently watched items').catch(() => {});
  }

  async #isAdult(item: CollectionItem): Promise<boolean> {
    return item.isAdult === true || this.#services.resolveCollectionItemAdultFlag(item);
  }

  /**
   * A change that waited behind a reset of all data no longer applies. One that waited while others wrote the lists
   * does: the user has asked for it.
   */
  #queuedUnlessCleared(task: () => Promise<void>): Promise<void> {
    const clearings = this.#clearings;
    return this.#services.runProviderMutation(async () => {
      if (clearings === this.#clearings) await task();
    });
  }

  #changeWatched(
    update: (entries: RecentlyWatchedItem[]) => RecentlyWatchedItem[],
    message: string,
  ): Promise<void> {
    return this.#lists.change({
      lists: ['recentlyWatched'],
      update: ({ recentlyWatched }) => ({ recentlyWatched: update(recentlyWatched) }),
      message,
    });
  }

  #removeWatched(libraryKeys: readonly LibraryKey[], message: string): Promise<void> {
    return this.#changeWatched((entries) => {
      const kept = entries.filter(
        (entry) => !libraryKeys.some((key) => recentlyWatchedMatchesLibraryKey(entry, key)),
      );
      return kept.length === entries.length ? entries : kept;
    }, message);
  }

  #publishLists(): void {
    this.#publish();
    void this.#findAdultItems();
  }

  /** Screens must not redraw for what is equal. */
  #publish(): void {
    const known = this.published.get();
    const favorites = this.favoritesRef.current;
    const recentlyWatched = this.recentlyWatchedRef.current;
    const items = this.#services.isAdultLocked() ? [...favorites, ...recentlyWatched] : [];
    const isAdult = (item: CollectionItem) =>
      this.#verdicts.get(item.libraryKey) ?? this.#services.isMarkedAdult(item);
    const found = new Set(items.filter(isAdult).map(({ libraryKey }) => libraryKey));
    const isSame = found.size === known.adultKeys.size && [...found].every((key) => known.adultKeys.has(key));
    const adultKeys = isSame ? known.adultKeys : found;
    if (favorites !== known.favorites || recentlyWatched !== known.recentlyWatched || !isSame)
      this.published.set({ favorites, recentlyWatched, adultKeys });
  }

  #report(message: string, error: unknown): void {
    logger.error(message, error);
    if (this.persistence.isMounted) this.#services.onPersistenceError(message);
  }
}
