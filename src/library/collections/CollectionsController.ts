import { AsyncStorage } from '../../core/asyncStorage';
import type { AsyncMutationQueue } from '../../core/createAsyncMutationQueue';
import { logger } from '../../core/logger';
import { FAVORITES_STORAGE_KEY, RECENTLY_WATCHED_KEY } from '../../core/storageKeys';
import { clock } from '../../native/clock';
import type { CollectionItem, FavoriteItem, RecentlyWatchedItem } from '../collectionTypes';
import type { LibraryCustomizationState } from '../customization/customizationTypes';
import type { LibraryCustomizationMutationHandle } from '../customization/LibraryCustomizationController';
import { isSameOrder } from '../customization/storedOrder';
import { parseLibraryKey } from '../keys/libraryKey';
import type { LibraryKey } from '../libraryTypes';
import { ControllerPersistence } from '../persistence/ControllerPersistence';
import { runOptimisticMutation } from '../persistence/runOptimisticMutation';
import { createPublishedValue } from '../publishedValue';
import {
  addFavoriteToCollection,
  applyFavoriteOrder,
  normalizeFavoriteCollection,
  removeFavoriteFromCollection,
} from './favorites';
import { type Draft, normalizeCollectionItem } from './normalizeCollectionItem';
import {
  normalizeRecentlyWatchedCollection,
  recentlyWatchedMatchesLibraryKey,
  updateRecentlyWatchedPlaybackPosition,
  upsertRecentlyWatchedItem,
} from './recentlyWatched';
import { restoreRecentlyWatchedSources } from './recentlyWatchedSources';
import { COLLECTIONS_SNAPSHOT_KEY, writeCollectionPersistence } from './writeCollectionPersistence';

export interface PublishedCollections {
  favorites: FavoriteItem[];
  recentlyWatched: RecentlyWatchedItem[];
  /** The entries that were found to be adult; empty while adult content is unlocked. */
  adultKeys: ReadonlySet<LibraryKey>;
}

/** What the favourites need of the owner of the customisation, which keeps their order. */
export interface FavoriteOrderOwner {
  libraryCustomizationRef: { readonly current: LibraryCustomizationState };
  beginLibraryCustomizationMutation(): LibraryCustomizationMutationHandle;
  invalidateLibrary(includeCatalog?: boolean): number;
  getLibraryRevision(): number;
}

export interface CollectionsServices {
  getCurrentProfileId(): string | undefined;
  isAdultLocked(): boolean;
  resolveCollectionItemAdultFlag(item: CollectionItem): Promise<boolean>;
  onPersistenceError(message: string): void;
  runProviderMutation: AsyncMutationQueue;
  customization: FavoriteOrderOwner;
}

interface Lists {
  favorites: FavoriteItem[];
  recentlyWatched: RecentlyWatchedItem[];
}

interface Collections extends Lists {
  /** Only when the favourite order changes with the lists. */
  libraryCustomization?: LibraryCustomizationState;
}

interface ListChange {
  /** The lists that the change may touch. */
  lists: readonly (keyof Lists)[];
  /** A list given back as it is has not changed. */
  update: (current: Lists) => Partial<Lists>;
  /** For the user, should the change not be stored. */
  message: string;
  favoriteOrder?: LibraryKey[];
  guard?: () => void;
}

interface Mutation {
  lists: ListChange['lists'];
  generation: number;
  customization?: LibraryCustomizationMutationHandle;
}

const STORED_LISTS = {
  favorites: {
    key: FAVORITES_STORAGE_KEY,
    notAList: 'favorites payload is not an array',
    corrupted: 'Favorites data corrupted, cleaning up...',
    notRemoved: 'Failed to remove corrupted favorites',
  },
  recentlyWatched: {
    key: RECENTLY_WATCHED_KEY,
    notAList: 'recently watched payload is not an array',
    corrupted: 'Recently watched data corrupted, cleaning up...',
    notRemoved: 'Failed to remove corrupted recently watched data',
  },
} as const;

/** Owns favourites and recently watched items: shows every change at once, then stores it. */
export class CollectionsController {
  readonly published = createPublishedValue<PublishedCollections>({
    favorites: [],
    recentlyWatched: [],
    adultKeys: new Set(),
  });
  /** The latest lists, for readers that cannot wait for a screen to update. */
  readonly favoritesRef: { current: FavoriteItem[] } = { current: [] };
  readonly recentlyWatchedRef: { current: RecentlyWatchedItem[] } = { current: [] };

  readonly #services: CollectionsServices;
  readonly #persistence = new ControllerPersistence(writeCollectionPersistence);
  #persisted: Lists = { favorites: [], recentlyWatched: [] };
  /** The newest change of each list: an older one that fails must not take it back. */
  #latest: { [list in keyof Lists]?: Mutation } = {};
  #latestAdultScan = 0;

  constructor(services: CollectionsServices) {
    this.#services = services;
  }

  isActive(): boolean {
    return this.#persistence.isActive;
  }

