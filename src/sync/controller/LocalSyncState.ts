import { logger } from '../../core/logging/logger';
import {
  getCurrentProviderProfileForReload,
  getProviderProfileSourceChangedIds,
  getProviderProfileSourceSignature,
  shouldReloadProviderProfileAfterEdit,
} from '../../core/profiles/providerSourceSignature';
import { differsInConnection } from '../../core/profiles/sameProvider';
import type { ProviderProfile } from '../../core/providerProfile';
import { saveGlobalEpgSourcesInBatch } from '../../core/settings/globalEpgSourceStore';
import {
  CURRENT_PROFILE_STORAGE_KEY,
  PROVIDER_CONFIG_UPDATED_AT_STORAGE_KEY,
  PROVIDER_SYNC_ANCHOR_STORAGE_KEY,
  PROVIDER_USER_AGENT_STORAGE_KEY,
} from '../../core/storage/storageKeys';
import { normalizeFavorite, normalizeWatchedItem } from '../../library/collections/collectionFields';
import { applyFavoriteOrder, normalizeFavoriteCollection } from '../../library/collections/favorites';
import { normalizeRecentlyWatchedCollection } from '../../library/collections/recentlyWatched';
import { storeCollections } from '../../library/collections/storeCollections';
import type { CollectionItem } from '../../library/collectionTypes';
import { normalizeLibraryCustomizationState } from '../../library/customization/normalizeLibraryCustomizationState';
import { textRecord } from '../../library/customization/textRecord';
import { takeOver } from '../../library/persistence/takeOver';
import { clock } from '../../native/clock';
import {
  deleteStalkerCredentialsForProfiles,
  isStalkerCredentialCleanupPending,
  readStalkerCredentials,
  setStorageEntriesWithStalkerCredentialCleanup,
  writeStalkerCredentials,
} from '../../providers/stalker/stalkerCredentialStore';
import { normalizeStalkerCredentials } from '../../providers/stalker/stalkerCredentials';
import {
  isSameStalkerSource,
  mergeStalkerProfileCredentials,
  shouldInvalidateStalkerCredentialsForSync,
} from '../../providers/stalker/stalkerSource';
import { storeSyncedProfiles } from '../../state/profiles/storeSyncedProfiles';
import type { ProviderSyncServices } from '../../state/providerSync/providerSync';
import type { LegacyProviderSyncPayload } from '../formats/legacy/LegacyProviderSyncPayload';
import { mergeLegacyProviderSyncSource } from '../formats/legacy/mergeLegacyProviderSyncSource';
import { type ProviderSyncSource, providerOfEntry } from '../formats/ProviderSyncSource';
import { errorCategory } from '../formats/syncLog';
import type { ProviderSyncAnchor } from '../local/providerSyncRecords';
import { keepEqual, keepEqualEntries } from './keepEqual';

type StorageEntry = readonly [key: string, text: string];

interface Application {
  source: ProviderSyncSource;
  /** When the list of providers was changed, wherever that was. */
  changedAt: string;
  /** The revision of the cloud that it is. */
  anchor?: ProviderSyncAnchor;
  /** Called when nothing here changes any more, right before the new state is stored; to throw stops it. */
  beforeCommit?(): void | Promise<void>;
}

type Shown = Pick<ProviderSyncSource, 'favorites' | 'recentlyWatched' | 'libraryCustomization'>;

const logFailure = (message: string, error: unknown, profileCount: number) =>
  logger.info(message, { errorCategory: errorCategory(error), profileCount });

/** One entry that does not fit its own key would keep the whole state from being taken over. */
function soundEntries<T extends CollectionItem>(entries: readonly T[], normalize: (entry: T) => T): T[] {
  return entries.filter((entry) => {
    try {
      return normalize(entry);
    } catch {
      return false;
    }
  });
}

/** What sync carries, as this device has it: reads it, and puts another device's into effect. */
export class LocalSyncState {
  readonly #services: ProviderSyncServices;
  #isTakingOver = false;

  constructor(services: ProviderSyncServices) {
    this.#services = services;
  }

  /** Nobody can remove a provider meanwhile. */
  get isTakingOver(): boolean {
    return this.#isTakingOver;
  }

  readonly readLocalProviderSyncSource = async (): Promise<ProviderSyncSource> => {
    const { profiles: controller, collections, customization, getSettings } = this.#services;
    const profiles = controller.getProfiles();
    const ids = new Set(profiles.map(({ id }) => id));
    const isListed = (entry: CollectionItem) => ids.has(providerOfEntry(entry));
    const current = controller.getCurrentProfile()?.id;
    const { profiles: customized, favoriteOrder } = customization.libraryCustomizationRef.current;
    const { providerUserAgent, globalAdditionalEpgUrls } = getSettings();
    return {
      // Lists of earlier versions name the address otherwise, which no other device would understand.
      profiles: profiles.map(({ serverUrl, ...profile }) => ({ ...profile, url: profile.url || serverUrl })),
      currentProviderId: current !== undefined && ids.has(current) ? current : null,
      providerUserAgent,
      globalAdditionalEpgUrls,
      libraryCustomization: {
        version: 1,
        profiles: textRecord(
          Object.fromEntries(Object.entries(customized).filter(([profileId]) => ids.has(profileId))),
        ),
        ...(favoriteOrder && {
          favoriteOrder: favoriteOrder.filter((libraryKey) => ids.has(providerOfEntry({ libraryKey }))),
        }),
      },
      // As the next start reads them: one that was added while the clock was behind would pass for a change then.
      favorites: applyFavoriteOrder(collections.favoritesRef.current.filter(isListed)),
      recentlyWatched: collections.recentlyWatchedRef.current.filter(isListed),
    };
  };

