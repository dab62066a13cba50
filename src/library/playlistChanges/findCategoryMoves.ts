/** How many items of a category stand in which one now. */
export interface CategoryFlow {
  former: string;
  latter: string;
  items: number;
}

export interface CategoryMoves<Flow> {
  /** The new category stands in the place of the former one, which is gone. */
  heirs: Flow[];
  /** The items have left their category: each keeps its lock by itself. */
  leavers: Flow[];
  /** The new category is made of parts of others: it is locked if all of these are. */
  parts: Flow[];
  /** These items stand where the lock of a category holds that they never were in. */
  strangers: { lockedWith: string; flow: Flow }[];
  /** Its name stands for something else now. */
  outdated: string[];
}

/** Items without a group are filed under it: what was said of some of them says nothing of others. */
export const NO_GROUP = 'Unknown';

function sumBy<Flow extends CategoryFlow>(flows: readonly Flow[], side: 'former' | 'latter') {
  const sums = new Map<string, number>();
  for (const flow of flows) sums.set(flow[side], (sums.get(flow[side]) ?? 0) + flow.items);
  return (categoryId: string) => sums.get(categoryId) ?? 0;
}

const isMost = (items: number, size = 0) => items * 2 > size;

function hasNoGroups(sizes: ReadonlyMap<string, number>): boolean {
  const items = [...sizes.values()].reduce((sum, size) => sum + size, 0);
  return isMost(sizes.get(NO_GROUP) ?? 0, items);
}

/**
 * Playlists have no lasting ids for their groups either: a renamed one is a new one, to which the items of the former have
 * gone. The sizes are those of all categories, before and after.
 */
export function findCategoryMoves<Flow extends CategoryFlow>(
  flows: readonly Flow[],
  formerSizes: ReadonlyMap<string, number>,
  latterSizes: ReadonlyMap<string, number>,
): CategoryMoves<Flow> {
  const moved = flows.filter(({ former, latter }) => former !== latter);
  const [leftOf, comeTo] = [sumBy(moved, 'former'), sumBy(moved, 'latter')];

  const heirs = moved.filter(
    ({ former, latter, items }) =>
      !latterSizes.has(former) &&
      !formerSizes.has(latter) &&
      former !== NO_GROUP &&
      latter !== NO_GROUP &&
      // One that has lost nearly all of its items may come back with them, and must find what was said of it.
      isMost(leftOf(former), formerSizes.get(former)) &&
      isMost(items, comeTo(latter)),
  );
  const formerOfHeir = new Map(heirs.map(({ former, latter }) => [latter, former]));
  const hasSwappedName = (categoryId: string) =>
    isMost(leftOf(categoryId), formerSizes.get(categoryId)) &&
    isMost(comeTo(categoryId), latterSizes.get(categoryId));

  const moves: CategoryMoves<Flow> = { heirs, leavers: [], parts: [], strangers: [], outdated: [] };
  for (const flow of moved) {
    const { former, latter } = flow;
    const formerOfLatter = formerOfHeir.get(latter);
    if (former === formerOfLatter) continue;
    moves.leavers.push(flow);
    if (formerOfLatter !== undefined) moves.strangers.push({ lockedWith: formerOfLatter, flow });
    else if (!formerSizes.has(latter) && latter !== NO_GROUP) moves.parts.push(flow);
    else if (hasSwappedName(latter)) moves.strangers.push({ lockedWith: latter, flow });
  }
  if (hasNoGroups(latterSizes) && !hasNoGroups(formerSizes)) {
    moves.leavers.push(...flows.filter(({ former, latter }) => former === latter && latter === NO_GROUP));
    moves.outdated.push(NO_GROUP);
  }
  return moves;
}
