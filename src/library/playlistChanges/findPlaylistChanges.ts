import type { M3UIdentityAlias } from '../libraryTypes';
import { type CategoryFlow, type CategorySizes, findCategoryMoves, NO_GROUP } from './findCategoryMoves';
import type { KnownItems } from './KnownItems';
import { matchKnownItems } from './matchKnownItems';
import type { PlaylistChange } from './PlaylistChange';
import type { AliasScope } from './resolveM3UIdentityAliasChains';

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
  flows: Flows,
): M3UIdentityAlias[] {
  const aliases: M3UIdentityAlias[] = [];
  for (const kind of ['item', 'episode'] as const) {
    const [before, after] = [former[kind], latter[kind]];
    for (const [oldItem, newItem] of matchKnownItems(before, after)) {
      const newItemId = after.ids[newItem]!;
      aliases.push({ ...scope, oldItemId: before.ids[oldItem]!, newItemId });
      if (kind === 'item') flows.add(before.categoryIds[oldItem]!, after.categoryIds[newItem]!, 1, newItemId);
    }
  }
  return aliases;
}

/** What has become of the items of a provider's published list, and of their categories. */
export async function findPlaylistChanges(versions: PlaylistVersions): Promise<PlaylistChange[]> {
  const { scope } = versions;
  const sizes = await versions.countByCategory();
  const { former, latter } = sizes;
  const flows = new Flows();
  const gone = await versions.readGoneItems();
  const hasGone = gone.item.ids.length + gone.episode.ids.length > 0;
  const aliases = hasGone ? matchItems(scope, gone, await versions.readNewItems(), flows) : [];
  const hasSameNames = former.size === latter.size && [...former.keys()].every((id) => latter.has(id));
  const isSame = hasSameNames && flows.list().every((flow) => flow.former === flow.latter);
  if (former.size === 0 || isSame) return aliases;

  for (const flow of await versions.countLastingItems()) flows.add(flow.former, flow.latter, flow.items);
  const listItems = async (flow: Flow) =>
    flow.newItemIds.length < flow.items
      ? [...flow.newItemIds, ...(await versions.listLastingItems(flow))]
      : flow.newItemIds;
  return [...aliases, ...(await findCategoryMoves(scope, flows.list(), sizes, listItems))];
}
