import type { LibrarySection, M3UIdentityAlias } from '../libraryTypes';
import { type KnownItem, KnownItems } from './KnownItems';
import { matchKnownItems } from './matchKnownItems';

/** What a playlist item was known by when it was imported. An item can have several of these. */
export interface M3UIdentityEntry extends KnownItem {
  section: LibrarySection;
  identityKind: 'item' | 'episode';
}

function textKey(...parts: string[]): string {
  return JSON.stringify(parts);
}

class IdSets {
  readonly #sets = new Map<string, Set<string>>();

  add(key: string, id: string): void {
    const ids = this.#sets.get(key);
    if (ids) ids.add(id);
    else this.#sets.set(key, new Set([id]));
  }

  /** The id under the key when there is exactly one. */
  only(key: string): string | undefined {
    const ids = this.#sets.get(key);
    return ids?.size === 1 ? [...ids][0] : undefined;
  }
}

/** Keeps the aliases that lead from one old id to one new id and back; each once. */
export function filterSafeM3UIdentityAliases(aliases: readonly M3UIdentityAlias[]): M3UIdentityAlias[] {
  const newIds = new IdSets();
  const oldIds = new IdSets();
  const distinct = new Map<string, M3UIdentityAlias>();
  for (const alias of aliases) {
    const { providerId, section, oldItemId, newItemId } = alias;
    newIds.add(textKey(providerId, section, oldItemId), newItemId);
    oldIds.add(textKey(providerId, section, newItemId), oldItemId);
    const key = textKey(providerId, section, oldItemId, newItemId);
    if (!distinct.has(key)) distinct.set(key, alias);
  }
  return [...distinct.values()].filter(
    ({ providerId, section, oldItemId, newItemId }) =>
      newIds.only(textKey(providerId, section, oldItemId)) !== undefined &&
      oldIds.only(textKey(providerId, section, newItemId)) !== undefined,
  );
}

/** The same for lists that are at hand. */
export function resolveM3UIdentityAliases(
  providerId: string,
  storedEntries: readonly M3UIdentityEntry[],
  incomingEntries: readonly M3UIdentityEntry[],
): M3UIdentityAlias[] {
  const aliases: M3UIdentityAlias[] = [];
  const scopes = new Set(incomingEntries.map(({ section, identityKind }) => `${section} ${identityKind}`));
  for (const scope of scopes) {
    const ofScope = (entries: readonly M3UIdentityEntry[]) =>
      entries.filter(
        ({ section, identityKind, itemId }) => itemId !== '' && `${section} ${identityKind}` === scope,
      );
    const [stored, incoming] = [ofScope(storedEntries), ofScope(incomingEntries)];
    const idsOf = (entries: readonly M3UIdentityEntry[]) => new Set(entries.map(({ itemId }) => itemId));
    const [storedIds, incomingIds] = [idsOf(stored), idsOf(incoming)];
    const former = KnownItems.of(stored.filter(({ itemId }) => !incomingIds.has(itemId)));
    const latter = KnownItems.of(incoming.filter(({ itemId }) => !storedIds.has(itemId)));
    for (const [oldItem, newItem] of matchKnownItems(former, latter)) {
      const section = incoming[0]!.section;
      aliases.push({ providerId, section, oldItemId: former.ids[oldItem]!, newItemId: latter.ids[newItem]! });
    }
  }
  return filterSafeM3UIdentityAliases(aliases);
}
