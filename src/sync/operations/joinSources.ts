import type { ProviderProfile } from '../../core/providerProfile';
import { applyFavoriteOrder } from '../../library/collections/favorites';
import { joinRecentlyWatched } from '../../library/collections/recentlyWatched';
import type { CollectionItem, RecentlyWatchedItem } from '../../library/collectionTypes';
import { normalizeLibraryCustomizationState } from '../../library/customization/normalizeLibraryCustomizationState';
import type { ProviderSyncCrypto } from '../../native/providerSyncCrypto';
import type { ContentDigests, DigestedSource } from '../formats/contentDigest';
import type { JsonRecord } from '../formats/jsonChecks';
import { type ProviderSyncSource, providerOfEntry } from '../formats/ProviderSyncSource';
import { loginOf, thingsOfGuides, thingsOfProvider } from '../formats/providerThings';
import { favoriteThing, settingsOf, type Thing, watchedThing } from '../formats/syncedThings';
import { asNewcomer } from './asNewcomer';
import { joinGuides, joinProfiles } from './joinProfiles';
import { type JoinRule, type Side, ThreeWayJoin } from './ThreeWayJoin';
import { findTwins, underSharedIds } from './underSharedIds';

/** What comes of a thing, by how it stands here, and then by how it stands there. */
export const JOIN_RULE: JoinRule = {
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
  /** Whose change counts where only people can tell. */
  answer?: Side;
}

export interface JoinedSources {
  source: ProviderSyncSource;
  /** Only people can tell whose new login or whose order counts; the source is no more than a proposal then. */
  hasQuestion: boolean;
}

/** Each device goes on showing its own provider, as long as there is one. */
export const shownProviderId = (
  { currentProviderId: shownId }: ProviderSyncSource,
  { profiles, currentProviderId }: Pick<ProviderSyncSource, 'profiles' | 'currentProviderId'>,
) => (profiles.some(({ id }) => id === shownId) ? shownId : currentProviderId);

const idsOf = (profiles: readonly ProviderProfile[]) => new Set(profiles.map(({ id }) => id));

/** What this device and another one have come to together since they last agreed. */
export async function joinSources(
  { agreed, sent = [], local, remote, isJoining = false, isOutdatedThere = false, answer }: SourcesToJoin,
  crypto: Pick<ProviderSyncCrypto, 'digest'>,
): Promise<JoinedSources> {
  const storedThings = knownProviderThings(agreed, local, remote);
  const sentThings = new Set(sent);
  const isStored = async (thing: string) => storedThings.has(await crypto.digest(thing));
  const twins = await findTwins(local.source.profiles, remote.source.profiles, isStored);
  const shared = underSharedIds(local.source, twins);
  const there = withoutDoubles(remote.source, shared);
  const own = withoutDoubles(shared, remote.source);
  const here = isJoining ? asNewcomer(own, there) : own;

  const known = new Map<Thing, number>((agreed.things ?? []).map((thing, place) => [thing, place]));
  const formerIds = new Map([...twins].map(([former, id]) => [id, former]));
  for (const profile of [...here.profiles, ...there.profiles]) {
    const things = [...thingsOfProvider(profile)];
    const former = thingsOfProvider({ ...profile, id: formerIds.get(profile.id) ?? profile.id });
    const storedForms = [...things, ...former];
    for (const [index, form] of storedForms.entries()) await recall(form, things[index % things.length]!);
  }
  for (const thing of [...thingsOfGuides(here), ...thingsOfGuides(there)]) await recall(thing, thing);

  async function recall(storedForm: string, thing: string): Promise<void> {
    const digest = await crypto.digest(storedForm);
    if (storedThings.has(digest)) known.set(thing, 0);
    if (sentThings.has(digest)) sentThings.add(thing);
  }

  const listed = { here: idsOf(local.source.profiles), there: idsOf(remote.source.profiles) };
  const preferred = isOutdatedThere ? 'here' : 'there';
  const join = new ThreeWayJoin({
    rule: JOIN_RULE,
    known,
    sent: sentThings,
    hasHad(side, providerId) {
      if (side === 'there' && isOutdatedThere) return false;
      return providerId === undefined ? side === 'there' || !isJoining : listed[side].has(providerId);
    },
    preferred,
    answer: isJoining || isOutdatedThere ? preferred : answer,
    isOutdatedThere,
  });
  return { source: joinAll(join, here, there), hasQuestion: join.hasQuestion };
}

/**
 * Where the other side has given a provider the login that a second one has here, both are the same: what was made of
 * the second one is taken for what was made of the first.
 */
function withoutDoubles(source: ProviderSyncSource, other: ProviderSyncSource): ProviderSyncSource {
  const own = new Map(source.profiles.map((profile) => [profile.id, loginOf(profile)]));
  const others = new Map(other.profiles.map((profile) => [loginOf(profile), profile.id]));
  const listedThere = idsOf(other.profiles);
  for (const [id, login] of own) {
    const sameId = others.get(login);
    // Whoever has both with one login wants it so.
    const isDouble = sameId && !listedThere.has(id) && own.has(sameId) && own.get(sameId) !== login;
    if (isDouble) return withoutDoubles(foldProvider(source, id, sameId), other);
  }
  return source;
}

