import { hasProviderStreamSourceChanged } from '../../core/profiles/providerSourceSignature';
import type { ProviderProfile } from '../../core/providerProfile';
import type { CollectionItem, RecentlyWatchedItem } from '../../library/collectionTypes';
import { buildLibraryKey, parseLibraryKey } from '../../library/keys/libraryKey';
import {
  type ProviderSyncSnapshot,
  type ProviderSyncSource,
  providerOfEntry,
} from '../formats/ProviderSyncSource';
import type { ProviderSyncAnchor } from '../local/providerSyncRecords';
import { joinEntries } from './joinSources';
import { ThreeWayJoin } from './ThreeWayJoin';

/** Where a provider was typed in once more, it has another id. */
function findAlike(profiles: readonly ProviderProfile[], profile: ProviderProfile): string | undefined {
  // A portal knows each device by an address of its own, which the backup has not.
  const isSame = (other: ProviderProfile) =>
    !hasProviderStreamSourceChanged({ ...profile, id: other.id, macAddress: undefined }, other);
  return (profiles.find(({ id }) => id === profile.id) ?? profiles.find(isSame))?.id;
}

function moveKey(text: string, providerId: string): string {
  const parts = parseLibraryKey(text);
  return parts ? buildLibraryKey(providerId, parts.kind, parts.itemId) : text;
}

/**
 * The backup that a device joins, with what people have watched and liked there in the same providers: a television that
 * was set up by hand would lose it.
 */
export function bringAlong(
  local: ProviderSyncSource,
  snapshot: ProviderSyncSnapshot,
  anchor: ProviderSyncAnchor | null,
): ProviderSyncSnapshot {
  const ids = new Map(local.profiles.map((profile) => [profile.id, findAlike(snapshot.profiles, profile)]));
  function move<T extends CollectionItem & Pick<RecentlyWatchedItem, 'seriesId'>>(entry: T): T[] {
    const providerId = ids.get(providerOfEntry(entry));
    if (providerId === undefined) return [];
    const libraryKey = moveKey(entry.libraryKey, providerId);
    const seriesId = entry.seriesId && moveKey(entry.seriesId, providerId);
    return [{ ...entry, id: libraryKey, libraryKey, providerId, ...(seriesId && { seriesId }) }];
  }
  const own = {
    favorites: local.favorites.flatMap(move),
    recentlyWatched: local.recentlyWatched.flatMap(move),
  };
  const known = (!anchor?.isUnproven && anchor?.things) || [];
  return { ...snapshot, ...joinEntries(new ThreeWayJoin(known, false), own, snapshot) };
}
