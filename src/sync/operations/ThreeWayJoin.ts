import { isSameOrder } from '../../library/customization/storedOrder';
import { textRecord } from '../../library/customization/textRecord';
import { isRecord, type JsonRecord } from '../formats/jsonChecks';
import {
  favoriteOrderThing,
  isCollection,
  ORDER_THING,
  orderedThing,
  type Place,
  providerOfPlace,
  settingThing,
  type Thing,
} from '../formats/syncedThings';

export type Side = 'here' | 'there';

/** How something stands on one side, seen from what both once knew. */
export type Standing =
  /** It had this, and has it no more. */
  | 'removed'
  /** It never had this. */
  | 'absent'
  | 'known'
  /** Made or changed since. */
  | 'new';

export type Outcome = 'nothing' | Side | 'both';

/** By how something stands here, and then by how it stands there. */
export type JoinRule = Readonly<Record<Standing, Readonly<Record<Standing, Outcome>>>>;

export interface JoinTerms {
  rule: JoinRule;
  /** The things that both had, with their places. */
  known: ReadonlyMap<Thing, number>;
  /** What this device may have sent since: there it is no change of somebody else. */
  sent: ReadonlySet<Thing>;
  /**
   * What both had before, and when this device made its changes. Whoever brings it back to a cloud that was set back had
   * not heard of what took its place: that is no change.
   */
  former: ReadonlySet<Thing>;
  /** Whether a side has removed what it lacks of a provider: one that never had the provider has not. */
  hasHad(side: Side, providerId?: string): boolean;
  /** The side that counts where both have set something in different ways, and nobody is asked. */
  preferred: Side;
  /** What people have answered, or would: without it they are asked. */
  answer?: Side;
  /** What is there is older than what both knew, so that nothing here is out of date. */
  isOutdatedThere: boolean;
}

type Members<T> = ReadonlyMap<string, T>;

interface Choice<T> {
  thingOf(value: T): Thing;
  providerId?: string;
  /** Gives one for both, where both have set it. */
  settle?(here: T, there: T): T;
}

/** How far an order is another one than both knew. */
type OrderChange = 'none' | 'additions' | 'made';

const isSame = (here: unknown, there: unknown): boolean =>
  here === there || (Array.isArray(here) && Array.isArray(there) && isSameOrder(here, there));
const withoutEmpty = <T>(list: readonly T[] | undefined) => (list?.length ? list : undefined);
const membersOf = (list: unknown): Members<string> =>
  new Map(((list ?? []) as string[]).map((member) => [member, member]));

/** Joins what two sides have made of what they once had alike, thing by thing. */
export class ThreeWayJoin {
  /**
   * For each thing that both have changed, and of which nobody but the person can say whose is right: the provider whose
   * login it is, or nothing for an order.
   */
  readonly questions: (string | undefined)[] = [];
  readonly #terms: JoinTerms;

  constructor(terms: JoinTerms) {
    this.#terms = terms;
  }

  choose<T>(here: T | undefined, there: T | undefined, choice: Choice<T>): T | undefined {
    if (this.#isReplaced(here, there, choice.thingOf)) return here;
    const stand = (side: Side, value: T | undefined): Standing => {
      if (value === undefined) return this.#terms.hasHad(side, choice.providerId) ? 'removed' : 'absent';
      const thing = choice.thingOf(value);
      const isKnown =
        side === 'here' ? this.isKnown(thing) && !this.#terms.isOutdatedThere : this.#isOldThere(thing);
      return isKnown ? 'known' : 'new';
    };
    switch (this.#terms.rule[stand('here', here)][stand('there', there)]) {
      case 'nothing':
        return undefined;
      case 'here':
        return here;
      case 'there':
        return there;
      case 'both': {
        const { settle = this.prefer } = choice;
        return settle(here as T, there as T);
      }
    }
  }

  isKnown(thing: Thing): boolean {
    return this.#terms.known.has(thing);
  }

  #isOldThere(thing: Thing): boolean {
    return this.isKnown(thing) || this.#terms.sent.has(thing);
  }

