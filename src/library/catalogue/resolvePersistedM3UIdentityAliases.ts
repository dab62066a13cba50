import type { SqlDatabase } from '../../native/sqlEngine';
import { sectionOfKind } from '../keys/librarySection';
import type { M3UIdentityAlias } from '../libraryTypes';
import {
  idOfLockedCategory,
  idOfMovedCategory,
  idOfOpenItem,
  OUTDATED_CATEGORY,
} from '../playlistChanges/categoryAliases';
import {
  type CategoryFlow,
  type CategoryMoves,
  findCategoryMoves,
  NO_GROUP,
} from '../playlistChanges/findCategoryMoves';
import { matchKnownItems } from '../playlistChanges/matchKnownItems';
import {
  countByCategory,
  countLastingItems,
  type KnownItemsByKind,
  type ListVersions,
  listLastingItems,
  readGoneItems,
  readNewItems,
} from './m3uIdentityLists';

type Move = readonly [oldId: string, newId: string];

/** The items that went from one category to another, or stayed in it. */
interface Flow extends CategoryFlow {
  newItemIds: string[];
}

class Flows {
  readonly #flows = new Map<string, Flow>();

  add(former: string, latter: string, items: number, newItemId?: string): void {
    if (!former || !latter) return;
    const key = `${former}\n${latter}`;
    const flow = this.#flows.get(key) ?? { former, latter, items: 0, newItemIds: [] };
    flow.items += items;
    if (newItemId !== undefined && (former !== latter || latter === NO_GROUP))
      flow.newItemIds.push(newItemId);
    this.#flows.set(key, flow);
  }

  list = (): Flow[] => [...this.#flows.values()];
}

function matchItems(former: KnownItemsByKind, latter: KnownItemsByKind, flows: Flows): Move[] {
  const moves: Move[] = [];
  for (const kind of ['item', 'episode'] as const) {
    const [before, after] = [former[kind], latter[kind]];
    for (const [oldItem, newItem] of matchKnownItems(before, after)) {
      const newId = after.ids[newItem]!;
      moves.push([before.ids[oldItem]!, newId]);
      if (kind === 'item') flows.add(before.categoryIds[oldItem]!, after.categoryIds[newItem]!, 1, newId);
    }
  }
  return moves;
}

async function* categoryMoves(
  { heirs, leavers, parts, strangers, outdated }: CategoryMoves<Flow>,
  listItems: (flow: Flow) => Promise<string[]>,
): AsyncGenerator<Move> {
  for (const { former, latter } of heirs) yield [idOfMovedCategory(former), idOfMovedCategory(latter)];
  for (const { former, latter } of parts) yield [idOfMovedCategory(former), idOfLockedCategory(latter)];
  for (const flow of leavers) {
    for (const itemId of await listItems(flow)) yield [idOfMovedCategory(flow.former), itemId];
  }
  for (const { lockedWith, flow } of strangers) {
    for (const itemId of await listItems(flow)) yield [idOfMovedCategory(lockedWith), idOfOpenItem(itemId)];
  }
  for (const categoryId of outdated) yield [idOfMovedCategory(categoryId), OUTDATED_CATEGORY];
}

/**
 * From the ids of a provider's published items to those that a session has staged for the same items; and the same for
 * their categories.
 */
export async function resolvePersistedM3UIdentityAliases(
  db: SqlDatabase,
  list: ListVersions,
): Promise<M3UIdentityAlias[]> {
  const { former, latter } = await countByCategory(db, list);
  const flows = new Flows();
  const gone = await readGoneItems(db, list);
  const hasGone = gone.item.ids.length + gone.episode.ids.length > 0;
  const moves = hasGone ? matchItems(gone, await readNewItems(db, list), flows) : [];
  const hasSameNames = former.size === latter.size && [...former.keys()].every((id) => latter.has(id));
  const isSame = hasSameNames && flows.list().every((flow) => flow.former === flow.latter);
  if (former.size > 0 && !isSame) {
    for (const flow of await countLastingItems(db, list)) flows.add(flow.former, flow.latter, flow.items);
    const listItems = async (flow: Flow) =>
      flow.newItemIds.length < flow.items
        ? [...flow.newItemIds, ...(await listLastingItems(db, list, flow))]
        : flow.newItemIds;
    const ofCategories = findCategoryMoves(flows.list(), former, latter);
    for await (const move of categoryMoves(ofCategories, listItems)) moves.push(move);
  }
  const [providerId, section] = [list.providerId, sectionOfKind(list.kind)];
  return moves.map(([oldItemId, newItemId]) => ({ providerId, section, oldItemId, newItemId }));
}
