import type { KnownItems } from './KnownItems';

export type ItemPair = readonly [former: number, latter: number];

/** Most marks have but one item. */
type ItemsByMark = ReadonlyMap<number, number | number[]>;

/** When items that have all marks in common are taken in the order of the playlist. */
type InOrder = 'never' | 'when as many as before' | 'always';

/** The marks stand for the items of the same places, or for those of `items`. */
function groupByMark(
  marks: readonly number[],
  items: readonly number[] | undefined,
  isOpen: (item: number) => boolean,
): ItemsByMark {
  const groups = new Map<number, number | number[]>();
  marks.forEach((mark, place) => {
    const item = items?.[place] ?? place;
    if (mark === 0 || !isOpen(item)) return;
    const known = groups.get(mark);
    if (known === undefined) groups.set(mark, item);
    else if (typeof known !== 'number') known.push(item);
    else if (known !== item) groups.set(mark, [known, item]);
  });
  return groups;
}

const countItems = (items: number | number[] = []) => (typeof items === 'number' ? 1 : items.length);

function keepOneToOne(pairs: readonly ItemPair[]): ItemPair[] {
  const partners = [new Map<number, number>(), new Map<number, number>()] as const;
  const note = (known: Map<number, number>, item: number, partner: number) =>
    known.set(item, (known.get(item) ?? partner) === partner ? partner : -1);
  for (const [former, latter] of pairs) {
    note(partners[0], former, latter);
    note(partners[1], latter, former);
  }
  return [...partners[0]].filter(([former, latter]) => partners[1].get(latter) === former);
}

/** The items of a playlist, and those of its next version for which no partner is found yet. */
class Matching {
  readonly #former: KnownItems;
  readonly #latter: KnownItems;
  /** By former item, -1 where there is none yet. */
  readonly #partners: Int32Array;
  readonly #isTaken: Uint8Array;

  constructor(former: KnownItems, latter: KnownItems) {
    this.#former = former;
    this.#latter = latter;
    this.#partners = new Int32Array(former.ids.length).fill(-1);
    this.#isTaken = new Uint8Array(latter.ids.length);
  }

  readonly #isFormerOpen = (item: number) => this.#partners[item] === -1;
  readonly #isLatterOpen = (item: number) => this.#isTaken[item] === 0;

  close(pairs: readonly ItemPair[]): void {
    for (const [former, latter] of pairs) {
      this.#partners[former] = latter;
      this.#isTaken[latter] = 1;
    }
  }

  /** In the order of the former playlist. */
  listPairs(): ItemPair[] {
    const pairs: ItemPair[] = [];
    this.#partners.forEach((latter, former) => {
      if (latter !== -1) pairs.push([former, latter]);
    });
    return pairs;
  }

  byMark(mark: keyof KnownItems['marks'], inOrder: InOrder): ItemPair[] {
    const formerGroups = groupByMark(this.#former.marks[mark], undefined, this.#isFormerOpen);
    const latterGroups = groupByMark(this.#latter.marks[mark], undefined, this.#isLatterOpen);
    const pairs: ItemPair[] = [];
    for (const [value, former] of formerGroups) {
      const latter = latterGroups.get(value);
      if (latter === undefined) continue;
      if (typeof former === 'number' && typeof latter === 'number') pairs.push([former, latter]);
      else for (const pair of this.#tellApart([former].flat(), [latter].flat(), inOrder)) pairs.push(pair);
    }
    return pairs;
  }

  byAddress(): ItemPair[] {
    const [former, latter] = [this.#former.addresses, this.#latter.addresses];
    const formerGroups = groupByMark(former.marks, former.items, this.#isFormerOpen);
    const latterGroups = groupByMark(latter.marks, latter.items, this.#isLatterOpen);
    return keepOneToOne(solePairs(formerGroups, latterGroups));
  }

  /**
   * Providers count their streams and guide ids anew, and then these lead to another channel than before: most names are
   * still there, but elsewhere, and some stand where another one has been.
   *
   * One pair alone cannot show it: a new channel that gets the guide id and the group of a locked one would take over its
   * lock, and so would one that stands where a locked one was taken out. Unless the pairs are surer than names, none counts
   * one of whose names leads to as many items as before.
   */
  withoutCounters(pairs: ItemPair[], { surerThanNames }: { surerThanNames: boolean }): ItemPair[] {
    const [formerNames, latterNames] = [this.#former.marks.name, this.#latter.marks.name];
    const before = groupByMark(formerNames, undefined, this.#isFormerOpen);
    const after = groupByMark(latterNames, undefined, this.#isLatterOpen);
    const strayed = pairs.filter(([former, latter]) => {
      const name = formerNames[former]!;
      return name !== latterNames[latter] && after.has(name);
    });
    const hasCrossed = strayed.some(([, latter]) => before.has(latterNames[latter]!));
    if (hasCrossed && strayed.length * 2 > pairs.length) return [];
    if (surerThanNames) return pairs;
    const isFoundByName = (name: number) =>
      before.has(name) && countItems(before.get(name)) === countItems(after.get(name));
    return pairs.filter(([former, latter]) => {
      const names = [formerNames[former]!, latterNames[latter]!] as const;
      return names[0] === names[1] || !names.some(isFoundByName);
    });
  }

  /** Of one mark: first by the last part of their addresses, which mostly stays when a provider moves. */
  #tellApart(former: number[], latter: number[], inOrder: InOrder): ItemPair[] {
    const byFile = (items: number[], { marks }: KnownItems) =>
      groupByMark(
        items.map((item) => marks.file[item]!),
        items,
        () => true,
      );
    const pairs = solePairs(byFile(former, this.#former), byFile(latter, this.#latter));
    const found = [new Set(pairs.map(([item]) => item)), new Set(pairs.map(([, item]) => item))] as const;
    const formerRest = former.filter((item) => !found[0].has(item));
    const latterRest = latter.filter((item) => !found[1].has(item));
    const takesOrder =
      inOrder === 'always' || (inOrder !== 'never' && formerRest.length === latterRest.length);
    if (!takesOrder) return pairs;
    const paired = Math.min(formerRest.length, latterRest.length);
    for (let place = 0; place < paired; place += 1) pairs.push([formerRest[place]!, latterRest[place]!]);
    return pairs;
  }
}

function solePairs(formerGroups: ItemsByMark, latterGroups: ItemsByMark): ItemPair[] {
  const pairs: ItemPair[] = [];
  for (const [mark, former] of formerGroups) {
    const latter = latterGroups.get(mark);
    if (typeof former === 'number' && typeof latter === 'number') pairs.push([former, latter]);
  }
  return pairs;
}

/**
 * Finds items in the next version of their playlist, one to one. The surest match comes first, and whatever it has found
 * is closed for the others. Names tell of some that they are `returned` from earlier versions: no guide id says otherwise.
 */
export function matchKnownItems(
  former: KnownItems,
  latter: KnownItems,
  returned: ReadonlySet<string> = new Set(),
): ItemPair[] {
  const matching = new Matching(former, latter);
  matching.close(matching.byMark('nameAndCategory', 'always'));
  const bySignature = matching
    .withoutCounters(matching.byMark('signature', 'never'), { surerThanNames: false })
    .filter(([, item]) => !returned.has(latter.ids[item]!));
  matching.close(bySignature);
  matching.close(matching.withoutCounters(matching.byAddress(), { surerThanNames: true }));
  matching.close(matching.byMark('name', 'when as many as before'));
  return matching.listPairs();
}
