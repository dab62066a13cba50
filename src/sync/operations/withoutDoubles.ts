import { isSameAccount, loginOf } from '../../core/profiles/sameProvider';
import type { ProviderProfile } from '../../core/providerProfile';
import { type ProviderSyncSource, providerOfEntry } from '../formats/ProviderSyncSource';
import { idsOf, joinContents } from './joinContents';
import type { ThreeWayJoin } from './ThreeWayJoin';
import { underSharedIds } from './underSharedIds';

/**
 * Where the other side has given a provider the login that a second one has here, both are the same: what was made of
 * the second one is taken for what was made of the first. A newcomer can list one account twice, and its second one
 * would go with all its locks.
 */
export function withoutDoubles(
  source: ProviderSyncSource,
  other: ProviderSyncSource,
  createJoin: () => ThreeWayJoin,
  isNewcomer = false,
): ProviderSyncSource {
  const own = new Map(source.profiles.map((profile) => [profile.id, loginOf(profile)]));
  const others = new Map(other.profiles.map((profile) => [loginOf(profile), profile.id]));
  const listedThere = idsOf(other.profiles);
  const findAccount = (profile: ProviderProfile) =>
    other.profiles.find((each) => isSameAccount(each, profile))?.id;
  for (const profile of source.profiles) {
    const { id } = profile;
    const login = loginOf(profile);
    const sameId = others.get(login) ?? (isNewcomer ? findAccount(profile) : undefined);
    // Whoever has both with one login wants it so.
    const isWanted = !isNewcomer && sameId !== undefined && own.get(sameId) === login;
    if (!sameId || isWanted || listedThere.has(id) || !own.has(sameId)) continue;
    return withoutDoubles(foldProvider(source, id, sameId, createJoin()), other, createJoin, isNewcomer);
  }
  return source;
}

function foldProvider(
  source: ProviderSyncSource,
  id: string,
  into: string,
  join: ThreeWayJoin,
): ProviderSyncSource {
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
  const folded = underSharedIds(
    part((providerId) => providerId === id),
    new Map([[id, into]]),
  );
  return joinContents(
    join,
    folded,
    part((providerId) => providerId !== id),
  );
}
