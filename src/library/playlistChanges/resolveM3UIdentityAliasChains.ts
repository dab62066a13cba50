import type { M3UIdentityAlias } from '../libraryTypes';
import { AliasChains } from './AliasChains';

/** Leads every old id to the end of its chain. Chains into a cycle or an ambiguous id are dropped as a whole. */
export function resolveM3UIdentityAliasChains(aliases: readonly M3UIdentityAlias[]): M3UIdentityAlias[] {
  const chains = new AliasChains(aliases);
  const resolved = new Map<string, M3UIdentityAlias>();
  for (const alias of aliases) {
    const { providerId, section, oldItemId } = alias;
    const newItemId = chains.endOf(alias, oldItemId);
    const isMoved = alias.newItemId !== oldItemId && newItemId !== oldItemId;
    if (isMoved) resolved.set(`${providerId}\0${section}\0${oldItemId}`, { ...alias, newItemId });
  }
  return [...resolved.values()];
}
