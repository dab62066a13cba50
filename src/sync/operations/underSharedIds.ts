import { hasProviderStreamSourceChanged } from '../../core/profiles/providerSourceSignature';
import type { ProviderProfile } from '../../core/providerProfile';
import type { CollectionItem, RecentlyWatchedItem } from '../../library/collectionTypes';
import { textRecord } from '../../library/customization/textRecord';
import { buildLibraryKey, parseLibraryKey } from '../../library/keys/libraryKey';
import { type ProviderSyncSource, providerOfEntry } from '../formats/ProviderSyncSource';

/** A portal knows each device by an address of its own, which no backup has. */
const isSameSource = (one: ProviderProfile, other: ProviderProfile): boolean =>
  !hasProviderStreamSourceChanged({ ...one, id: other.id, macAddress: undefined }, other);

/** The local source with the ids of the other one for the same providers: where one was typed in twice, it has two. */
export function underSharedIds(
  source: ProviderSyncSource,
  others: readonly ProviderProfile[],
): ProviderSyncSource {
  const listed = new Set(source.profiles.map(({ id }) => id));
  const free = others.filter(({ id }) => !listed.has(id));
  const twins = new Map<string, ProviderProfile>();
  for (const profile of source.profiles) {
    const place = others.some(({ id }) => id === profile.id)
      ? -1
      : free.findIndex((other) => isSameSource(profile, other));
    if (place >= 0) twins.set(profile.id, free.splice(place, 1)[0]!);
  }
  if (twins.size === 0) return source;

  const idOf = (id: string) => twins.get(id)?.id ?? id;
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
    // Of two names, people choose one.
    profiles: source.profiles.map((profile) => ({
      ...(twins.get(profile.id) ?? profile),
      name: profile.name,
    })),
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
