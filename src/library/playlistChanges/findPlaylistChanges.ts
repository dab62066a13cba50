import type { M3UIdentityAlias } from '../libraryTypes';
import type { AliasScope } from './AliasChains';
import { type CategoryFlow, type CategorySizes, findCategoryMoves, NO_GROUP } from './findCategoryMoves';
import type { KnownItems } from './KnownItems';
import { matchKnownItems } from './matchKnownItems';
import type { CategoryMove, PlaylistChange } from './PlaylistChange';

export type KnownItemsByKind = Record<'item' | 'episode', KnownItems>;

/** The list that a provider has published, and the one that is to take its place. */
export interface PlaylistVersions {
  scope: AliasScope;
  countByCategory(): Promise<CategorySizes>;
  /** The items whose ids are not in the next list, … */
  readGoneItems(): Promise<KnownItemsByKind>;
  /** … and those whose ids were not in the published one. */
  readNewItems(): Promise<KnownItemsByKind>;
  /** The others: they, too, may stand in another category. */
  countLastingItems(): Promise<CategoryFlow[]>;
  listLastingItems(flow: CategoryFlow): Promise<string[]>;
  findReturnedItems(): Promise<ReturnedItem[]>;
}

/** An item that earlier lists had, and the next one has again. */
export interface ReturnedItem {
  identityKind: 'item' | 'episode';
  oldItemId: string;
  newItemId: string;
  /** The categories of an item: the former one, or what has taken its place since, and that of the next list. */
  former: string;
  latter: string;
}

export interface FoundChanges {
  changes: PlaylistChange[];
  /** The next list lacks them, or nothing tells what they are there. */
  missingItemIds: string[];
}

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

function matchItems(
  scope: AliasScope,
  former: KnownItemsByKind,
  latter: KnownItemsByKind,
  returned: ReadonlySet<string>,
  flows: Flows,
): { aliases: M3UIdentityAlias[]; missingItemIds: string[] } {
  const aliases: M3UIdentityAlias[] = [];
  const missingItemIds: string[] = [];
  for (const kind of ['item', 'episode'] as const) {
    const [before, after] = [former[kind], latter[kind]];
    const isFound = new Uint8Array(before.ids.length);
    for (const [oldItem, newItem] of matchKnownItems(before, after, returned)) {
      const newItemId = after.ids[newItem]!;
      isFound[oldItem] = 1;
      aliases.push({ ...scope, oldItemId: before.ids[oldItem]!, newItemId });
      if (kind === 'item') flows.add(before.categoryIds[oldItem]!, after.categoryIds[newItem]!, 1, newItemId);
    }
    before.ids.forEach((id, item) => {
      if (!isFound[item]) missingItemIds.push(id);
    });
  }
  return { aliases, missingItemIds };
}

/** What has become of the items of a provider's published list, and of their categories. */
export async function findPlaylistChanges(versions: PlaylistVersions): Promise<FoundChanges> {
  const { scope } = versions;
  const sizes = await versions.countByCategory();
  const flows = new Flows();
  const gone = await versions.readGoneItems();
  const hasGone = gone.item.ids.length + gone.episode.ids.length > 0;
  const namesakes = new Map((await versions.findReturnedItems()).map((item) => [item.newItemId, item]));
  const { aliases, missingItemIds } = hasGone
    ? matchItems(scope, gone, await versions.readNewItems(), new Set(namesakes.keys()), flows)
    : { aliases: [], missingItemIds: [] };
  // One that was in the published list, and only has the name of a missing one now, is not that one.
  for (const { newItemId } of aliases) namesakes.delete(newItemId);
  const returned = [...namesakes.values()];
  const returnedFlows = new Flows();
  for (const { identityKind, former, latter, newItemId } of returned) {
    if (identityKind === 'item' && former !== latter) returnedFlows.add(former, latter, 1, newItemId);
  }
  return {
    changes: [
      ...aliases,
      ...returned
        .filter(({ oldItemId, newItemId }) => oldItemId !== newItemId)
        .map(({ oldItemId, newItemId }) => ({ ...scope, oldItemId, newItemId })),
      ...(await findMoves(versions, sizes, flows, returnedFlows.list())),
    ],
    missingItemIds,
  };
}

async function findMoves(
  versions: PlaylistVersions,
  sizes: CategorySizes,
  flows: Flows,
  returned: readonly Flow[],
): Promise<CategoryMove[]> {
  const { former, latter } = sizes;
  const hasSameNames = former.size === latter.size && [...former.keys()].every((id) => latter.has(id));
  const isSame =
    hasSameNames && returned.length === 0 && flows.list().every((flow) => flow.former === flow.latter);
  if (former.size === 0 || isSame) return [];

  for (const flow of await versions.countLastingItems()) flows.add(flow.former, flow.latter, flow.items);
  const listItems = async (flow: Flow) =>
    flow.newItemIds.length < flow.items
      ? [...flow.newItemIds, ...(await versions.listLastingItems(flow))]
      : flow.newItemIds;
  return findCategoryMoves(versions.scope, flows.list(), sizes, listItems, returned);
}
