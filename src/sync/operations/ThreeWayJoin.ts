import { isSameOrder } from '../../library/customization/storedOrder';
import { textRecord } from '../../library/customization/textRecord';
import { isRecord, type JsonRecord } from '../formats/jsonChecks';
import { isCollection, orderedThing, type Place, settingThing } from '../formats/syncedThings';

type Members<T> = ReadonlyMap<string, T>;

/** Gives one for both, where both have changed it. */
type Settle<T> = (here: T, there: T) => T;

const isEmpty = (value: unknown): boolean =>
  value === undefined || (Array.isArray(value) && value.length === 0);
const membersOf = (list: unknown): Members<string> =>
  new Map(((list ?? []) as string[]).map((member) => [member, member]));

/** Joins what two sides have made of what they once had alike: each thing as the side has it that has changed it. */
export class ThreeWayJoin {
  /** Both have changed the same thing, and nobody but the person can say whose is right. */
  hasConflict = false;
  /** The things that both had, with their places. */
  readonly #known: ReadonlyMap<number, number>;
  /** Whose form of an unchanged thing counts. */
  readonly #prefersHere: boolean;

  constructor(known: readonly number[], prefersHere: boolean) {
    this.#known = new Map(known.map((thing, place) => [thing, place]));
    this.#prefersHere = prefersHere;
  }

  #choose<T>(
    here: T | undefined,
    there: T | undefined,
    thingOf: (value: T) => number,
    settle: Settle<T>,
  ): T | undefined {
    if (here === undefined || there === undefined) {
      const only = here ?? there;
      // Missing on the other side it was removed there, unless it is new.
      return only === undefined || this.#known.has(thingOf(only)) ? undefined : only;
    }
    if (thingOf(here) === thingOf(there)) return this.#prefersHere ? here : there;
    if (this.#known.has(thingOf(there))) return here;
    return this.#known.has(thingOf(here)) ? there : settle(here, there);
  }

  members<T>(here: Members<T>, there: Members<T>, thingOf: (member: T) => number, settle: Settle<T>): T[] {
    return [...new Set([...there.keys(), ...here.keys()])]
      .map((key) => this.#choose(here.get(key), there.get(key), thingOf, settle))
      .filter((member) => member !== undefined);
  }

  settings(here: unknown, there: unknown, place: Place = []): unknown {
    // Nearly all is, and an order can have 50,000 channels.
    if (JSON.stringify(here) === JSON.stringify(there)) return here;
    if (isRecord(here) || isRecord(there)) {
      const [mine, theirs] = [here ?? {}, there ?? {}] as [JsonRecord, JsonRecord];
      const names = [...new Set([...Object.keys(theirs), ...Object.keys(mine)])];
      const joined = names.map((name) => [name, this.settings(mine[name], theirs[name], [...place, name])]);
      return textRecord(Object.fromEntries(joined.filter(([, value]) => value !== undefined)));
    }
    const thingOf = (value: unknown) => settingThing(place, value);
    if (isCollection(place)) return this.members(membersOf(here), membersOf(there), thingOf, this.#conflict);
    const [mine, theirs] = [here, there].map((value) => (isEmpty(value) ? undefined : value));
    return this.#choose(mine, theirs, thingOf, this.#conflict);
  }

  /** What was added to the one order comes last in the other, which somebody has made anew. */
  order<T extends string>(here: readonly T[], there: readonly T[]): T[] {
    const [mine, theirs] = [new Set(here), new Set(there)];
    const isAlike = isSameOrder(
      here.filter((key) => theirs.has(key)),
      there.filter((key) => mine.has(key)),
    );
    const hasMoved = this.#isRearranged(here);
    if (!isAlike && hasMoved === this.#isRearranged(there)) this.hasConflict = true;
    return [...new Set(hasMoved ? [...here, ...there] : [...there, ...here])];
  }

  #isRearranged(order: readonly string[]): boolean {
    const places = order
      .map((key) => this.#known.get(orderedThing(key)))
      .filter((place) => place !== undefined);
    return places.some((place, index) => index > 0 && place < places[index - 1]!);
  }

  readonly #conflict = <T>(here: T): T => {
    this.hasConflict = true;
    return here;
  };
}
