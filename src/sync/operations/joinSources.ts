import type { ProviderSyncCrypto } from '../../native/providerSyncCrypto';
import type { ContentDigests, DigestedSource } from '../formats/contentDigest';
import type { ProviderSyncSource } from '../formats/ProviderSyncSource';
import { notedLogins, thingsOfGuides, thingsOfProvider } from '../formats/providerThings';
import type { Thing } from '../formats/syncedThings';
import { asNewcomer } from './asNewcomer';
import { idsOf, joinContents } from './joinContents';
import { type JoinRule, type Side, ThreeWayJoin } from './ThreeWayJoin';
import { findTwins, underSharedIds } from './underSharedIds';
import { withoutDoubles } from './withoutDoubles';

/** What comes of a thing, by how it stands here, and then by how it stands there. */
const JOIN_RULE: JoinRule = {
  removed: { removed: 'nothing', absent: 'nothing', known: 'nothing', new: 'there' },
  absent: { removed: 'nothing', absent: 'nothing', known: 'there', new: 'there' },
  known: { removed: 'nothing', absent: 'here', known: 'there', new: 'there' },
  new: { removed: 'here', absent: 'here', known: 'here', new: 'both' },
};

export interface SourcesToJoin {
  /** What both sides had when they last agreed, as far as that is known. Of all else nothing goes. */
  agreed: Partial<ContentDigests>;
  /** What this device has sent since, without ever knowing whether it has arrived. */
  sent?: readonly Thing[];
  local: DigestedSource;
  remote: DigestedSource;
  /** This device comes into the household of the other side, which has its own list of providers. */
  isJoining?: boolean;
  /** The other side is back at an earlier state: what it lacks was never removed. */
  isOutdatedThere?: boolean;
  /** What this device had when it made its changes, or before: the other side can only have brought it back. */
  former?: readonly Thing[];
  /** The side that counts where both have set something in different ways, and nobody is asked. */
  preferred?: Side;
  /** Whose change counts where only people can tell. */
  answer?: Side;
}

export interface JoinedSources {
  source: ProviderSyncSource;
  /** Only people can tell whose new login or whose order counts; the source is no more than a proposal then. */
  hasQuestion: boolean;
  /** Where nothing else is in question: the providers whose login is. */
  askedProviders?: string[];
}

/** Of two parts of one side, nothing was ever removed. */
const keepAll = () =>
  new ThreeWayJoin({
    rule: JOIN_RULE,
    known: new Map(),
    sent: new Set(),
    former: new Set(),
    hasHad: () => false,
    preferred: 'there',
    answer: 'there',
    isOutdatedThere: false,
  });

/** What this device and another one have come to together since they last agreed. */
export async function joinSources(
  { agreed, sent = [], former = [], local, remote, preferred = 'there', answer, ...terms }: SourcesToJoin,
  crypto: Pick<ProviderSyncCrypto, 'digest'>,
): Promise<JoinedSources> {
  const { isJoining = false, isOutdatedThere = false } = terms;
  const storedThings = knownProviderThings(agreed, local, remote);
  const sentThings = new Set(sent);
  const formerThings = new Set(former);
  const isStored = async (thing: string) => storedThings.has(await crypto.digest(thing));
  const twins = await findTwins(local.source.profiles, remote.source.profiles, isStored);
  const shared = underSharedIds(local.source, twins);
  const there = withoutDoubles(remote.source, shared, keepAll);
  const own = withoutDoubles(shared, remote.source, keepAll, isJoining);
  const here = isJoining ? asNewcomer(own, there) : own;

  const known = new Map<Thing, number>((agreed.things ?? []).map((thing, place) => [thing, place]));
  const formerIds = new Map([...twins].map(([former, id]) => [id, former]));
  for (const profile of [...here.profiles, ...there.profiles]) {
    const things = [...thingsOfProvider(profile)];
    const ids = new Set([profile.id, formerIds.get(profile.id) ?? profile.id]);
    const storedForms = [...ids].flatMap((id) =>
      notedLogins(profile).flatMap((login) => [...thingsOfProvider({ ...profile, id }, login)]),
    );
    for (const [index, form] of storedForms.entries()) await recall(form, things[index % things.length]!);
  }
  for (const thing of [...thingsOfGuides(here), ...thingsOfGuides(there)]) await recall(thing, thing);

  async function recall(storedForm: string, thing: string): Promise<void> {
    const digest = await crypto.digest(storedForm);
    if (storedThings.has(digest)) known.set(thing, 0);
    if (sentThings.has(digest)) sentThings.add(thing);
    if (formerThings.has(digest)) formerThings.add(thing);
  }

  const listed = { here: idsOf(local.source.profiles), there: idsOf(remote.source.profiles) };
  // Both had it under the id from here: there it was removed and typed anew, with nothing that was made of it.
  for (const profile of local.source.profiles) {
    const twin = twins.get(profile.id);
    for (const thing of twin ? thingsOfProvider(profile) : []) {
      if (await isStored(thing)) listed.there.delete(twin!);
    }
  }
  const join = new ThreeWayJoin({
    rule: JOIN_RULE,
    known,
    sent: sentThings,
    former: formerThings,
    hasHad(side, providerId) {
      if (side === 'there' && isOutdatedThere) return false;
      return providerId === undefined ? side === 'there' || !isJoining : listed[side].has(providerId);
    },
    preferred,
    answer: isJoining || isOutdatedThere ? preferred : answer,
    isOutdatedThere,
  });
  const source = joinContents(join, here, there);
  const askedProviders = join.questions.filter((name) => name !== undefined);
  const isOnlyLogins = askedProviders.length > 0 && askedProviders.length === join.questions.length;
  return { source, hasQuestion: join.questions.length > 0, ...(isOnlyLogins && { askedProviders }) };
}

/** Notes of earlier versions name the list of providers only as a whole: it is known where one side still has it. */
function knownProviderThings(
  { providerThings, providersDigest }: Partial<ContentDigests>,
  ...sides: DigestedSource[]
): ReadonlySet<string> {
  const unchanged = sides.find(({ digests }) => digests.providersDigest === providersDigest);
  return new Set(providerThings ?? unchanged?.digests.providerThings);
}
