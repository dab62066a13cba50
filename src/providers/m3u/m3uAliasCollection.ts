import type { LibrarySection, M3UIdentityAlias } from '../../library/libraryTypes';
import type { M3UIdentityEntry } from '../../library/playlistChanges/m3uIdentityAliases';
import type { PlaylistChange } from '../../library/playlistChanges/PlaylistChange';
import type { LegacyM3ULocatorIndex } from './legacyM3ULocatorIndex';

interface PendingMatch {
  alias: M3UIdentityAlias;
  metadataSignature: string;
}

/** Pairs the stored ids of a playlist's items with their new ones, so that favourites can follow. */
export class M3UAliasCollection {
  readonly #aliases = new Map<string, M3UIdentityAlias>();
  #found: readonly PlaylistChange[] = [];
  readonly #newIds = { live: new Set<string>(), vod: new Set<string>(), series: new Set<string>() };
  readonly #newIdsBySignature = new Map<string, Set<string>>();
  #pending: PendingMatch[] = [];
  readonly #providerId;
  readonly #stored;

  constructor(providerId: string, stored: LegacyM3ULocatorIndex) {
    this.#providerId = providerId;
    this.#stored = stored;
  }

  collectAlias(entry: M3UIdentityEntry): void {
    const { section, itemId: newItemId, metadataSignature } = entry;
    this.#newIds[section].add(newItemId);
    const key = `${section}\0${metadataSignature}`;
    const namesakes = this.#newIdsBySignature.get(key);
    if (namesakes) namesakes.add(newItemId);
    else this.#newIdsBySignature.set(key, new Set([newItemId]));

    const { byLocator, bySignature } = this.#stored.find(entry);
    const oldItemId = byLocator ?? bySignature;
    const isContradicted = byLocator && bySignature && byLocator !== bySignature;
    if (!oldItemId || oldItemId === newItemId || isContradicted) return;
    const alias = { providerId: this.#providerId, section, oldItemId, newItemId };
    if (byLocator) this.#add(alias);
    else this.#pending.push({ alias, metadataSignature });
  }

  /** A match by naming alone holds only when the name is unique and the old id is no longer in use. */
  settle(): void {
    for (const { alias, metadataSignature } of this.#pending) {
      const { section, oldItemId } = alias;
      const namesakes = this.#newIdsBySignature.get(`${section}\0${metadataSignature}`);
      if (namesakes?.size === 1 && !this.#newIds[section].has(oldItemId)) this.#add(alias);
    }
    this.#pending = [];
  }

  #add(alias: M3UIdentityAlias): void {
    this.#aliases.set(`${alias.section}\0${alias.oldItemId}\0${alias.newItemId}`, alias);
  }

  /** What the library has found in a section whose identities it knows. */
  addFound(changes: readonly PlaylistChange[]): void {
    this.#found = [...this.#found, ...changes];
  }

  ofSections(sections: readonly LibrarySection[]): PlaylistChange[] {
    return [...this.#aliases.values(), ...this.#found].filter(({ section }) => sections.includes(section));
  }

  get isEmpty(): boolean {
    return this.#aliases.size + this.#found.length === 0;
  }
}
