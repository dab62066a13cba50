/** How many items of a category stand in which one now. */
export interface CategoryFlow {
  former: string;
  latter: string;
  items: number;
}

export interface CategoryMoves<Flow> {
  /** The new category stands in the place of the former one, which is gone. */
  heirs: Flow[];
  /** The latter category is locked if the former one was. */
  locks: Flow[];
  /** Too few for their new category to be locked with them: each keeps its lock by itself. */
  strays: Flow[];
}

/** A lock that comes with some of its items, and fewer than this of the latter category, would shut what nobody has locked. */
const SHARE_THAT_LOCKS = 1 / 4;

function sumBy<Flow extends CategoryFlow>(flows: readonly Flow[], side: 'former' | 'latter') {
  const sums = new Map<string, number>();
  for (const flow of flows) sums.set(flow[side], (sums.get(flow[side]) ?? 0) + flow.items);
  return (flow: Flow) => sums.get(flow[side])!;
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
  const [leftOf, knownIn] = [sumBy(flows, 'former'), sumBy(flows, 'latter')];
  const moves: CategoryMoves<Flow> = { heirs: [], locks: [], strays: [] };
  for (const flow of flows) {
    const isGone = !latterSizes.has(flow.former);
    const isNew = !formerSizes.has(flow.latter);
    // Where both are there as before, their provider has sorted single items anew.
    if (!isGone && !isNew) continue;
    const share = flow.items / knownIn(flow);
    const formerSize = formerSizes.get(flow.former) ?? 0;
    // One that has lost nearly all of its items may come back with them, and must find what was said of it.
    const isRenamed = isGone && isNew && leftOf(flow) * 2 > formerSize;
    // Two have become one, and what comes to the locked one next would be open in a larger one that is not.
    const isMerged = isGone && flow.items * 2 > formerSize;
    if (share < SHARE_THAT_LOCKS && !isMerged) moves.strays.push(flow);
    else if (isRenamed && share > 1 / 2) moves.heirs.push(flow);
    else moves.locks.push(flow);
  }
  return moves;
}
