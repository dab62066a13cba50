import type { AliasScope } from './AliasChains';
import { append, CategoryMoves } from './CategoryMoves';
import type { CategoryMove } from './PlaylistChange';

/** How many items of a category stand in which one now. */
export interface CategoryFlow {
  former: string;
  latter: string;
  items: number;
}

/** The number of items in each category, before and after. */
export interface CategorySizes {
  former: ReadonlyMap<string, number>;
  latter: ReadonlyMap<string, number>;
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
 * gone. Only the items of those flows are listed that say something of single items. Those that have `returned` after
 * earlier lists tell nothing of their groups, but what becomes of themselves.
 */
export async function findCategoryMoves<Flow extends CategoryFlow>(
  scope: AliasScope,
  flows: readonly Flow[],
  { former: formerSizes, latter: latterSizes }: CategorySizes,
  listItems: (flow: Flow) => Promise<string[]>,
  returned: readonly Flow[],
): Promise<CategoryMove[]> {
  const moved = flows.filter(({ former, latter }) => former !== latter);
  const [leftOf, comeTo] = [sumBy(moved, 'former'), sumBy(moved, 'latter')];
  const isNew = (categoryId: string) => !formerSizes.has(categoryId) && categoryId !== NO_GROUP;
  const isHeir = ({ former, latter, items }: Flow) =>
    !latterSizes.has(former) &&
    former !== NO_GROUP &&
    isNew(latter) &&
    // One that has lost nearly all of its items may come back with them, and must find what was said of it.
    isMost(leftOf(former), formerSizes.get(former)) &&
    isMost(items, comeTo(latter));
  const hasSwappedName = (categoryId: string) =>
    isMost(leftOf(categoryId), formerSizes.get(categoryId)) &&
    isMost(comeTo(categoryId), latterSizes.get(categoryId));

  const moves = new CategoryMoves();
  const moveOf = (categoryId: string) => moves.of(scope, categoryId);
  const formerOfHeir = new Map<string, string>();
  for (const { former, latter } of moved.filter(isHeir)) {
    moveOf(former).heirs.push(latter);
    formerOfHeir.set(latter, former);
  }
  for (const flow of [...moved, ...returned]) {
    const { former, latter } = flow;
    const formerOfLatter = formerOfHeir.get(latter);
    if (former === formerOfLatter) continue;
    const itemIds = await listItems(flow);
    append(moveOf(former).leftItemIds, itemIds);
    if (formerOfLatter !== undefined) append(moveOf(formerOfLatter).strangeItemIds, itemIds);
    else if (isNew(latter)) moveOf(former).partedCategoryIds.push(latter);
    else if (hasSwappedName(latter)) append(moveOf(latter).strangeItemIds, itemIds);
  }
  if (hasNoGroups(latterSizes) && !hasNoGroups(formerSizes)) {
    const move = moveOf(NO_GROUP);
    move.isOutdated = true;
    const lasting = flows.find(({ former, latter }) => former === NO_GROUP && latter === NO_GROUP);
    if (lasting) append(move.leftItemIds, await listItems(lasting));
  }
  return moves.list();
}
