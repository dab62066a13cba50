/*
 * Joins the provider lists and the extra guide addresses of two sides through a three-way join,
 * which tells a removal from an addition by what was known before. Providers are paired by id: one
 * that a single side has is kept or dropped as a whole, while one that both have is joined field
 * by field. There the login is settled first, since it decides which side supplies the fields that
 * are not joined singly.
 */
import { differsInConnection, loginOf } from '../../core/profiles/sameProvider';
import type { ProviderProfile } from '../../core/providerProfile';
import { providerThing } from '../formats/providerThings';
import type { Side, ThreeWayJoin } from './ThreeWayJoin';

type Profiles = readonly ProviderProfile[];

const byId = (profiles: Profiles) => new Map(profiles.map((profile) => [profile.id, profile]));
const textsOf = (list: readonly string[] = []) => new Map(list.map((text) => [text, text]));

/** Guide addresses are joined one by one. */
export const joinGuides = (
  join: ThreeWayJoin,
  here: readonly string[] | undefined,
  there: readonly string[] | undefined,
  providerId?: string,
): string[] =>
  join.members(textsOf(here), textsOf(there), {
    thingOf: (guide) => providerThing(providerId, 'guide', guide),
    providerOf: () => providerId,
  });

/** The providers of both sides, each with the name, the picture and the login that count. */
export function joinProfiles(join: ThreeWayJoin, here: Profiles, there: Profiles): ProviderProfile[] {
  const [mine, theirs] = [byId(here), byId(there)];
  /** With a new name or a new login it is more than what the other side has removed. */
  const thingOf = ({ id, name, ...profile }: ProviderProfile) => {
    const things = [
      providerThing(id, 'name', name),
      providerThing(id, 'login', loginOf({ id, name, ...profile })),
    ];
    return things.find((thing) => !join.isKnown(thing)) ?? things[0]!;
  };
  // Ids from there come first, then those that only this side has: home, a here and home, b there
  // give home, b, a.
  return [...new Set([...theirs.keys(), ...mine.keys()])]
    .map((id) => {
      const [one, other] = [mine.get(id), theirs.get(id)];
      return one && other ? joinProfile(join, one, other) : join.choose(one, other, { thingOf });
    })
    .filter((profile) => profile !== undefined);
}

function joinProfile(join: ThreeWayJoin, here: ProviderProfile, there: ProviderProfile): ProviderProfile {
  const { id: providerId } = there;
  const [loginHere, loginThere] = [loginOf(here), loginOf(there)];
  const isSameLogin = loginHere === loginThere;
  // Somebody may have gone on from the earlier state, and then it has a newer login.
  const isNewerThere = (there.updatedAt ?? '') > (here.updatedAt ?? '');
  // Equal or missing times leave this side's value standing, as only a strictly later time there
  // wins.
  const newer = <T>(one: T, other: T) => (isNewerThere ? other : one);
  const prefer = join.isOutdatedThere ? newer : join.prefer;
  // A question can arise only where the logins differ, the other side is not outdated and
  // differsInConnection is false.
  const needsNobody = isSameLogin || join.isOutdatedThere || differsInConnection(here, there);
  const login = join.choose(loginHere, loginThere, {
    thingOf: (text) => providerThing(providerId, 'login', text),
    providerId,
    settle: needsNobody ? prefer : (one, other) => join.ask(one, other, here.name),
  });
  const side: Side = login === loginThere ? 'there' : 'here';
  const base = side === 'there' ? there : here;
  const chosen = <Name extends 'name' | 'icon' | 'syncPriority' | 'epgUrl'>(
    name: Name,
    settle: (one: string, other: string) => string = prefer,
  ) =>
    join.choose<string>(here[name], there[name], {
      thingOf: (value) => providerThing(providerId, name, value),
      providerId,
      settle,
    });

  // This has to come before epgUrl is chosen, as that may add the guide that loses to this same
  // array.
  const guides = joinGuides(join, here.additionalEpgUrls, there.additionalEpgUrls, providerId);
  const epgUrl = chosen('epgUrl', (one, other) => {
    // It holds the login where a server has a guide of its own.
    if (!isSameLogin) return side === 'there' ? other : one;
    const counts = prefer(one, other);
    // Of x here and y there, where y counts, x moves into the additional guides and is not lost.
    guides.push(...[one, other].filter((guide) => guide !== counts && !guides.includes(guide)));
    return counts;
  });
  // An undefined result overrides the value from base, so a removed picture does not come back
  // with it; the filter below then drops the key.
  const members = {
    ...base,
    name: chosen('name'),
    icon: chosen('icon'),
    syncPriority: chosen('syncPriority'),
    epgUrl,
    additionalEpgUrls: guides.length > 0 ? guides : there.additionalEpgUrls && [],
    updatedAt: [here.updatedAt, there.updatedAt]
      .filter((time) => time !== undefined)
      .sort()
      .at(-1),
  };
  const given = Object.entries(members).filter(([, value]) => value !== undefined);
  return Object.fromEntries(given) as unknown as ProviderProfile;
}
