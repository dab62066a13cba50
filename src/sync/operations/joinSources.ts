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
  { agreed, local, remote, isJoining = false, isOutdatedThere = false, answer }: SourcesToJoin,
  crypto: Pick<ProviderSyncCrypto, 'digest'>,
): Promise<JoinedSources> {
  const stored = knownProviderThings(agreed, local, remote);
  const isStored = async (thing: string) => stored.size > 0 && stored.has(await crypto.digest(thing));
  const there = remote.source;
  const twins = await findTwins(local.source.profiles, there.profiles, isStored);
  const moved = underSharedIds(local.source, twins);
  const here = isJoining ? asNewcomer(moved, there) : moved;

  const known = new Map<Thing, number>((agreed.things ?? []).map((thing, place) => [thing, place]));
  const formerIds = new Map([...twins].map(([former, id]) => [id, former]));
  for (const profile of [...here.profiles, ...there.profiles]) {
    const things = [...thingsOfProvider(profile)];
    const former = thingsOfProvider({ ...profile, id: formerIds.get(profile.id) ?? profile.id });
    const storedForms = [...things, ...former];
    for (const [index, form] of storedForms.entries()) {
      if (await isStored(form)) known.set(things[index % things.length]!, 0);
    }
  }
  for (const thing of [...thingsOfGuides(here), ...thingsOfGuides(there)]) {
    if (await isStored(thing)) known.set(thing, 0);
  }

  const listed = { here: idsOf(local.source.profiles), there: idsOf(there.profiles) };
  const preferred = isOutdatedThere ? 'here' : 'there';
  const join = new ThreeWayJoin({
    rule: JOIN_RULE,
    known,
    hasHad(side, providerId) {
      if (side === 'there' && isOutdatedThere) return false;
      return providerId === undefined ? side === 'there' || !isJoining : listed[side].has(providerId);
    },
    preferred,
    answer: isJoining || isOutdatedThere ? preferred : answer,
    isOutdatedThere,
  });

  const profiles = joinProfiles(join, here.profiles, there.profiles, (thing) => known.has(thing));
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
  const source = {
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
  return { source, hasQuestion: join.hasQuestion };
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
