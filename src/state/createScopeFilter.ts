import type { CollectionItem } from '../library/collectionTypes';
import { getScopedProviderId } from '../library/keys/itemIdentity';

/** Tells which favourites and watched items belong to the profiles in scope. Without any, none is left out. */
export function createScopeFilter(
  profileIdsInScope: readonly string[],
  currentProfileId: string | undefined,
): (item: CollectionItem) => boolean {
  return (item) =>
    profileIdsInScope.length === 0 ||
    profileIdsInScope.includes(getScopedProviderId(item, currentProfileId) ?? '');
}