  /** What is there had its place here before what is here now. */
  #isReplaced<T>(here: T | undefined, there: T | undefined, thingOf: (value: T) => Thing): boolean {
    const { former } = this.#terms;
    if (former.size === 0 || here === undefined || there === undefined) return false;
    return former.has(thingOf(there)) && thingOf(here) !== thingOf(there);
  }

  get isOutdatedThere(): boolean {
    return this.#terms.isOutdatedThere;
  }

  readonly prefer = <T>(here: T, there: T): T => (this.#terms.preferred === 'here' ? here : there);

  /** For what nobody but the person can decide. */
  ask<T>(here: T, there: T, providerName?: string): T {
    const { answer } = this.#terms;
    if (!answer) this.questions.push(providerName);
    return answer === 'here' ? here : there;
  }

  members<T>(
    here: Members<T>,
    there: Members<T>,
    { providerOf, ...choice }: Omit<Choice<T>, 'providerId'> & { providerOf?(member: T): string | undefined },
  ): T[] {
    return [...new Set([...there.keys(), ...here.keys()])]
      .map((key) => {
        const [mine, theirs] = [here.get(key), there.get(key)];
        return this.choose(mine, theirs, { ...choice, providerId: providerOf?.((mine ?? theirs) as T) });
      })
      .filter((member) => member !== undefined);
  }

  settings(here: unknown, there: unknown, place: Place = []): unknown {
    if (isRecord(here) || isRecord(there)) {
      const [mine, theirs] = [here ?? {}, there ?? {}] as [JsonRecord, JsonRecord];
      const names = [...new Set([...Object.keys(theirs), ...Object.keys(mine)])];
      const joined = names.map((name) => [name, this.settings(mine[name], theirs[name], [...place, name])]);
      return textRecord(Object.fromEntries(joined.filter(([, value]) => value !== undefined)));
    }
    // Nearly all is, and an order can have 50,000 channels.
    if (isSame(here, there)) return here;
    const thingOf = (value: unknown) => settingThing(place, value);
    const providerId = providerOfPlace(place);
    if (isCollection(place)) {
      return this.members(membersOf(here), membersOf(there), { thingOf, providerOf: () => providerId });
    }
    if (!Array.isArray(here ?? there)) return this.choose(here, there, { thingOf, providerId });
    return this.#order(here as string[], there as string[], thingOf, (order, side) => {
      const isKnown = side === 'here' ? this.isKnown(thingOf(order)) : this.#isOldThere(thingOf(order));
      return isKnown ? 'none' : 'made';
    });
  }

  favoriteOrder<T extends string>(
    here: readonly T[] | undefined,
    there: readonly T[] | undefined,
  ): readonly T[] | undefined {
    const { known } = this.#terms;
    const placeOf = (key: string) => known.get(orderedThing(key));
    const hadOrder =
      known.has(ORDER_THING) ||
      [here, there].some((order) => order?.some((key) => placeOf(key) !== undefined));
    return this.#order(here, there, favoriteOrderThing, (order) => {
      const places = order.map(placeOf).filter((place) => place !== undefined);
      const isMoved = places.some((place, index) => index > 0 && place < places[index - 1]!);
      if (isMoved || !hadOrder) return 'made';
      return places.length < order.length ? 'additions' : 'none';
    });
  }

  /** What was added to the one order comes last in the other, which somebody has made anew. */
  #order<T extends string>(
    here: readonly T[] | undefined,
    there: readonly T[] | undefined,
    thingOf: (order: readonly T[]) => Thing,
    changeOf: (order: readonly T[], side: Side) => OrderChange,
  ): readonly T[] | undefined {
    const [mine, theirs] = [withoutEmpty(here), withoutEmpty(there)];
    // To make one takes an evening, and to let go of it a press.
    if (!mine || !theirs) return mine ?? theirs ?? here ?? there;
    if (this.#isReplaced(mine, theirs, thingOf)) return mine;
    const [changeHere, changeThere] = [changeOf(mine, 'here'), changeOf(theirs, 'there')];
    if (changeThere === 'none') return mine;
    const join = (first: readonly T[], second: readonly T[]) => [...new Set([...first, ...second])];
    const [joinedHere, joinedThere] = [join(mine, theirs), join(theirs, mine)];
    if (this.#terms.isOutdatedThere) return this.prefer(joinedHere, joinedThere);
    if (changeHere === 'none') return theirs;
    if (changeHere !== changeThere) return changeHere === 'made' ? joinedHere : joinedThere;
    const [listedHere, listedThere] = [new Set(mine), new Set(theirs)];
    const isAlike = isSameOrder(
      mine.filter((key) => listedThere.has(key)),
      theirs.filter((key) => listedHere.has(key)),
    );
    return changeHere === 'made' && !isAlike
      ? this.ask(joinedHere, joinedThere)
      : this.prefer(joinedHere, joinedThere);
  }
}
