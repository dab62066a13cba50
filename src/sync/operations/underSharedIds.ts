import { isSameAccount, loginOf } from '../../core/profiles/sameProvider';
import type { ProviderProfile } from '../../core/providerProfile';
import type { CollectionItem, RecentlyWatchedItem } from '../../library/collectionTypes';
import { textRecord } from '../../library/customization/textRecord';
import { buildLibraryKey, parseLibraryKey } from '../../library/keys/libraryKey';
import { type ProviderSyncSource, providerOfEntry } from '../formats/ProviderSyncSource';
import { notedLogins, providerThing } from '../formats/providerThings';

/** The ids of the other side by those here. */
export type Twins = ReadonlyMap<string, string>;

/**
 * The same account is the same provider: where one was typed in on both sides, or typed anew on one, it has two ids.
 * `isKnown` tells of what people set of a provider whether both sides had it.
 */
export async function findTwins(
  here: readonly ProviderProfile[],
  there: readonly ProviderProfile[],
  isKnown: (thing: string) => boolean | Promise<boolean> = () => false,
): Promise<Twins> {
  const lacks = (others: readonly ProviderProfile[]) => {
    const ids = new Set(others.map(({ id }) => id));
    return ({ id }: ProviderProfile) => !ids.has(id);
  };
  const free = there.filter(lacks(here));
  const twins = new Map<string, string>();

  async function match(isSame: (one: ProviderProfile, other: ProviderProfile) => boolean | Promise<boolean>) {
    for (const profile of here.filter(lacks(there))) {
      if (twins.has(profile.id)) continue;
      for (const other of free) {
        if (!(await isSame(profile, other))) continue;
        twins.set(profile.id, other.id);
        free.splice(free.indexOf(other), 1);
        break;
      }
    }
  }

  await match((one, other) => loginOf(one) === loginOf(other));
  // Typed anew on one side as both had it, while the other side has given it a new login.
  async function hadLoginOf(one: ProviderProfile, other: ProviderProfile): Promise<boolean> {
    for (const login of notedLogins(other))
      if (await isKnown(providerThing(one.id, 'login', login))) return true;
    return false;
  }
  await match(async (one, other) => (await hadLoginOf(one, other)) || hadLoginOf(other, one));
  // Typed anew with its new password, or with another kind of connection.
  await match(isSameAccount);
  return twins;
}

/** The local source with the ids of the other side for the same providers. */
export function underSharedIds(source: ProviderSyncSource, twins: Twins): ProviderSyncSource {
  if (twins.size === 0) return source;
  const idOf = (id: string) => twins.get(id) ?? id;
  const moveKey = (text: string) => {
    const parts = parseLibraryKey(text);
    return parts ? buildLibraryKey(idOf(parts.providerId), parts.kind, parts.itemId) : text;
  };
  function move<T extends CollectionItem & Pick<RecentlyWatchedItem, 'seriesId'>>(entry: T): T {
    const libraryKey = moveKey(entry.libraryKey);
    const moved = { ...entry, id: libraryKey, libraryKey, providerId: idOf(providerOfEntry(entry)) };
    return entry.seriesId ? { ...moved, seriesId: moveKey(entry.seriesId) } : moved;
  }
  const { currentProviderId, libraryCustomization } = source;
  const { profiles, favoriteOrder } = libraryCustomization;
  return {
    ...source,
    profiles: source.profiles.map((profile) => ({ ...profile, id: idOf(profile.id) })),
    currentProviderId: currentProviderId && idOf(currentProviderId),
    libraryCustomization: {
      ...libraryCustomization,
      profiles: textRecord(Object.fromEntries(Object.entries(profiles).map(([id, own]) => [idOf(id), own]))),
      ...(favoriteOrder && { favoriteOrder: favoriteOrder.map(moveKey) }),
    },
    favorites: source.favorites.map(move),
    recentlyWatched: source.recentlyWatched.map(move),
  };
}
