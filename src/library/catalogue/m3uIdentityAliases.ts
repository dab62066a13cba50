import type { LibrarySection, M3UIdentityAlias } from '../libraryTypes';
import type { M3UIdentity } from '../playlistIdentity/m3uItemIdentities';

/** What a playlist item was known by when it was imported. An item can have several of these. */
export interface M3UIdentityEntry extends M3UIdentity {
  section: LibrarySection;
  identityKind: 'item' | 'episode';
  itemId: string;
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

  has(key: string): boolean {
    return this.#sets.has(key);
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

/**
 * Providers number their streams anew, and then an address leads to another channel than before: people want the one of
 * the name that they have chosen. An address tells only of items whose names are gone or new.
 */
export function preferNames(
  byAddress: readonly M3UIdentityAlias[],
  byName: readonly M3UIdentityAlias[],
): M3UIdentityAlias[] {
  const named = filterSafeM3UIdentityAliases(byName);
  const oldIds = new Set(named.map(({ oldItemId }) => oldItemId));
  const newIds = new Set(named.map(({ newItemId }) => newItemId));
  const isFree = ({ oldItemId, newItemId }: M3UIdentityAlias) =>
    !oldIds.has(oldItemId) && !newIds.has(newItemId);
  return [...filterSafeM3UIdentityAliases(byAddress.filter(isFree)), ...named];
}

/** The ids by what they are known by, kept apart by section and kind. */
function indexEntries(entries: readonly M3UIdentityEntry[]) {
  const [byLocator, bySignature, ids] = [new IdSets(), new IdSets(), new IdSets()];
  for (const { section, identityKind, itemId, locator, metadataSignature } of entries) {
    ids.add(textKey(section, identityKind, itemId), itemId);
    if (locator) byLocator.add(textKey(section, identityKind, locator), itemId);
    if (metadataSignature) bySignature.add(textKey(section, identityKind, metadataSignature), itemId);
  }
  return { byLocator, bySignature, ids };
}

/** Finds the items whose id changed because their name or their address did, never by a doubtful match. */
export function resolveM3UIdentityAliases(
  providerId: string,
  storedEntries: readonly M3UIdentityEntry[],
  incomingEntries: readonly M3UIdentityEntry[],
): M3UIdentityAlias[] {
  const stored = indexEntries(storedEntries);
  const incoming = indexEntries(incomingEntries);
  const aliasesBy = (property: 'byLocator' | 'bySignature') =>
    incomingEntries.flatMap(({ section, identityKind, itemId, locator, metadataSignature }) => {
      const key = textKey(section, identityKind, property === 'byLocator' ? locator : metadataSignature);
      const oldItemId = stored[property].only(key);
      const isGone = oldItemId && !incoming.ids.has(textKey(section, identityKind, oldItemId));
      const isUnique = itemId !== '' && incoming[property].only(key) !== undefined;
      return isGone && isUnique ? [{ providerId, section, oldItemId, newItemId: itemId }] : [];
    });
  return preferNames(aliasesBy('byLocator'), aliasesBy('bySignature'));
}
