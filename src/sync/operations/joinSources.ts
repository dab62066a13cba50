import type { ProviderProfile } from '../../core/providerProfile';
import { applyFavoriteOrder } from '../../library/collections/favorites';
import { joinRecentlyWatched } from '../../library/collections/recentlyWatched';
import type { CollectionItem } from '../../library/collectionTypes';
import { normalizeLibraryCustomizationState } from '../../library/customization/normalizeLibraryCustomizationState';
import type { ContentDigests, DigestedSource } from '../formats/contentDigest';
import type { JsonRecord } from '../formats/jsonChecks';
import { type ProviderSyncSource, providerOfEntry } from '../formats/ProviderSyncSource';
import { favoriteThing, settingsOf, watchedThing } from '../formats/syncedThings';
import { ThreeWayJoin } from './ThreeWayJoin';
import { underSharedIds } from './underSharedIds';

/** Each device goes on showing its own provider, as long as there is one. */
export const shownProviderId = (
  { currentProviderId: shownId }: ProviderSyncSource,
  { profiles, currentProviderId }: Pick<ProviderSyncSource, 'profiles' | 'currentProviderId'>,
) => (profiles.some(({ id }) => id === shownId) ? shownId : currentProviderId);

const byKey = <T extends CollectionItem>(entries: readonly T[]) =>
  new Map(entries.map((entry) => [entry.libraryKey, entry]));

type Entries = Pick<ProviderSyncSource, 'favorites' | 'recentlyWatched'>;

export function ofProviders(
  profiles: readonly ProviderProfile[],
  { favorites, recentlyWatched }: Entries,
): Entries {
  const ids = new Set(profiles.map(({ id }) => id));
  const isListed = (entry: CollectionItem) => ids.has(providerOfEntry(entry));
  return { favorites: favorites.filter(isListed), recentlyWatched: recentlyWatched.filter(isListed) };
}

/** In the order in which devices keep them. */
export function joinEntries(join: ThreeWayJoin, here: Entries, there: Entries): Entries {
  const favorites = join.members(
    byKey(here.favorites),
    byKey(there.favorites),
    favoriteThing,
    (one, other) => (one.addedAt > other.addedAt ? one : other),
  );
  const recentlyWatched = join.members(
    byKey(here.recentlyWatched),
    byKey(there.recentlyWatched),
    watchedThing,
    (one, other) => joinRecentlyWatched([one], [other])[0]!,
  );
  return { favorites: applyFavoriteOrder(favorites), recentlyWatched: joinRecentlyWatched(recentlyWatched) };
}

/** As far as people have a say in it. */
const textOfProviders = ({ profiles, globalAdditionalEpgUrls = [] }: ProviderSyncSource) =>
  JSON.stringify([
    profiles.map(({ updatedAt, providerInfo, ...profile }) => profile),
    globalAdditionalEpgUrls,
  ]);

/**
 * What this device and another one have come to together since they last agreed, or null when people have to say whose
 * change is right. The list of providers is not taken apart: nobody wants half of two lists.
 */
export function joinSources(
  agreed: Partial<ContentDigests>,
  { source, digests: { providersDigest: here } }: DigestedSource,
  { source: remote, digests: { providersDigest: there } }: DigestedSource,
): ProviderSyncSource | null {
  const haveBothChanged = here !== there && ![here, there].includes(agreed.providersDigest ?? '');
  const local = haveBothChanged ? underSharedIds(source, remote.profiles) : source;
  if (haveBothChanged && textOfProviders(local) !== textOfProviders(remote)) return null;
  const hasOwnProviders = here !== there && there === agreed.providersDigest;
  const { profiles, globalAdditionalEpgUrls, currentProviderId } = hasOwnProviders ? local : remote;
  const ids = new Set(profiles.map(({ id }) => id));

  // The address of an entry belongs to the login of its provider.
  const join = new ThreeWayJoin(agreed.things ?? [], hasOwnProviders);
  const { favorites, recentlyWatched } = joinEntries(
    join,
    ofProviders(profiles, local),
    ofProviders(profiles, remote),
  );
  const settings = join.settings(settingsOf(local), settingsOf(remote)) as JsonRecord;
  const orders = [local, remote].map(({ libraryCustomization }) => libraryCustomization.favoriteOrder);
  const favoriteOrder = orders[0] && orders[1] ? join.order(orders[0], orders[1]) : (orders[0] ?? orders[1]);
  if (join.hasConflict) return null;

  const library = Object.entries(settings.library as JsonRecord).filter(([id]) => ids.has(id));
  return {
    profiles,
    currentProviderId: shownProviderId(local, { profiles, currentProviderId }),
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
