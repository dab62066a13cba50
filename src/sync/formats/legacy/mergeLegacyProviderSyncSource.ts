/*
 * Combines the state of this device with a parsed plain backup and returns a new state. Profiles
 * are settled first, because the resulting set of provider ids decides which favourites, watched
 * items and incoming customizations may stay. Complete profiles replace local ones and may borrow
 * a password, while descriptors reuse a local login or wait for one. Selection and global guide
 * addresses stay those of this device.
 */
import type { ProviderProfile } from '../../../core/providerProfile';
import type { LibraryCustomizationState } from '../../../library/customization/customizationTypes';
import { normalizeLibraryCustomizationState } from '../../../library/customization/normalizeLibraryCustomizationState';
import { textRecord } from '../../../library/customization/textRecord';
import { parseLibraryKey } from '../../../library/keys/libraryKey';
import { type ProviderSyncSource, providerOfEntry } from '../ProviderSyncSource';
import type { LegacyProviderSyncPayload, ProviderSyncProfileDescriptor } from './LegacyProviderSyncPayload';
import { mergeCollection } from './legacyEntries';
import { sanitizeProviderSyncOrigin } from './sanitizeAddresses';

/** This device's state with an older plain backup taken in. Providers may still lack their login afterwards. */
export function mergeLegacyProviderSyncSource(
  local: ProviderSyncSource,
  legacy: LegacyProviderSyncPayload,
): ProviderSyncSource {
  const isComplete = legacy.profileFormat === 'complete';
  const incoming = isComplete ? legacy.source : legacy.payload;
  const localById = new Map(local.profiles.map((profile) => [profile.id, profile]));
  const incomingProfiles = isComplete
    ? legacy.source.profiles.map((profile) => withLocalPassword(profile, localById.get(profile.id)))
    : legacy.payload.profiles.map((descriptor) => fromDescriptor(descriptor, localById.get(descriptor.id)));

  const incomingIds = new Set(incomingProfiles.map(({ id }) => id));
  // A profile with the same id is replaced, not doubled. Local profiles the backup does not know
  // come first, followed by those of the backup in their order.
  const profiles = [...local.profiles.filter(({ id }) => !incomingIds.has(id)), ...incomingProfiles];
  const ids = new Set(profiles.map(({ id }) => id));
  const isListed = (entry: { providerId?: string; libraryKey: string }) => ids.has(providerOfEntry(entry));

  const customization = normalizeLibraryCustomizationState(incoming.libraryCustomization);
  // The result keeps references between its parts intact: a current provider that is not listed
  // becomes null, and entries of unlisted providers are filtered out after merging.
  return {
    profiles,
    currentProviderId:
      local.currentProviderId !== null && ids.has(local.currentProviderId) ? local.currentProviderId : null,
    providerUserAgent:
      isComplete && legacy.hasProviderUserAgent ? legacy.source.providerUserAgent : local.providerUserAgent,
    ...(local.globalAdditionalEpgUrls && { globalAdditionalEpgUrls: local.globalAdditionalEpgUrls }),
    libraryCustomization: {
      ...mergeCustomizations(local.libraryCustomization, customization, ids),
      // The complete form knew no order of favourites, and its merge starts a new one.
      ...(!isComplete && mergeFavoriteOrder(local.libraryCustomization, customization, ids)),
    },
    favorites: mergeCollection(local.favorites, incoming.favorites, ({ addedAt }) => addedAt).filter(
      isListed,
    ),
    recentlyWatched: mergeCollection(
      local.recentlyWatched,
      incoming.recentlyWatched,
      ({ lastWatchedAt }) => lastWatchedAt,
    ).filter(isListed),
  };
}

function withLocalPassword(profile: ProviderProfile, local?: ProviderProfile): ProviderProfile {
  // The addresses must be identical as text, path included, so that a password is not handed to
  // another server. A password in the backup takes precedence over the local one.
  const knowsIt =
    profile.type === 'xtream' &&
    !profile.password &&
    local?.type === 'xtream' &&
    local.url === profile.url &&
    !!local.password;
  return knowsIt ? { ...profile, password: local.password, credentialsRequired: false } : profile;
}

/** A provider of the same server keeps its login here; any other waits for one. */
function fromDescriptor(
  { id, name, type, serverOrigin, icon, syncPriority }: ProviderSyncProfileDescriptor,
  local?: ProviderProfile,
): ProviderProfile {
  const priority = type === 'xtream' && syncPriority ? { syncPriority } : {};
  // The local address is reduced to the form a descriptor holds before comparing, for a stalker
  // portal with the path flag set. A local profile that is itself waiting for a login has nothing
  // to keep and does not count as the same.
  const isSame =
    local?.type === type &&
    local.credentialsRequired !== true &&
    sanitizeProviderSyncOrigin(local.url, type === 'stalker') === serverOrigin;
  // The local profile is the base, so its full address and login survive, and its icon too if the
  // descriptor has none.
  if (isSame) return { ...local, name, ...(icon && { icon }), credentialsRequired: false, ...priority };
  return {
    id,
    name,
    url: serverOrigin,
    ...(icon && { icon }),
    credentialsRequired: true,
    type,
    ...(type === 'xtream' && { username: '', ...priority }),
  };
}

function mergeCustomizations(
  local: LibraryCustomizationState,
  incoming: LibraryCustomizationState,
  ids: ReadonlySet<string>,
): LibraryCustomizationState {
  const listed = Object.entries(incoming.profiles).filter(([id]) => ids.has(id));
  // An incoming customization replaces the local one of the same provider as a whole; the two are
  // not mixed member by member.
  return {
    version: 1,
    profiles: textRecord({ ...local.profiles, ...textRecord(Object.fromEntries(listed)) }),
  };
}

function mergeFavoriteOrder(
  local: LibraryCustomizationState,
  incoming: LibraryCustomizationState,
  ids: ReadonlySet<string>,
): Pick<LibraryCustomizationState, 'favoriteOrder'> {
  const order = incoming.favoriteOrder?.filter((key) => ids.has(parseLibraryKey(key)?.providerId ?? ''));
  // An incoming order wins even if filtering left it empty. The local order is used only when the
  // backup has none at all.
  const favoriteOrder = order ?? local.favoriteOrder;
  return favoriteOrder ? { favoriteOrder } : {};
}
