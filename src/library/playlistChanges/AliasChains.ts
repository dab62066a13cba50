import type { M3UIdentityAlias } from '../libraryTypes';

export type AliasScope = Pick<M3UIdentityAlias, 'providerId' | 'section'>;

/** From each old id to the next one, or to `null` where it leads nowhere: to two others, or round in a circle. */
type Links = Map<string, string | null>;

/**
 * Leads old ids to the ends of their chains. A provider that moves gives each item of a long list another id, and people
 * have marked a few of them: only those that are asked for are followed.
 */
export class AliasChains {
  readonly #links = new Map<string, Links>();

  constructor(aliases: readonly M3UIdentityAlias[] = []) {
    for (const alias of aliases) this.add(alias);
  }

  /** Before the first question. */
  add(alias: M3UIdentityAlias): void {
    const { oldItemId, newItemId } = alias;
    if (oldItemId === newItemId) return;
    const links = this.#linksOf(alias);
    const known = links.get(oldItemId);
    links.set(oldItemId, known === undefined || known === newItemId ? newItemId : null);
  }

  /** The id itself where it has not moved, or leads nowhere. */
  endOf(scope: AliasScope, itemId: string): string {
    const links = this.#linksOf(scope);
    const visited: string[] = [];
    let end: string | null = itemId;
    while (end !== null && links.has(end)) {
      const next: string | null = links.get(end) ?? null;
      // Until the walk is over: meeting it again tells of a circle.
      links.set(end, null);
      visited.push(end);
      end = next;
    }
    for (const id of visited) links.set(id, end);
    return end ?? itemId;
  }

  #linksOf({ providerId, section }: AliasScope): Links {
    const key = `${section} ${providerId}`;
    const links: Links = this.#links.get(key) ?? new Map();
    if (links.size === 0) this.#links.set(key, links);
    return links;
  }
}
