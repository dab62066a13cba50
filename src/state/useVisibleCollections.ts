import { useMemo, useState } from 'react';
import { usePublished } from '../core/usePublished';
import { visibleCollectionItems } from '../library/collections/visibleCollectionItems';
import { withProviderNames } from '../library/collections/withProviderNames';
import type { CollectionItem } from '../library/collectionTypes';
import { isSameOrder } from '../library/customization/storedOrder';
import { profilesInScope } from '../library/scoping/libraryScope';
import type { IptvState } from './createIptvState';
import { createScopeFilter } from './createScopeFilter';
import { useRecordedPrograms } from './useRecordedPrograms';

/** The list that was given before, as long as the new one is equal. */
function useSameList(list: string[]): string[] {
  const [kept, keep] = useState(list);
  if (isSameOrder(kept, list)) return kept;
  keep(list);
  return list;
}

export type VisibleCollectionsSources = Pick<
  IptvState,
  'collections' | 'profiles' | 'access' | 'loadTopShelfEpgWindow'
>;

/** Favourites and watched items in scope and, while adult content is locked, without adult ones. */
export function useVisibleCollections(
  state: VisibleCollectionsSources,
  isAdultUnlocked: boolean,
  guides: unknown,
) {
  const { collections, profiles: controller } = state;
  const { favorites, recentlyWatched, adultKeys } = usePublished(collections.published);
  const { profiles, libraryScope } = usePublished(controller.published);
  const idsInScope = useSameList(profilesInScope(profiles, libraryScope).map(({ id }) => id));
  const ids = useSameList(profiles.map(({ id }) => id));
  const names = useSameList(profiles.map(({ name }) => name));
  const lockedKeys = isAdultUnlocked ? null : adultKeys;
  const show = useMemo(() => {
    const isInScope = createScopeFilter(idsInScope);
    const nameById = new Map(ids.map((id, index) => [id, names[index] ?? '']));
    return <T extends CollectionItem>(items: readonly T[]) =>
      withProviderNames(visibleCollectionItems(items, isInScope, lockedKeys), nameById);
  }, [lockedKeys, idsInScope, ids, names]);
  // Apart: what is watched changes every few seconds, and a guide of favourites would be read again each time.
  const shownFavorites = useMemo(() => show(favorites), [show, favorites]);
  const shownWatched = useMemo(() => show(recentlyWatched), [show, recentlyWatched]);
  const watched = useRecordedPrograms(shownWatched, state, guides);
  return useMemo(
    () => ({ ...collections, favorites: shownFavorites, recentlyWatched: watched }),
    [collections, shownFavorites, watched],
  );
}
