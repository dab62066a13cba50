import type { M3UIdentityAlias } from '../libraryTypes';

export type AliasScope = Pick<M3UIdentityAlias, 'providerId' | 'section'>;

export function aliasKey({ providerId, section }: AliasScope, itemId: string): string {
  return `${providerId}\0${section}\0${itemId}`;
}

/** One alias for each old id; `null` marks an id with two targets. */
function directAliases(aliases: readonly M3UIdentityAlias[]): Map<string, M3UIdentityAlias | null> {
  const direct = new Map<string, M3UIdentityAlias | null>();
  for (const alias of aliases) {
    if (alias.oldItemId === alias.newItemId) continue;
    const key = aliasKey(alias, alias.oldItemId);
    const known = direct.get(key);
    const isAmbiguous = known === null || (known !== undefined && known.newItemId !== alias.newItemId);
    direct.set(key, isAmbiguous ? null : alias);
  }
  return direct;
}

/** Leads every old id to the end of its chain. Chains into a cycle or an ambiguous id are dropped as a whole. */
export function resolveM3UIdentityAliasChains(aliases: readonly M3UIdentityAlias[]): M3UIdentityAlias[] {
  const direct = directAliases(aliases);
  const ends = new Map<string, string | null>();

  function endOf(alias: M3UIdentityAlias): string | null {
    const visited: string[] = [];
    let itemId = alias.oldItemId;
    let key = aliasKey(alias, itemId);
    // An id on the way has no end until the walk is over, so meeting it again tells of a cycle.
    for (let next = direct.get(key); next && !ends.has(key); next = direct.get(key)) {
      ends.set(key, null);
      visited.push(key);
      itemId = next.newItemId;
      key = aliasKey(alias, itemId);
    }
    const end = direct.has(key) ? (ends.get(key) ?? null) : itemId;
    for (const visitedKey of visited) ends.set(visitedKey, end);
    return end;
  }

  return [...direct.values()].flatMap((alias) => {
    const newItemId = alias && endOf(alias);
    return newItemId === null ? [] : { ...alias!, newItemId };
  });
}
