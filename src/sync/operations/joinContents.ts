/*
 * Joins the contents of two devices into one source, leaving to the given join which side wins for
 * each thing. Profiles are joined first, because favourites, watched entries and library settings
 * are kept only for providers that survive there. Entries are then filtered on each side, joined
 * by library key and put in order. The result is built anew from these parts, with the shown
 * provider chosen from this device's point of view.
 */
import { loginOf } from '../../core/profiles/sameProvider';
import type { ProviderProfile } from '../../core/providerProfile';
import { applyFavoriteOrder } from '../../library/collections/favorites';
import { joinRecentlyWatched } from '../../library/collections/recentlyWatched';
import type { CollectionItem, RecentlyWatchedItem } from '../../library/collectionTypes';
import { normalizeLibraryCustomizationState } from '../../library/customization/normalizeLibraryCustomizationState';
import type { JsonRecord } from '../formats/jsonChecks';
import { type ProviderSyncSource, providerOfEntry } from '../formats/ProviderSyncSource';
import { favoriteThing, settingsOf, watchedThing } from '../formats/syncedThings';
import { joinGuides, joinProfiles } from './joinProfiles';
import type { ThreeWayJoin } from './ThreeWayJoin';

/** Each device goes on showing its own provider, as long as there is one. */
export const shownProviderId = (
  { currentProviderId: shownId }: ProviderSyncSource,
  { profiles, currentProviderId }: Pick<ProviderSyncSource, 'profiles' | 'currentProviderId'>,
) => (profiles.some(({ id }) => id === shownId) ? shownId : currentProviderId);

export const idsOf = (profiles: readonly ProviderProfile[]) => new Set(profiles.map(({ id }) => id));

/** All that both sides have, each thing as the join decides. */
export function joinContents(
  join: ThreeWayJoin,
  here: ProviderSyncSource,
  there: ProviderSyncSource,
): ProviderSyncSource {
  const profiles = joinProfiles(join, here.profiles, there.profiles);
  // With no guides on either side the member stays undefined and is left out of the result, rather
  // than appearing as an empty list.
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
  // Settings of a provider that the join has dropped go with it; otherwise they would stay behind
  // without a profile.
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

type Entries = Pick<ProviderSyncSource, 'favorites' | 'recentlyWatched'>;

/**
 * Should a key occur twice, the later entry replaces the earlier one.
 */
const byKey = <T extends CollectionItem>(entries: readonly T[]) =>
  new Map(entries.map((entry) => [entry.libraryKey, entry]));

/** Those of the providers that there are. An address that was found with another login plays no more, and holds it. */
function entriesOf(
  { profiles, favorites, recentlyWatched }: ProviderSyncSource,
  joined: readonly ProviderProfile[],
): Entries {
  const logins = new Map(profiles.map((profile) => [profile.id, loginOf(profile)]));
  const ids = idsOf(joined);
  // Compares each joined login with the one this side had. A profile that this side lacked has no
  // login here and so counts as outdated too.
  const outdated = new Set(
    joined.filter((profile) => logins.get(profile.id) !== loginOf(profile)).map(({ id }) => id),
  );
  const isListed = (entry: CollectionItem) => ids.has(providerOfEntry(entry));
  const withoutOldAddress = (entry: RecentlyWatchedItem): RecentlyWatchedItem => {
    // Only the address is dropped; the entry itself stays in the history.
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
    // The greater addedAt wins, and on a tie the second entry is taken.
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
      // If the joined entry has no address, this device's own is put back. It comes from the
      // filtered entries, so an address with an outdated login does not return this way.
      const directSource = entry.directSource ?? watchedHere.get(entry.libraryKey)?.directSource;
      return directSource ? { ...entry, directSource } : entry;
    });
  return { favorites: applyFavoriteOrder(favorites), recentlyWatched: joinRecentlyWatched(recentlyWatched) };
}
