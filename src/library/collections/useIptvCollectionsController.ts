import { useEffect, useMemo, useRef, useState, useSyncExternalStore } from 'react';
import type { ProviderProfile } from '../../core/providerProfile';
import type { AsyncMutationQueue } from '../../core/timing/createAsyncMutationQueue';
import type { CollectionItem } from '../collectionTypes';
import { FavoritesPageEditor } from '../editor/FavoritesPageEditor';
import type { FavoriteOrderOwner } from './CollectionLists';
import { CollectionsController } from './CollectionsController';
import { visibleCollectionItems } from './visibleCollectionItems';

export interface CollectionsControllerOptions {
  currentProfileRef: { readonly current: ProviderProfile | null | undefined };
  shouldHideAdultLibraryItems: boolean;
  isCollectionItemInVisibleScope: (item: CollectionItem) => boolean;
  resolveCollectionItemAdultFlag: (item: CollectionItem) => Promise<boolean>;
  isFavoriteHidden?: (item: CollectionItem) => Promise<boolean>;
  onPersistenceError: (message: string) => void;
  runProviderMutation: AsyncMutationQueue;
  customization: FavoriteOrderOwner;
}

/** The latest options count, also for work that began under earlier ones. */
function createControllers(options: { readonly current: CollectionsControllerOptions }) {
  const services = {
    getCurrentProfileId: () => options.current.currentProfileRef.current?.id,
    isAdultLocked: () => options.current.shouldHideAdultLibraryItems,
    resolveCollectionItemAdultFlag: (item: CollectionItem) =>
      options.current.resolveCollectionItemAdultFlag(item),
    onPersistenceError: (message: string) => options.current.onPersistenceError(message),
    runProviderMutation: options.current.runProviderMutation,
    customization: options.current.customization,
  };
  const collections = new CollectionsController(services);
  const favoriteEditor = new FavoritesPageEditor({
    ...services,
    collections,
    isCollectionItemInVisibleScope: (item) => options.current.isCollectionItemInVisibleScope(item),
    isFavoriteHidden: async (item) => (await options.current.isFavoriteHidden?.(item)) ?? false,
  });
  return { collections, favoriteEditor };
}

export function useIptvCollectionsController(options: CollectionsControllerOptions) {
  const latestOptions = useRef(options);
  latestOptions.current = options;
  const [{ collections, favoriteEditor }] = useState(() => createControllers(latestOptions));
  const { favorites, recentlyWatched, adultKeys } = useSyncExternalStore(
    collections.published.subscribe,
    collections.published.get,
  );

  useEffect(() => {
    collections.mount();
    return () => collections.unmount();
  }, [collections]);

  const { shouldHideAdultLibraryItems, resolveCollectionItemAdultFlag, isCollectionItemInVisibleScope } =
    options;
  // biome-ignore lint/correctness/useExhaustiveDependencies: a change of these may change the answers.
  useEffect(() => {
    void collections.refreshAdultFlags();
  }, [collections, shouldHideAdultLibraryItems, resolveCollectionItemAdultFlag]);

  const lockedKeys = shouldHideAdultLibraryItems ? adultKeys : null;
  const visibleFavorites = useMemo(
    () => visibleCollectionItems(favorites, isCollectionItemInVisibleScope, lockedKeys),
    [favorites, isCollectionItemInVisibleScope, lockedKeys],
  );
  const visibleRecentlyWatched = useMemo(
    () => visibleCollectionItems(recentlyWatched, isCollectionItemInVisibleScope, lockedKeys),
    [recentlyWatched, isCollectionItemInVisibleScope, lockedKeys],
  );
  return useMemo(
    () => ({
      ...collections,
      favoriteEditor,
      favorites,
      recentlyWatched,
      visibleFavorites,
      visibleRecentlyWatched,
    }),
    [collections, favoriteEditor, favorites, recentlyWatched, visibleFavorites, visibleRecentlyWatched],
  );
}
