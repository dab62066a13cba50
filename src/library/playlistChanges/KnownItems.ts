import { fingerprintNumber } from '../../core/fingerprint';
import type { M3UIdentity } from '../playlistIdentity/m3uItemIdentities';

export interface KnownItem extends M3UIdentity {
  itemId: string;
  /** An episode's has the name of its series. */
  name?: string | null;
  categoryId?: string | null;
}

/** What an item is called whose playlist gives it no name. */
export const NAMELESS = 'Unknown';
const NAMELESS_SIGNATURE = /^[a-z]+\|unknown\|/;

/** 0 stands for nothing to go by. */
const markOf = (text: string | null | undefined): number => (text ? fingerprintNumber(text) : 0);

/**
 * What the items of a playlist are known by. Each text is kept as a number: half a million items would take the memory of
 * a small box otherwise.
 */
export class KnownItems {
  readonly ids: string[] = [];
  readonly categoryIds: string[] = [];
  /** By item. */
  readonly marks = {
    nameAndCategory: [] as number[],
    signature: [] as number[],
    name: [] as number[],
    file: [] as number[],
  };
  /** A series has as many as it has episodes. */
  readonly addresses = { marks: [] as number[], items: [] as number[] };
  readonly #places = new Map<string, number>();
  readonly #categories = new Map<string, string>();

  static of(items: Iterable<KnownItem>): KnownItems {
    const known = new KnownItems();
    for (const item of items) known.add(item);
    return known;
  }

  /** An item may come several times: with further addresses, or with another name, of which the last one counts. */
  add({ itemId, locator, metadataSignature, name, categoryId }: KnownItem): void {
    let item = this.#places.get(itemId);
    const isNew = item === undefined;
    if (item === undefined) {
      item = this.ids.length;
      this.ids.push(itemId);
      this.#places.set(itemId, item);
    }
    if (isNew || name) {
      const isNamed = name !== NAMELESS;
      const { marks } = this;
      marks.nameAndCategory[item] = isNamed && name && categoryId ? markOf(`${categoryId}\n${name}`) : 0;
      marks.signature[item] = NAMELESS_SIGNATURE.test(metadataSignature) ? 0 : markOf(metadataSignature);
      marks.name[item] = isNamed ? markOf(name) : 0;
      // Mostly it stays when a provider moves: "12345" of "http://tv.example/live/12345".
      marks.file[item] = markOf(locator.slice(locator.lastIndexOf('/') + 1));
      this.categoryIds[item] = this.#sameText(categoryId ?? '');
    }
    if (!locator) return;
    this.addresses.marks.push(markOf(locator));
    this.addresses.items.push(item);
  }

  /** Each row of a database brings a text of its own. */
  #sameText(categoryId: string): string {
    const known = this.#categories.get(categoryId);
    if (known === undefined) this.#categories.set(categoryId, categoryId);
    return known ?? categoryId;
  }
}