  readonly commitLegacySource = async (
    legacy: LegacyProviderSyncPayload,
    changedAt: string,
  ): Promise<ProviderSyncSource> => {
    const source = mergeLegacyProviderSyncSource(await this.readLocalProviderSyncSource(), legacy);
    await this.applyProviderSyncSource({ source, changedAt });
    return source;
  };

  /** One provider mutation: all is stored together, and only then seen. The current provider loads on its own. */
  readonly applyProviderSyncSource = async (application: Application): Promise<void> => {
    const reload = await this.#services.runProviderMutation(async () => {
      this.#isTakingOver = true;
      return this.#apply(application).finally(() => {
        this.#isTakingOver = false;
      });
    });
    // It can take minutes, and the state has been taken over by now.
    if (reload) void this.#reload(reload);
  };

  async #apply({ source, changedAt, anchor, beforeCommit }: Application): Promise<ProviderProfile | null> {
    const { profiles, collections, customization, getSettings, abortProviderLoads } = this.#services;
    const local = profiles.getProfiles();
    const previous = profiles.getCurrentProfile();
    const merged = await Promise.all(source.profiles.map((profile) => withLocalIdentity(profile, local)));
    const incoming = new Map(merged.map((profile) => [profile.id, profile]));
    const removedIds = local.map(({ id }) => id).filter((id) => !incoming.has(id));
    const orphanedIdentities = local
      .filter((profile) => shouldInvalidateStalkerCredentialsForSync(profile, incoming.get(profile.id)))
      .map(({ id }) => id);
    const changedIds = [...removedIds, ...getProviderProfileSourceChangedIds(local, merged)];
    abortProviderLoads(changedIds);
    const current = incoming.get(source.currentProviderId ?? '') ?? null;
    const favorites = soundEntries(source.favorites, normalizeFavorite);
    const recentlyWatched = soundEntries(source.recentlyWatched, normalizeWatchedItem);
    const { libraryCustomization, providerUserAgent, globalAdditionalEpgUrls } = source;
    await clock.yieldToUi();

    await takeOver([collections, customization], async () => {
      const shown = await this.#prepareShown({ favorites, recentlyWatched, libraryCustomization });
      await beforeCommit?.();
      await storeNewIdentities(merged, local);
      await this.#store(
        { ...source, profiles: merged, favorites, recentlyWatched },
        [
          [CURRENT_PROFILE_STORAGE_KEY, current?.id ?? ''],
          [PROVIDER_USER_AGENT_STORAGE_KEY, providerUserAgent],
          [PROVIDER_CONFIG_UPDATED_AT_STORAGE_KEY, changedAt],
          ...(anchor ? [[PROVIDER_SYNC_ANCHOR_STORAGE_KEY, JSON.stringify(anchor)] as const] : []),
        ],
        orphanedIdentities,
      );
      // No load of an old source writes any more. The new ones begin as soon as they are told, and keep what they bring.
      for (const id of changedIds) await this.#clearContent(id);
      profiles.setProfiles(profiles.getProfiles());
      customization.setLibraryCustomization(shown.libraryCustomization);
      collections.publishPersistedCollections(shown.favorites, shown.recentlyWatched);
      getSettings().applySyncedProviderUserAgent(providerUserAgent);
      if (globalAdditionalEpgUrls) {
        getSettings().applySyncedGlobalAdditionalEpgUrls(globalAdditionalEpgUrls);
      }
      profiles.setCurrentProfile(current);
    });

    if (removedIds.length > 0) void this.#services.giveRoomBack();
    if (orphanedIdentities.length > 0) {
      await deleteStalkerCredentialsForProfiles(orphanedIdentities).catch((error) =>
        logFailure('[provider-sync] Stalker credential cleanup failed', error, orphanedIdentities.length),
      );
    }
    const listed = local.find(({ id }) => id === current?.id);
    const isOther = current?.id !== previous?.id;
    return current && (isOther || shouldReloadProviderProfileAfterEdit(listed, current, previous))
      ? current
      : null;
  }

  /**
   * Beforehand, and with all that stays as it is: that the whole app shows the new state at one go takes long enough.
   */
  async #prepareShown(next: Shown): Promise<Shown> {
    const { collections, customization } = this.#services;
    const favorites = normalizeFavoriteCollection(next.favorites);
    await clock.yieldToUi();
    const recentlyWatched = normalizeRecentlyWatchedCollection(next.recentlyWatched);
    const libraryCustomization = normalizeLibraryCustomizationState(next.libraryCustomization);
    await clock.yieldToUi();
    const known = customization.libraryCustomizationRef.current;
    const profiles = keepEqual(known.profiles, libraryCustomization.profiles);
    await clock.yieldToUi();
    return {
      favorites: keepEqualEntries(collections.favoritesRef.current, favorites),
      recentlyWatched: keepEqualEntries(collections.recentlyWatchedRef.current, recentlyWatched),
      libraryCustomization: keepEqual(known, { ...libraryCustomization, profiles }),
    };
  }

  /** All in one batch; each owner adds its own part and keeps its secrets out of it. */
  async #store(
    {
      profiles,
      favorites,
      recentlyWatched,
      libraryCustomization,
      globalAdditionalEpgUrls,
    }: ProviderSyncSource,
    ownEntries: readonly StorageEntry[],
    orphanedIdentities: readonly string[],
  ): Promise<void> {
    const write = (entries: readonly StorageEntry[]) =>
      setStorageEntriesWithStalkerCredentialCleanup([...ownEntries, ...entries], orphanedIdentities);
    const writeWithGuides = (entries: readonly StorageEntry[]) =>
      globalAdditionalEpgUrls
        ? saveGlobalEpgSourcesInBatch(globalAdditionalEpgUrls, (guides) => write([...entries, guides]))
        : write(entries);
    // An address that was stored here for the earlier login must not be found for an entry that brings none.
    const withOwnAddress = recentlyWatched.map((entry) => ({
      ...entry,
      directSource: entry.directSource ?? '',
    }));
    await storeSyncedProfiles({
      list: this.#services.profiles.list,
      pendingInvalidations: this.#services.pendingInvalidations,
      profiles,
      writeBatch: (profileEntries) =>
        storeCollections(
          { favorites, recentlyWatched: withOwnAddress, libraryCustomization },
          (collectionEntries) => writeWithGuides([...profileEntries, ...collectionEntries]),
        ),
    });
  }

  /** Until this has ended, the next load of the profile clears what is left. */
  async #clearContent(profileId: string): Promise<void> {
    const services = this.#services;
    // One that began while the new state was being stored would keep the next one from beginning.
    services.abortProviderLoads([profileId]);
    services.clearProfileRuntimeCaches(profileId);
    try {
      await services.clearProviderProfilePersistence(profileId);
      await services.clearProviderSeriesMetadata(profileId);
      await services.deleteProviderEpgForProfile(profileId);
      await services.pendingInvalidations.remove(profileId);
    } catch (error) {
      logFailure('[provider-sync] post-restore cache invalidation failed', error, 1);
    }
  }

  async #reload(profile: ProviderProfile): Promise<void> {
    const { profiles, reloadActiveProvider } = this.#services;
    const target = getCurrentProviderProfileForReload(
      profiles.getProfiles(),
      profiles.getCurrentProfile(),
      profile,
      getProviderProfileSourceSignature(profile),
    );
    if (!target) return;
    await reloadActiveProvider(target).catch((error) =>
      logFailure('[provider-sync] active provider reload failed after restore', error, 1),
    );
  }
}

