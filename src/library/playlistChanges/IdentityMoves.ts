import { eachInTurns } from '../../core/timing/eachInTurns';
import { buildLibraryKey, parseLibraryKey } from '../keys/libraryKey';
import { sectionOfKind } from '../keys/librarySection';
import type { LibraryKey, M3UIdentityAlias } from '../libraryTypes';
import { readRecordingId } from '../playback/readRecordingId';
import { AliasChains, type AliasScope } from './AliasChains';
import { CategoryMoves } from './CategoryMoves';
import { type CategoryMove, isCategoryMove, listItemAliases, type PlaylistChange } from './PlaylistChange';

/** Of a category that was split, a favourite knows the first part. The others are as much locked as that one. */
const firstHeirs = (moves: readonly CategoryMove[]): M3UIdentityAlias[] =>
  moves.flatMap(({ providerId, section, categoryId, heirs: [heir] }) =>
    heir === undefined ? [] : { providerId, section, oldItemId: categoryId, newItemId: heir },
  );

/** Where items and categories went. Ids and keys that did not move come back as they are. */
export class IdentityMoves {
  readonly #items: AliasChains;
  readonly #categories: AliasChains;
  readonly #categoryMoves: readonly CategoryMove[];

  constructor(changes: readonly PlaylistChange[], items = new AliasChains(listItemAliases(changes))) {
    this.#items = items;
    this.#categoryMoves = CategoryMoves.join(changes);
    this.#categories = new AliasChains(firstHeirs(this.#categoryMoves));
  }

  /** For lists of any length: keys and drawing go on meanwhile. */
  static async inTurns(changes: readonly PlaylistChange[]): Promise<IdentityMoves> {
    const items = new AliasChains();
    const categories: CategoryMove[] = [];
    await eachInTurns(changes, (change) => {
      if (isCategoryMove(change)) categories.push(change);
      else items.add(change);
    });
    return new IdentityMoves(categories, items);
  }

  itemId(scope: AliasScope, itemId: string): string {
    // A recording has its channel's id in its own.
    const recorded = readRecordingId(itemId)?.channelId;
    if (recorded) return this.itemId(scope, recorded) + itemId.slice(recorded.length);
    return this.#items.endOf(scope, itemId);
  }

  categoryId(scope: AliasScope, categoryId: string): string {
    return this.#categories.endOf(scope, categoryId);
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
