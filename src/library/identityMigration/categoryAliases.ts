import type { M3UIdentityAlias } from '../libraryTypes';
import { type AliasScope, aliasKey } from './resolveM3UIdentityAliasChains';

// The categories of a playlist go with its items, and so they stand among their aliases, under ids that no item has: those
// of playlist items begin with "m3u:".
const CATEGORY = 'category:';
const LOCK = 'lock:';

/** A category that has gone or, as the new id, one that stands in its place. */
export const idOfMovedCategory = (categoryId: string): string => CATEGORY + categoryId;

/** As the new id, a category that only takes over the lock of the former one. */
export const idOfLockedCategory = (categoryId: string): string => LOCK + categoryId;

const isCategoryAlias = ({ oldItemId }: M3UIdentityAlias): boolean => oldItemId.startsWith(CATEGORY);

export const categoryOfMovedId = (id: string): string | undefined =>
  id.startsWith(CATEGORY) ? id.slice(CATEGORY.length) : undefined;

/** What became of one category. */
export interface CategoryMove {
  categoryId: string;
  /** These stand in its place. */
  heirs: string[];
  /** If it was locked, so are these and … */
  lockedCategoryIds: string[];
  /** … these items, which went to categories that are not. */
  lockedItemIds: string[];
}

/** In the order in which they went. */
export function readCategoryMoves(aliases: readonly M3UIdentityAlias[], scope: AliasScope): CategoryMove[] {
  const moves = new Map<string, CategoryMove>();
  for (const alias of aliases) {
    const { oldItemId, newItemId, providerId, section } = alias;
    const categoryId = categoryOfMovedId(oldItemId);
    if (categoryId === undefined || providerId !== scope.providerId || section !== scope.section) continue;
    const move = moves.get(categoryId) ?? {
      categoryId,
      heirs: [],
      lockedCategoryIds: [],
      lockedItemIds: [],
    };
    moves.set(categoryId, move);
    const heir = categoryOfMovedId(newItemId);
    if (heir !== undefined) move.heirs.push(heir);
    else if (newItemId.startsWith(LOCK)) move.lockedCategoryIds.push(newItemId.slice(LOCK.length));
    else move.lockedItemIds.push(newItemId);
  }
  return [...moves.values()];
}

/** Of a category that was split, a favourite knows the first part. The others are as much locked as that one. */
export function keepOneHeir(aliases: readonly M3UIdentityAlias[]): M3UIdentityAlias[] {
  const moved = new Set<string>();
  return aliases.filter((alias) => {
    if (!isCategoryAlias(alias)) return true;
    const key = aliasKey(alias, alias.oldItemId);
    const isFirst = categoryOfMovedId(alias.newItemId) !== undefined && !moved.has(key);
    if (isFirst) moved.add(key);
    return isFirst;
  });
}