/**
 * The identity by which a portal knows this device never travels: the profile keeps the one that it has here, also where
 * it gets the id of another device.
 */
async function withLocalIdentity(
  incoming: ProviderProfile,
  profiles: readonly ProviderProfile[],
): Promise<ProviderProfile> {
  if (incoming.type !== 'stalker') return incoming;
  const portals = profiles.filter(({ type }) => type === 'stalker');
  const local =
    profiles.find(({ id }) => id === incoming.id) ??
    portals.find((portal) => isSameStalkerSource(portal, incoming)) ??
    portals.find((portal) => differsInConnection(portal, incoming));
  if (local?.type !== 'stalker') return incoming;
  const isOrphaned = await isStalkerCredentialCleanupPending(local.id).catch(() => true);
  const identity = isOrphaned
    ? null
    : ((await readStalkerCredentials(local.id).catch(() => null)) ?? normalizeStalkerCredentials(local));
  if (local.id === incoming.id || isSameStalkerSource(local, incoming)) {
    return mergeStalkerProfileCredentials(incoming, local, identity);
  }
  // It was made for the other address, and would pass for that of another portal.
  return mergeStalkerProfileCredentials(
    incoming,
    incoming,
    identity && { ...identity, sourceSignature: undefined },
  );
}

/** Before the list names them: the next start looks for an identity under the id of its profile. */
async function storeNewIdentities(
  profiles: readonly ProviderProfile[],
  before: readonly ProviderProfile[],
): Promise<void> {
  for (const profile of profiles) {
    const identity = profile.type === 'stalker' ? normalizeStalkerCredentials(profile) : null;
    const isNew = !before.some(({ id }) => id === profile.id);
    if (identity && isNew) await writeStalkerCredentials(profile.id, identity);
  }
}
