import type { M3UIdentityAlias } from '../libraryTypes';
import { type AliasScope, aliasKey } from './resolveM3UIdentityAliasChains';

// The categories of a playlist go with its items, and so they stand among their aliases, under ids that no item has: those
// of playlist items begin with "m3u:".
const CATEGORY = 'category:';
const LOCK = 'lock:';
const OPEN = 'open:';

/** A category that has gone or, as the new id, one that stands in its place. */
export const idOfMovedCategory = (categoryId: string): string => CATEGORY + categoryId;

/** As the new id, a category that is locked if all are of which this is said. */
export const idOfLockedCategory = (categoryId: string): string => LOCK + categoryId;

/** As the new id, an item that stands where the lock of the category holds now, and has never been in it. */
export const idOfOpenItem = (itemId: string): string => OPEN + itemId;

/** As the new id: the name of the category stands for something else now. */
export const OUTDATED_CATEGORY = 'outdated:';

const isCategoryAlias = ({ oldItemId }: M3UIdentityAlias): boolean => oldItemId.startsWith(CATEGORY);

export const categoryOfMovedId = (id: string): string | undefined =>
  id.startsWith(CATEGORY) ? id.slice(CATEGORY.length) : undefined;

/** What became of one category. */
export interface CategoryMove {
  categoryId: string;
  /** These stand in its place. */
  heirs: string[];
  /** These have parts of it, and are locked if all are that they have parts of. */
  partedCategoryIds: string[];
  /** If it was locked, so are these items, wherever they are now, … */
  leftItemIds: string[];
  /** … and these are not, though its lock holds where they are. */
  strangeItemIds: string[];
  isOutdated: boolean;
}

function noteMove(move: CategoryMove, newId: string): void {
  const heir = categoryOfMovedId(newId);
  if (heir !== undefined) move.heirs.push(heir);
  else if (newId.startsWith(LOCK)) move.partedCategoryIds.push(newId.slice(LOCK.length));
  else if (newId.startsWith(OPEN)) move.strangeItemIds.push(newId.slice(OPEN.length));
  else if (newId === OUTDATED_CATEGORY) move.isOutdated = true;
  else move.leftItemIds.push(newId);
}

/** In the order in which they went. */
export function readCategoryMoves(aliases: readonly M3UIdentityAlias[], scope: AliasScope): CategoryMove[] {
  const moves = new Map<string, CategoryMove>();
  for (const { oldItemId, newItemId, providerId, section } of aliases) {
    const categoryId = categoryOfMovedId(oldItemId);
    if (categoryId === undefined || providerId !== scope.providerId || section !== scope.section) continue;
    const move = moves.get(categoryId) ?? {
      categoryId,
      heirs: [],
      partedCategoryIds: [],
      leftItemIds: [],
      strangeItemIds: [],
      isOutdated: false,
    };
    moves.set(categoryId, move);
    noteMove(move, newItemId);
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
