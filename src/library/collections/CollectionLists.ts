import { FAVORITES_STORAGE_KEY, RECENTLY_WATCHED_KEY } from '../../core/storage/storageKeys';
import type { FavoriteItem, RecentlyWatchedItem } from '../collectionTypes';
import type { LibraryCustomizationState } from '../customization/customizationTypes';
import type { LibraryCustomizationMutationHandle } from '../customization/LibraryCustomizationController';
import { isSameOrder } from '../customization/storedOrder';
import type { LibraryKey } from '../libraryTypes';
import { ControllerPersistence } from '../persistence/ControllerPersistence';
import { runOptimisticMutation } from '../persistence/runOptimisticMutation';
import { applyFavoriteOrder } from './favorites';
import { COLLECTIONS_SNAPSHOT_KEY, writeCollectionPersistence } from './writeCollectionPersistence';

/** What the favourites need of the owner of the customisation, which keeps their order. */
export interface FavoriteOrderOwner {
  libraryCustomizationRef: { readonly current: LibraryCustomizationState };
  beginLibraryCustomizationMutation(): LibraryCustomizationMutationHandle;
  invalidateLibrary(includeCatalog?: boolean): number;
  getLibraryRevision(): number;
  /** False until the stored record is read, and while others write it. */
  isActive(): boolean;
}

export interface Lists {
  favorites: FavoriteItem[];
  recentlyWatched: RecentlyWatchedItem[];
}

export interface ListChange {
  /** The lists that the change may touch. */
  lists: readonly (keyof Lists)[];
  /** A list given back as it is has not changed. */
  update: (current: Lists) => Partial<Lists>;
  /** For the user, should the change not be stored. */
  message: string;
  favoriteOrder?: LibraryKey[];
  /** Throws when the change is no longer wanted, also right before the write. */
  guard?: () => void;
}

interface Collections extends Lists {
  /** Only when the favourite order changes with the lists. */
  libraryCustomization?: LibraryCustomizationState;
}

interface Mutation {
  lists: ListChange['lists'];
  generation: number;
  customization?: LibraryCustomizationMutationHandle;
}

const STORAGE_KEYS = { favorites: FAVORITES_STORAGE_KEY, recentlyWatched: RECENTLY_WATCHED_KEY } as const;

/**
 * The two lists as they are shown, and as they are stored. A change shows at once; should its write fail, the
 * lists return to what is stored. Where the user has ordered the favourites, the order changes with them.
 */
export class CollectionLists {
  readonly favoritesRef: { current: FavoriteItem[] } = { current: [] };
  readonly recentlyWatchedRef: { current: RecentlyWatchedItem[] } = { current: [] };
  readonly persistence = new ControllerPersistence(writeCollectionPersistence);

  readonly #customization: FavoriteOrderOwner;
  readonly #onPublished: () => void;
  readonly #onWriteFailed: (message: string, error: unknown) => void;
  #stored: Lists = { favorites: [], recentlyWatched: [] };
  /** The newest change of each list: an older one that fails must not take it back. */
  #latest: { [list in keyof Lists]?: Mutation } = {};

  constructor(
    customization: FavoriteOrderOwner,
    onPublished: () => void,
    onWriteFailed: (message: string, error: unknown) => void,
  ) {
    this.#customization = customization;
    this.#onPublished = onPublished;
    this.#onWriteFailed = onWriteFailed;
  }

  async change(change: ListChange): Promise<void> {
    change.guard?.();
    if (!this.persistence.isActive) return;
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
      isCurrent: (mutation) => this.#ownedLists(mutation).length > 0,
      readRollback: ({ customization }) => ({
        ...this.#stored,
        libraryCustomization: customization?.rollback,
      }),
      onPersisted: (stored, mutation) => {
        if (mutation.generation !== this.persistence.generation) return;
        for (const list of mutation.lists) this.#stored = { ...this.#stored, [list]: stored[list] };
        if (stored.libraryCustomization) mutation.customization?.confirm(stored.libraryCustomization);
      },
    });
  }

  /** Takes over lists that are stored already. */
  adopt(lists: Partial<Lists>): void {
    this.#stored = { ...this.#stored, ...lists };
    this.favoritesRef.current = lists.favorites ?? this.favoritesRef.current;
    this.recentlyWatchedRef.current = lists.recentlyWatched ?? this.recentlyWatchedRef.current;
    this.#onPublished();
  }

  #computeNext(current: Collections, { lists, update, favoriteOrder }: ListChange): Collections {
    const next: Collections = { ...current, ...update(current) };
    const customization = this.#customization.libraryCustomizationRef.current;
    const order = favoriteOrder ?? (lists.includes('favorites') && this.#followingOrder(next.favorites));
    if (order && !isSameOrder(customization.favoriteOrder, order)) {
      next.libraryCustomization = { ...customization, favoriteOrder: order };
      return next;
    }
    return lists.every((list) => next[list] === current[list]) ? current : next;
  }

  #followingOrder(favorites: readonly FavoriteItem[]): LibraryKey[] | undefined {
    const { favoriteOrder } = this.#customization.libraryCustomizationRef.current;
    return favoriteOrder && applyFavoriteOrder(favorites, favoriteOrder).map(({ libraryKey }) => libraryKey);
  }

  #begin(lists: ListChange['lists'], changesOrder: boolean): Mutation {
    const mutation: Mutation = {
      lists,
      generation: this.persistence.generation,
      customization: changesOrder ? this.#customization.beginLibraryCustomizationMutation() : undefined,
    };
    for (const list of lists) this.#latest[list] = mutation;
    return mutation;
  }

  /** What the change may still show. Changes that others overtake keep what they have shown. */
  #ownedLists(mutation: Mutation): (keyof Lists)[] {
    if (mutation.generation !== this.persistence.generation) return [];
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
      this.#customization.invalidateLibrary(false);
    }
    this.#onPublished();
  }

  async #persist(next: Collections, { lists, message, guard }: ListChange): Promise<void> {
    const [list, ...others] = lists;
    const isSingle = list && others.length === 0 && !next.libraryCustomization;
    const [key, value] = isSingle ? [STORAGE_KEYS[list], next[list]] : [COLLECTIONS_SNAPSHOT_KEY, next];
    try {
      await this.persistence.enqueue(key, JSON.stringify(value), guard);
    } catch (error) {
      this.#onWriteFailed(message, error);
      throw error;
    }
  }
}
