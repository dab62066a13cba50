import type { SqlDatabase } from '../../native/sqlEngine';
import { idOfLockedCategory, idOfMovedCategory } from '../identityMigration/categoryAliases';
import { sectionOfKind } from '../keys/librarySection';
import type { M3UIdentityAlias } from '../libraryTypes';
import { type CategoryFlow, type CategoryMoves, findCategoryMoves } from './findCategoryMoves';
import {
  countByCategory,
  countLastingItems,
  type KnownItemsByKind,
  type ListVersions,
  readGoneItems,
  readNewItems,
} from './m3uIdentityLists';
import { matchKnownItems } from './matchKnownItems';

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
    if (newItemId !== undefined && former !== latter) flow.newItemIds.push(newItemId);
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

function* categoryMoves({ heirs, locks, strays }: CategoryMoves<Flow>): Generator<Move> {
  for (const { former, latter } of heirs) yield [idOfMovedCategory(former), idOfMovedCategory(latter)];
  for (const { former, latter } of locks) yield [idOfMovedCategory(former), idOfLockedCategory(latter)];
  for (const { former, newItemIds } of strays) {
    for (const itemId of newItemIds) yield [idOfMovedCategory(former), itemId];
  }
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
  const isSame = former.size === latter.size && [...former.keys()].every((id) => latter.has(id));
  if (former.size > 0 && !isSame) {
    for (const flow of await countLastingItems(db, list)) flows.add(flow.former, flow.latter, flow.items);
    for (const move of categoryMoves(findCategoryMoves(flows.list(), former, latter))) moves.push(move);
  }
  const [providerId, section] = [list.providerId, sectionOfKind(list.kind)];
  return moves.map(([oldItemId, newItemId]) => ({ providerId, section, oldItemId, newItemId }));
}
