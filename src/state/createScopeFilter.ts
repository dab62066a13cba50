import type { CollectionItem } from '../library/collectionTypes';

/** Tells which favourites and watched items belong to the profiles in scope. Without any, none is left out. */
export function createScopeFilter(profileIdsInScope: readonly string[]): (item: CollectionItem) => boolean {
  return ({ providerId }) => profileIdsInScope.length === 0 || profileIdsInScope.includes(providerId);
}
