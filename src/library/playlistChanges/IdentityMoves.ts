import { buildLibraryKey, parseLibraryKey } from '../keys/libraryKey';
import { sectionOfKind } from '../keys/librarySection';
import type { LibraryKey, M3UIdentityAlias } from '../libraryTypes';
import { readRecordingId } from '../playback/readRecordingId';
import { CategoryMoves } from './CategoryMoves';
import { type CategoryMove, listItemAliases, type PlaylistChange } from './PlaylistChange';
import { type AliasScope, aliasKey, resolveM3UIdentityAliasChains } from './resolveM3UIdentityAliasChains';

type Targets = ReadonlyMap<string, string>;

const targetsOf = (aliases: readonly M3UIdentityAlias[]): Targets =>
  new Map(
    resolveM3UIdentityAliasChains(aliases).map((alias) => [
      aliasKey(alias, alias.oldItemId),
      alias.newItemId,
    ]),
  );

/** Of a category that was split, a favourite knows the first part. The others are as much locked as that one. */
const firstHeirs = (moves: readonly CategoryMove[]): M3UIdentityAlias[] =>
  moves.flatMap(({ providerId, section, categoryId, heirs: [heir] }) =>
    heir === undefined ? [] : { providerId, section, oldItemId: categoryId, newItemId: heir },
  );

/** Where items and categories went. Ids and keys that did not move come back as they are. */
export class IdentityMoves {
  readonly #items: Targets;
  readonly #categories: Targets;
  readonly #categoryMoves: readonly CategoryMove[];

  constructor(changes: readonly PlaylistChange[]) {
    this.#items = targetsOf(listItemAliases(changes));
    this.#categoryMoves = CategoryMoves.join(changes);
    this.#categories = targetsOf(firstHeirs(this.#categoryMoves));
  }

  itemId(scope: AliasScope, itemId: string): string {
    // A recording has its channel's id in its own.
    const recorded = readRecordingId(itemId)?.channelId;
    if (recorded) return this.itemId(scope, recorded) + itemId.slice(recorded.length);
    return this.#items.get(aliasKey(scope, itemId)) ?? itemId;
  }

  categoryId(scope: AliasScope, categoryId: string): string {
    return this.#categories.get(aliasKey(scope, categoryId)) ?? categoryId;
  }

  /** All that has become of the categories of a section, in the order in which they went. */
  categoryMoves({ providerId, section }: AliasScope): CategoryMove[] {
    return this.#categoryMoves.filter((move) => move.providerId === providerId && move.section === section);
  }

  libraryKey(key: LibraryKey): LibraryKey {
    const parts = parseLibraryKey(key);
    if (!parts || parts.kind === 'season') return key;
    const { providerId, kind, itemId } = parts;
    const moved = this.itemId({ providerId, section: sectionOfKind(kind) }, itemId);
    return moved === itemId ? key : buildLibraryKey(providerId, kind, moved);
  }
}
