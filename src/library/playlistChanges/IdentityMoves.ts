import { buildLibraryKey, parseLibraryKey } from '../keys/libraryKey';
import { sectionOfKind } from '../keys/librarySection';
import type { LibraryKey, M3UIdentityAlias } from '../libraryTypes';
import { readRecordingId } from '../playback/readRecordingId';
import { categoryOfMovedId, idOfMovedCategory, keepOneHeir } from './categoryAliases';
import { type AliasScope, aliasKey, resolveM3UIdentityAliasChains } from './resolveM3UIdentityAliasChains';

/** Where items went. Ids and keys that did not move come back as they are. */
export class IdentityMoves {
  readonly #targets: ReadonlyMap<string, string>;

  constructor(aliases: readonly M3UIdentityAlias[]) {
    this.#targets = new Map(
      resolveM3UIdentityAliasChains(keepOneHeir(aliases)).map((alias) => [
        aliasKey(alias, alias.oldItemId),
        alias.newItemId,
      ]),
    );
  }

  itemId(scope: AliasScope, itemId: string): string {
    // A recording has its channel's id in its own.
    const recorded = readRecordingId(itemId)?.channelId;
    if (recorded) return this.itemId(scope, recorded) + itemId.slice(recorded.length);
    return this.#targets.get(aliasKey(scope, itemId)) ?? itemId;
  }

  categoryId(scope: AliasScope, categoryId: string): string {
    const moved = this.#targets.get(aliasKey(scope, idOfMovedCategory(categoryId)));
    return (moved && categoryOfMovedId(moved)) ?? categoryId;
  }

  libraryKey(key: LibraryKey): LibraryKey {
    const parts = parseLibraryKey(key);
    if (!parts || parts.kind === 'season') return key;
    const { providerId, kind, itemId } = parts;
    const moved = this.itemId({ providerId, section: sectionOfKind(kind) }, itemId);
    return moved === itemId ? key : buildLibraryKey(providerId, kind, moved);
  }
}