  readonly isFavorite = (libraryKey: LibraryKey): boolean =>
    this.favoritesRef.current.some((favorite) => favorite.libraryKey === libraryKey);

  readonly addFavorite = (item: Draft<FavoriteItem>): Promise<void> =>
    this.#queuedInGeneration(() => {
      const favorite = normalizeCollectionItem(item, this.#services.getCurrentProfileId());
      return this.changeFavorites({
        update: (favorites) => addFavoriteToCollection(favorites, favorite),
        message: 'Error adding to favorites',
      });
    });

  readonly removeFavorite = (libraryKey: LibraryKey): Promise<void> =>
    this.#queuedInGeneration(() =>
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

  /** Without queueing. Where the user has ordered the favourites, the order follows the list. */
  changeFavorites(
    change: Omit<ListChange, 'lists' | 'update'> & { update: (favorites: FavoriteItem[]) => FavoriteItem[] },
  ): Promise<void> {
    return this.#change({
      ...change,
      lists: ['favorites'],
      update: ({ favorites }) => ({ favorites: change.update(favorites) }),
    });
  }

  /** Adult items are never recorded; whatever is known of them goes. */
  readonly addRecentlyWatched = (item: Draft<RecentlyWatchedItem>): Promise<void> =>
    this.#services.runProviderMutation(async () => {
      const { generation } = this.#persistence;
      const entry = normalizeCollectionItem(item, this.#services.getCurrentProfileId());
      const isAdult = await this.#isAdult(entry);
      if (generation !== this.#persistence.generation) return;
      if (isAdult) {
        await this.#removeWatched([entry.libraryKey], 'Error removing adult item from recently watched');
        return;
      }
      await this.#changeWatched(
        (entries) => upsertRecentlyWatchedItem(entries, entry),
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
          updateRecentlyWatchedPlaybackPosition(entries, libraryKey, position, duration, clock.now()),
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
      this.#change({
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
    if (favoritesJson) {
      this.#adopt({ favorites: await this.#read('favorites', favoritesJson, normalizeFavoriteCollection) });
    }
    if (recentlyWatchedJson) {
      const stored = await this.#read(
        'recentlyWatched',
        recentlyWatchedJson,
        normalizeRecentlyWatchedCollection,
      );
      this.#adopt({ recentlyWatched: await restoreRecentlyWatchedSources(stored) });
    }
  };

  /** From here to `finishCollectionsReset` the stored lists belong to the caller. */
  readonly suspendCollectionsPersistence = (): Promise<void> => {
    this.#latest = {};
    return this.#persistence.suspend();
  };

  /** Takes over what the caller has stored. */
  readonly publishPersistedCollections = (
    favorites: FavoriteItem[],
    recentlyWatched: RecentlyWatchedItem[],
  ): void => {
    const stored = {
      favorites: normalizeFavoriteCollection(favorites),
      recentlyWatched: normalizeRecentlyWatchedCollection(recentlyWatched),
    };
    this.#latest = {};
    this.#persistence.startGeneration();
    this.#services.customization.invalidateLibrary(false);
    this.#adopt(stored);
  };

  readonly clearCollectionsRuntime = (): Promise<void> => {
    const written = this.suspendCollectionsPersistence();
    this.#adopt({ favorites: [], recentlyWatched: [] });
    return written;
  };

  readonly finishCollectionsReset = (): void => this.#persistence.resume();

  mount(): void {
    this.#persistence.mount();
  }

  unmount(): void {
    this.#latest = {};
    this.#persistence.unmount();
  }

  /** To be called when adult content is locked or unlocked, or when items may be classified differently. */
  readonly refreshAdultFlags = async (): Promise<void> => {
    this.#latestAdultScan += 1;
    const scan = this.#latestAdultScan;
    const adultKeys = new Set<LibraryKey>();
    if (this.#services.isAdultLocked()) {
      for (const item of [...this.favoritesRef.current, ...this.recentlyWatchedRef.current]) {
        if (await this.#isAdult(item)) adultKeys.add(item.libraryKey);
        if (scan !== this.#latestAdultScan) return;
      }
    }
    const published = this.published.get();
    if (adultKeys.size === 0 && published.adultKeys.size === 0) return;
    this.published.set({ ...published, adultKeys });
    // Reported by then; the next scan tries again.
    await this.#removeWatched([...adultKeys], 'Error pruning adult recently watched items').catch(() => {});
  };

  async #isAdult(item: CollectionItem): Promise<boolean> {
    return item.isAdult === true || this.#services.resolveCollectionItemAdultFlag(item);
  }

  /** A change that waited behind a reset of all data no longer applies. */
  #queuedInGeneration(task: () => Promise<void>): Promise<void> {
    const { generation } = this.#persistence;
    return this.#services.runProviderMutation(async () => {
      if (generation === this.#persistence.generation) await task();
    });
  }

  #changeWatched(
    update: (entries: RecentlyWatchedItem[]) => RecentlyWatchedItem[],
    message: string,
  ): Promise<void> {
    return this.#change({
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

  async #change(change: ListChange): Promise<void> {
    change.guard?.();
    if (!this.#persistence.isActive) return;
    await runOptimisticMutation<Collections, Mutation>({
      readCurrent: () => ({
        favorites: this.favoritesRef.current,
        recentlyWatched: this.recentlyWatchedRef.current,
      }),
      computeNext: (current) => this.#computeNext(current, change),
      beginMutation: ({ libraryCustomization }) =>
        this.#begin(change.lists, libraryCustomization !== undefined),
      publish: (next, mutation) => this.#publish(next, mutation),
      persist: (next) => this.#persist(next, change),
      isCurrent: (mutation) => this.#persistence.isActive && this.#ownedLists(mutation).length > 0,
      readRollback: ({ customization }) => ({
        ...this.#persisted,
        libraryCustomization: customization?.rollback,
      }),
      onPersisted: (stored, mutation) => {
        if (mutation.generation !== this.#persistence.generation) return;
        for (const list of mutation.lists) this.#persisted = { ...this.#persisted, [list]: stored[list] };
        if (stored.libraryCustomization) mutation.customization?.confirm(stored.libraryCustomization);
      },
    });
  }

  #computeNext(current: Collections, { lists, update, favoriteOrder }: ListChange): Collections {
    const next: Collections = { ...current, ...update(current) };
    const customization = this.#services.customization.libraryCustomizationRef.current;
    const order = lists.includes('favorites')
      ? (favoriteOrder ??
        (customization.favoriteOrder &&
          applyFavoriteOrder(next.favorites, customization.favoriteOrder).map(
            ({ libraryKey }) => libraryKey,
          )))
      : undefined;
    if (order && !isSameOrder(customization.favoriteOrder, order)) {
      next.libraryCustomization = { ...customization, favoriteOrder: order };
      return next;
    }
    return lists.every((list) => next[list] === current[list]) ? current : next;
  }

  #begin(lists: ListChange['lists'], changesOrder: boolean): Mutation {
    const { customization } = this.#services;
    const mutation: Mutation = {
      lists,
      generation: this.#persistence.generation,
      customization: changesOrder ? customization.beginLibraryCustomizationMutation() : undefined,
    };
    for (const list of lists) this.#latest[list] = mutation;
    return mutation;
  }

  #ownedLists(mutation: Mutation): (keyof Lists)[] {
    return mutation.lists.filter((list) => this.#latest[list] === mutation);
  }

  #publish(next: Collections, mutation: Mutation): void {
    const owned = this.#ownedLists(mutation);
    if (owned.includes('favorites')) this.favoritesRef.current = next.favorites;
    if (owned.includes('recentlyWatched')) this.recentlyWatchedRef.current = next.recentlyWatched;
    // Open pages of the library editor must turn stale exactly once.
    if (next.libraryCustomization && mutation.customization?.isCurrent()) {
      mutation.customization.publish(next.libraryCustomization);
    } else if (owned.includes('favorites')) {
      this.#services.customization.invalidateLibrary(false);
    }
    this.#publishLists();
  }

  /** Takes over lists that are stored already. */
  #adopt(lists: Partial<Lists>): void {
    this.#persisted = { ...this.#persisted, ...lists };
    this.favoritesRef.current = lists.favorites ?? this.favoritesRef.current;
    this.recentlyWatchedRef.current = lists.recentlyWatched ?? this.recentlyWatchedRef.current;
    this.#publishLists();
  }

  #publishLists(): void {
    this.published.set({
      ...this.published.get(),
      favorites: this.favoritesRef.current,
      recentlyWatched: this.recentlyWatchedRef.current,
    });
    void this.refreshAdultFlags();
  }

  async #persist(next: Collections, { lists, message, guard }: ListChange): Promise<void> {
    const [onlyList] = lists;
    const isSnapshot = lists.length > 1 || !onlyList || next.libraryCustomization !== undefined;
    const [key, value] = isSnapshot
      ? [COLLECTIONS_SNAPSHOT_KEY, next]
      : [STORED_LISTS[onlyList].key, next[onlyList]];
    try {
      await this.#persistence.enqueue(key, JSON.stringify(value), guard);
    } catch (error) {
      this.#report(message, error);
      throw error;
    }
  }

  #report(message: string, error: unknown): void {
    logger.error(message, error);
    if (this.#persistence.isMounted) this.#services.onPersistenceError(message);
  }

  async #read<T>(list: keyof Lists, text: string, normalize: (stored: T[]) => T[]): Promise<T[]> {
    const { key, notAList, corrupted, notRemoved } = STORED_LISTS[list];
    try {
      const stored = JSON.parse(text);
      if (!Array.isArray(stored)) throw new Error(notAList);
      return normalize(stored);
    } catch (error) {
      logger.error(corrupted, error);
      await AsyncStorage.removeItem(key).catch((failure) => this.#report(notRemoved, failure));
      return [];
    }
  }
}
