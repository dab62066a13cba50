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
  const aliases: M3UIdentityAlias[] = [];
  for (const { section, identityKind, itemId, locator, metadataSignature } of incomingEntries) {
    const locatorKey = textKey(section, identityKind, locator);
    const signatureKey = textKey(section, identityKind, metadataSignature);
    const byLocator = stored.byLocator.only(locatorKey);
    const bySignature = stored.bySignature.only(signatureKey);
    if (byLocator !== undefined && bySignature !== undefined && byLocator !== bySignature) continue;
    const oldItemId = byLocator ?? bySignature;
    if (!oldItemId || !itemId || oldItemId === itemId) continue;
    if (incoming.ids.has(textKey(section, identityKind, oldItemId))) continue;
    const isUnique =
      (byLocator !== undefined && incoming.byLocator.only(locatorKey) !== undefined) ||
      (bySignature !== undefined && incoming.bySignature.only(signatureKey) !== undefined);
    if (isUnique) aliases.push({ providerId, section, oldItemId, newItemId: itemId });
  }
  return filterSafeM3UIdentityAliases(aliases);
}