function foldProvider(source: ProviderSyncSource, id: string, into: string): ProviderSyncSource {
  const part = (isKept: (providerId: string) => boolean): ProviderSyncSource => {
    const { profiles, favoriteOrder } = source.libraryCustomization;
    const isListed = (entry: { libraryKey: string; providerId?: string }) => isKept(providerOfEntry(entry));
    return {
      ...source,
      profiles: source.profiles.filter((profile) => isKept(profile.id)),
      favorites: source.favorites.filter(isListed),
      recentlyWatched: source.recentlyWatched.filter(isListed),
      libraryCustomization: {
        version: 1,
        profiles: Object.fromEntries(Object.entries(profiles).filter(([providerId]) => isKept(providerId))),
        favoriteOrder: favoriteOrder?.filter((libraryKey) => isListed({ libraryKey })),
      },
    };
  };
  const join = new ThreeWayJoin({
    rule: JOIN_RULE,
    known: new Map(),
    sent: new Set(),
    hasHad: () => false,
    preferred: 'there',
    answer: 'there',
    isOutdatedThere: false,
  });
  const folded = underSharedIds(
    part((providerId) => providerId === id),
    new Map([[id, into]]),
  );
  return joinAll(
    join,
    folded,
    part((providerId) => providerId !== id),
  );
}

function joinAll(
  join: ThreeWayJoin,
  here: ProviderSyncSource,
  there: ProviderSyncSource,
): ProviderSyncSource {
  const profiles = joinProfiles(join, here.profiles, there.profiles);
  const globalAdditionalEpgUrls =
    here.globalAdditionalEpgUrls || there.globalAdditionalEpgUrls
      ? joinGuides(join, here.globalAdditionalEpgUrls, there.globalAdditionalEpgUrls)
      : undefined;
  const { favorites, recentlyWatched } = joinEntries(
    join,
    entriesOf(here, profiles),
    entriesOf(there, profiles),
  );
  const settings = join.settings(settingsOf(here), settingsOf(there)) as JsonRecord;
  const favoriteOrder = join.favoriteOrder(
    here.libraryCustomization.favoriteOrder,
    there.libraryCustomization.favoriteOrder,
  );

  const ids = idsOf(profiles);
  const library = Object.entries(settings.library as JsonRecord).filter(([id]) => ids.has(id));
  return {
    profiles,
    currentProviderId: shownProviderId(here, { profiles, currentProviderId: there.currentProviderId }),
    providerUserAgent: String(settings.providerUserAgent),
    ...(globalAdditionalEpgUrls && { globalAdditionalEpgUrls }),
    libraryCustomization: normalizeLibraryCustomizationState({
      profiles: Object.fromEntries(library),
      favoriteOrder:
        favoriteOrder && applyFavoriteOrder(favorites, favoriteOrder).map(({ libraryKey }) => libraryKey),
    }),
    favorites,
    recentlyWatched,
  };
}

/** Notes of earlier versions name the list of providers only as a whole: it is known where one side still has it. */
function knownProviderThings(
  { providerThings, providersDigest }: Partial<ContentDigests>,
  ...sides: DigestedSource[]
): ReadonlySet<string> {
  const unchanged = sides.find(({ digests }) => digests.providersDigest === providersDigest);
  return new Set(providerThings ?? unchanged?.digests.providerThings);
}

type Entries = Pick<ProviderSyncSource, 'favorites' | 'recentlyWatched'>;

const byKey = <T extends CollectionItem>(entries: readonly T[]) =>
  new Map(entries.map((entry) => [entry.libraryKey, entry]));

/** Those of the providers that there are. An address that was found with another login plays no more, and holds it. */
function entriesOf(
  { profiles, favorites, recentlyWatched }: ProviderSyncSource,
  joined: readonly ProviderProfile[],
): Entries {
  const logins = new Map(profiles.map((profile) => [profile.id, loginOf(profile)]));
  const ids = idsOf(joined);
  const outdated = new Set(
    joined.filter((profile) => logins.get(profile.id) !== loginOf(profile)).map(({ id }) => id),
  );
  const isListed = (entry: CollectionItem) => ids.has(providerOfEntry(entry));
  const withoutOldAddress = (entry: RecentlyWatchedItem): RecentlyWatchedItem => {
    if (!entry.directSource || !outdated.has(providerOfEntry(entry))) return entry;
    const { directSource: _, ...rest } = entry;
    return rest;
  };
  return {
    favorites: favorites.filter(isListed),
    recentlyWatched: recentlyWatched.filter(isListed).map(withoutOldAddress),
  };
}

/** In the order in which devices keep them. */
function joinEntries(join: ThreeWayJoin, here: Entries, there: Entries): Entries {
  const favorites = join.members(byKey(here.favorites), byKey(there.favorites), {
    thingOf: favoriteThing,
    providerOf: (entry) => providerOfEntry(entry),
    settle: (one, other) => (one.addedAt > other.addedAt ? one : other),
  });
  const watchedHere = byKey(here.recentlyWatched);
  const recentlyWatched = join
    .members(watchedHere, byKey(there.recentlyWatched), {
      thingOf: watchedThing,
      providerOf: (entry) => providerOfEntry(entry),
      settle: (one, other) => joinRecentlyWatched([one], [other])[0]!,
    })
    .map((entry) => {
      const directSource = entry.directSource ?? watchedHere.get(entry.libraryKey)?.directSource;
      return directSource ? { ...entry, directSource } : entry;
    });
  return { favorites: applyFavoriteOrder(favorites), recentlyWatched: joinRecentlyWatched(recentlyWatched) };
}
