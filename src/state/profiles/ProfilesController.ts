import { logger } from '../../core/logging/logger';
import {
  hasProviderProfileSourceChanged,
  hasProviderStreamSourceChanged,
  isProviderProfileSourceCurrent,
  shouldReloadProviderProfileAfterEdit,
} from '../../core/profiles/providerSourceSignature';
import type { ProviderInfo, ProviderProfile } from '../../core/providerProfile';
import { createPublishedValue } from '../../core/publishedValue';
import { AsyncStorage, getStorageMap } from '../../core/storage/asyncStorage';
import { forgetProviderSyncAgreement } from '../../core/storage/forgetProviderSyncAgreement';
import {
  parsePendingProviderProfileInvalidations,
  pendingInvalidationsEntry,
} from '../../core/storage/pendingProviderProfileInvalidations';
import {
  CURRENT_PROFILE_STORAGE_KEY,
  PENDING_PROVIDER_PROFILE_INVALIDATION_STORAGE_KEY,
  PROFILES_STORAGE_KEY,
  PROVIDER_CONFIG_UPDATED_AT_STORAGE_KEY,
} from '../../core/storage/storageKeys';
import type { AsyncMutationQueue } from '../../core/timing/createAsyncMutationQueue';
import type { LibraryScope } from '../../library/libraryTypes';
import { ALL_PROVIDERS_SCOPE } from '../../library/scoping/libraryScope';
import { clock } from '../../native/clock';
import {
  deleteStalkerCredentials,
  markStalkerCredentialsForCleanup,
  readStalkerCredentials,
  writeStalkerCredentials,
} from '../../providers/stalker/stalkerCredentialStore';
import { attempt } from '../clearing/attempt';
import type { ProfileLoadResult } from '../profileLoad/ProfileLoader';
import { providerUrlOf } from '../profileLoad/providerUrl';
import type { PendingInvalidations } from './PendingInvalidations';
import { type PreparedProfile, prepareProfile } from './prepareProfile';
import { readStoredProfiles, secureSourceSecrets } from './readStoredProfiles';
import { StoredProfileList } from './StoredProfileList';
import {
  deleteSourceSecrets,
  type ProviderSourceSecrets,
  pickSourceSecrets,
  readSourceSecrets,
  writeSourceSecrets,
} from './sourceSecrets';
import { restoreSecrets } from './storeSyncedProfiles';

export interface PublishedProfiles {
  profiles: readonly ProviderProfile[];
  currentProfile: ProviderProfile | null;
  libraryScope: LibraryScope;
}

export interface ProfileEditResult {
  committed: true;
  /** The profile is stored, but its content could not be brought up to date. */
  refreshFailed: boolean;
}

export interface ProfilesServices {
  isTV: boolean;
  runProviderMutation: AsyncMutationQueue;
  pendingInvalidations: PendingInvalidations;
  abortProviderLoads(profileIds: readonly string[]): void;
  abortForeground(): void;
  /** Forgets what the loaded profile has put in memory. */
  clearLoadedProfileRuntime(): void;
  clearProfileRuntimeCaches(profileId: string): void;
  clearProviderProfilePersistence(profileId: string): Promise<void>;
  clearProviderSeriesMetadata(profileId: string): Promise<void>;
  deleteProviderEpgForProfile(profileId: string): Promise<void>;
  /** The addresses that its items were played from. */
  forgetProviderSources(profileId: string): Promise<void>;
  /** After much has been deleted. Never fails. */
  giveRoomBack(): Promise<void>;
  /** Never called inside a provider mutation: the load may wait for one. */
  reloadEditedProfile(profile: ProviderProfile, refresh: boolean): Promise<ProfileLoadResult>;
  setHasCheckedOnStartup(hasChecked: boolean): void;
}

const updatedAtEntry = (updatedAt: string) => [PROVIDER_CONFIG_UPDATED_AT_STORAGE_KEY, updatedAt] as const;
const now = () => new Date(clock.now()).toISOString();

/** Owns the profiles, the current one and the scope of the library views. */
export class ProfilesController {
  readonly published = createPublishedValue<PublishedProfiles>({
    profiles: [],
    currentProfile: null,
    libraryScope: ALL_PROVIDERS_SCOPE,
  });

  /** Ahead of what is published while a change is being stored. */
  readonly list = new StoredProfileList();
  readonly #services: ProfilesServices;
  /** Until the stored list is known, writing would replace it. */
  #isLoaded = false;
  #hasNarrowedScope = false;

  constructor(services: ProfilesServices) {
    this.#services = services;
  }

  readonly getProfiles = (): readonly ProviderProfile[] => this.list.get();
  readonly getCurrentProfile = (): ProviderProfile | null => this.published.get().currentProfile;
  readonly getLibraryScope = (): LibraryScope => this.published.get().libraryScope;

  /** False once the profile is removed or has another source than when the signature was taken. */
  readonly isProfileSourceCurrent = (profileId: string, signature: string): boolean =>
    isProviderProfileSourceCurrent(this.list.get(), profileId, signature);

  /** Fails when the store cannot be read; nothing has changed then. */
  async loadProfilesFromStorage(): Promise<{
    currentProfileId: string | null;
    profileToLoad: ProviderProfile | null;
  }> {
    const stored = await getStorageMap([
      PROFILES_STORAGE_KEY,
      CURRENT_PROFILE_STORAGE_KEY,
      PENDING_PROVIDER_PROFILE_INVALIDATION_STORAGE_KEY,
    ]);
    const currentProfileId = stored.get(CURRENT_PROFILE_STORAGE_KEY) ?? null;
    await this.#restoreList(stored.get(PROFILES_STORAGE_KEY));
    this.#services.pendingInvalidations.set(
      parsePendingProviderProfileInvalidations(stored.get(PENDING_PROVIDER_PROFILE_INVALIDATION_STORAGE_KEY)),
    );
    this.#isLoaded = true;
    const profileToLoad = (currentProfileId && this.list.find(currentProfileId)) || null;
    this.#publish({ profiles: this.list.get() });
    this.setCurrentProfile(profileToLoad);
    return { currentProfileId, profileToLoad };
  }

  async #restoreList(text: string | null | undefined): Promise<void> {
    if (!text) return;
    let hasPlainSecrets = false;
    try {
      const restored = await readStoredProfiles(text);
      this.list.set(restored.map(({ profile }) => profile));
      for (const { profile, secrets } of restored) {
        if (secrets === 'unread') this.list.markUnread(profile.id);
        if (secrets !== 'plain') continue;
        hasPlainSecrets = true;
        if (!(await secureSourceSecrets(profile))) this.list.markUnsecured(profile.id);
      }
    } catch (error) {
      logger.error('Profile data corrupted, cleaning up...', error);
      this.list.set([]);
      await forgetProviderSyncAgreement();
      await AsyncStorage.removeItem(PROFILES_STORAGE_KEY);
    }
    if (hasPlainSecrets) {
      this.#services
        .runProviderMutation(() => this.list.store())
        .catch((error) => logger.warn('[Profiles] The list keeps plain secrets until the next start', error));
    }
  }

  /** Without storing it. */
  readonly setCurrentProfile = (currentProfile: ProviderProfile | null): void => {
    const { libraryScope } = this.published.get();
    const narrows = this.#services.isTV && currentProfile !== null && !this.#hasNarrowedScope;
    if (narrows) this.#hasNarrowedScope = true;
    this.#publish(
      narrows && libraryScope.type === 'all'
        ? { currentProfile, libraryScope: { type: 'profile', profileId: currentProfile.id } }
        : { currentProfile },
    );
  };

  readonly setLibraryScope = (libraryScope: LibraryScope): void => this.#publish({ libraryScope });

  /** For a sync that has stored the list itself. */
  setProfiles(profiles: readonly ProviderProfile[]): void {
    this.list.set(profiles);
    this.#publish({ profiles });
  }

  readonly addProfile = (profile: ProviderProfile): Promise<void> =>
    this.#services.runProviderMutation(async () => {
      let prepared: PreparedProfile | undefined;
      try {
        this.#requireLoaded();
        const updatedAt = now();
        prepared = await prepareProfile({ ...profile, updatedAt });
        const added = prepared.profile;
        await writeSourceSecrets(added.id, pickSourceSecrets(added));
        await this.#storeEntry(added.id, () => added, [updatedAtEntry(updatedAt)]);
      } catch (error) {
        if (prepared) {
          await this.#restoreIdentity(prepared);
          await restoreSecrets(this.list, profile.id, null);
        }
        logger.error('Failed to save profile', error);
        throw error;
      }
      this.#publish({ profiles: this.list.get() });
    });

  readonly editProfile = async (profile: ProviderProfile): Promise<ProfileEditResult> => {
    const { edited, needsReload, cachesCleared } = await this.#services.runProviderMutation(() =>
      this.#edit(profile),
    );
    let refreshFailed = !cachesCleared;
    if (needsReload) {
      try {
        const isPending = this.#services.pendingInvalidations.has(edited.id);
        const reload = await this.#services.reloadEditedProfile(edited, isPending);
        refreshFailed ||= reload.refreshFailed;
      } catch (error) {
        logger.warn('Provider profile saved but refresh failed', error);
        refreshFailed = true;
      }
    }
    return { committed: true, refreshFailed };
  };

  async #edit(given: ProviderProfile) {
    const { abortProviderLoads, clearProfileRuntimeCaches, pendingInvalidations } = this.#services;
    const { id } = given;
    const updatedAt = now();
    let previous = this.list.find(id);
    let prepared: PreparedProfile | undefined;
    let hasNewSource = false;
    let secretsBefore: ProviderSourceSecrets | null | undefined;
    const wasPending = pendingInvalidations.has(id);
    try {
      this.#requireLoaded();
      const stored = await this.#readSecretsToReplace(given);
      const missed = this.list.isUnread(id) ? stored : null;
      const profile = { ...given, ...missed, ...pickSourceSecrets(given) };
      previous = previous && { ...previous, ...missed };
      if (hasProviderProfileSourceChanged(previous, profile)) abortProviderLoads([id]);
      prepared = await prepareProfile({ ...profile, updatedAt });
      const next = prepared.profile;
      hasNewSource = hasProviderProfileSourceChanged(previous, next);
      if (hasNewSource) {
        clearProfileRuntimeCaches(id);
        // Before the new secrets: the old library must never pass for the new source's, whenever the app ends.
        await pendingInvalidations.add(id);
      }
      if (stored !== undefined) secretsBefore = stored ?? (previous ? pickSourceSecrets(previous) : null);
      await writeSourceSecrets(id, pickSourceSecrets(next));
      this.list.markSecured(id);
      const replace = (listed: ProviderProfile | undefined) =>
        listed && { ...next, providerInfo: newerProviderInfo(next, listed, previous) };
      const storeList = (also: readonly (readonly [string, string])[]) =>
        this.#storeEntry(id, replace, [updatedAtEntry(updatedAt), ...also]);
      // Together, as a load of the old source may have ended the mark meanwhile.
      if (!hasNewSource) await storeList([]);
      else {
        await pendingInvalidations.add(id, (ids) => storeList([pendingInvalidationsEntry(ids)]));
      }
    } catch (error) {
      if (prepared) await this.#restoreIdentity(prepared);
      if (secretsBefore !== undefined) await restoreSecrets(this.list, id, secretsBefore);
      // The stored library is that of the source again.
      if (hasNewSource && !wasPending) await pendingInvalidations.remove(id).catch(() => {});
      logger.error('Failed to edit profile', error);
      throw error;
    }

    const needsReload = shouldReloadProviderProfileAfterEdit(
      previous,
      prepared.profile,
      this.getCurrentProfile(),
    );
    const hasNewStreams = hasProviderStreamSourceChanged(previous, prepared.profile);
    const cachesCleared = !hasNewSource || (await this.#clearAfterEdit(id, hasNewStreams));
    // What became of the entry meanwhile counts: it may have been removed.
    const edited = this.list.find(id);
    if (!edited) await this.#deleteSecrets(id, prepared.profile.type === 'stalker');
    this.#publish({ profiles: this.list.get() });
    if (edited && this.getCurrentProfile()?.id === id) this.setCurrentProfile(edited);
    return {
      edited: edited ?? prepared.profile,
      needsReload: needsReload && edited !== undefined,
      cachesCleared,
    };
  }

  /**
   * `undefined` when they cannot be read: new details must help then as well. An edit that brings none would only
   * throw them away, and fails.
   */
  async #readSecretsToReplace(edited: ProviderProfile): Promise<ProviderSourceSecrets | null | undefined> {
    try {
      return await readSourceSecrets(edited.id);
    } catch (error) {
      if (!providerUrlOf(edited)) throw error;
      return undefined;
    }
  }

  /** False when content of the old source is left; the next load of the profile clears it. */
  async #clearAfterEdit(profileId: string, hasNewStreams: boolean): Promise<boolean> {
    try {
      if (hasNewStreams) await this.#services.forgetProviderSources(profileId);
      await this.#clearStoredContent(profileId);
      await this.#services.pendingInvalidations.remove(profileId);
      return true;
    } catch (error) {
      await this.#services.pendingInvalidations.add(profileId).catch(() => {});
      logger.warn('Provider cache invalidation deferred after profile edit', error);
      return false;
    }
  }

  async #clearStoredContent(profileId: string): Promise<void> {
    const services = this.#services;
    // One that began while the change was being stored would bring the old content back.
    services.abortProviderLoads([profileId]);
    await services.clearProviderProfilePersistence(profileId);
    await services.clearProviderSeriesMetadata(profileId);
    await services.deleteProviderEpgForProfile(profileId);
  }

  readonly removeProfile = async (profileId: string): Promise<void> => {
    await this.removeProfileIf(profileId, () => true);
  };

  /** The condition is asked when all earlier changes are done. Gives its answer. */
  removeProfileIf(profileId: string, isStillDue: () => boolean): Promise<boolean> {
    return this.#services.runProviderMutation(async () => {
      const isDue = isStillDue();
      if (isDue) await this.removeProfileImmediately(profileId);
      return isDue;
    });
  }

  /** For callers inside a provider mutation or a load. Never fails. */
  readonly removeProfileImmediately = async (profileId: string): Promise<void> => {
    const services = this.#services;
    try {
      this.#requireLoaded();
      services.abortProviderLoads([profileId]);
      const isStalker = this.list.find(profileId)?.type === 'stalker';
      await this.#storeRemoval(profileId, isStalker);
      const { currentProfile, libraryScope } = this.published.get();
      const isShown = libraryScope.type === 'profile' && libraryScope.profileId === profileId;
      // Where it has never loaded, another one is current, and nobody has asked for all of them.
      if (services.isTV && isShown && currentProfile)
        this.setLibraryScope({ type: 'profile', profileId: currentProfile.id });
      this.#publish({ profiles: this.list.get() });
      const areSecretsGone = await this.#deleteSecrets(profileId, isStalker);
      services.clearProfileRuntimeCaches(profileId);
      if (this.getCurrentProfile()?.id === profileId) await this.#unload();
      await this.#clearStoredContent(profileId);
      services.setHasCheckedOnStartup(false);
      if (areSecretsGone) void this.#endRemovals([profileId]);
    } catch (error) {
      logger.error('Failed to remove profile', error);
      // Deleting needs some room as well, and a full disk has more of it with each part that has gone.
      void services.giveRoomBack().then(() => this.finishRemovals());
    }
  };

  /** Of those that the end of the app or a full disk has cut short. */
  async finishRemovals(): Promise<void> {
    const { runProviderMutation, pendingInvalidations } = this.#services;
    const finished: string[] = [];
    await runProviderMutation(async () => {
      // One that is listed again keeps what people have made of it.
      for (const id of pendingInvalidations.ids.filter((each) => !this.list.find(each))) {
        const isGone = await attempt(
          '[Profiles] Something of a removed provider is still stored',
          async () => {
            await deleteSourceSecrets(id);
            await this.#clearStoredContent(id);
          },
        );
        if (isGone) finished.push(id);
      }
    });
    if (finished.length > 0) await this.#endRemovals(finished);
  }

  /** Nobody waits until the disk has its room back, but it belongs to the removal. */
  async #endRemovals(profileIds: readonly string[]): Promise<void> {
    const { giveRoomBack, pendingInvalidations } = this.#services;
    await giveRoomBack();
    for (const id of profileIds) {
      await pendingInvalidations.completePendingProviderInvalidation(id, () => !this.list.find(id));
    }
  }

  async #storeRemoval(profileId: string, isStalker: boolean): Promise<void> {
    const identity = isStalker ? await readStalkerCredentials(profileId) : null;
    if (isStalker) await markStalkerCredentialsForCleanup([profileId]);
    const isCurrent = this.getCurrentProfile()?.id === profileId;
    const noCurrent = isCurrent ? [[CURRENT_PROFILE_STORAGE_KEY, ''] as const] : [];
    try {
      await this.#services.pendingInvalidations.add(profileId, (ids) =>
        this.#storeEntry(profileId, () => undefined, [
          updatedAtEntry(now()),
          pendingInvalidationsEntry(ids),
          ...noCurrent,
        ]),
      );
    } catch (error) {
      // Writing it also takes back the mark.
      if (identity) await this.#reportedRollback(() => writeStalkerCredentials(profileId, identity));
      throw error;
    }
  }

  async #deleteSecrets(profileId: string, isStalker: boolean): Promise<boolean> {
    if (isStalker) {
      await deleteStalkerCredentials(profileId).catch((error) =>
        logger.warn('[Stalker] Credential cleanup deferred after profile removal', error),
      );
    }
    return attempt('[Profiles] The secrets of a removed profile are still stored', () =>
      deleteSourceSecrets(profileId),
    );
  }

  readonly unloadProfile = (): Promise<void> => this.#services.runProviderMutation(() => this.#unload());

  async #unload(): Promise<void> {
    this.#services.abortForeground();
    const { currentProfile, libraryScope } = this.published.get();
    this.clearLoadedProfileState();
    if (libraryScope.type === 'profile' && libraryScope.profileId === currentProfile?.id) {
      // The views would go on showing this provider under the next one.
      this.#widenScope();
    }
    await AsyncStorage.removeItem(CURRENT_PROFILE_STORAGE_KEY);
  }

  readonly clearLoadedProfileState = (): void => {
    this.setCurrentProfile(null);
    this.#services.clearLoadedProfileRuntime();
  };

  /** For the reset of all data, which clears the stores itself. */
  resetProfileState(): void {
    this.#isLoaded = true;
    this.list.set([]);
    this.#publish({ profiles: [] });
    this.#widenScope();
    this.clearLoadedProfileState();
  }

  /** Merges account facts into the profile. They are stored without waiting; nothing fails. */
  readonly updateProfileInfo = (profileId: string, info: Partial<ProviderInfo> | undefined): void => {
    const listed = this.list.find(profileId);
    if (!listed || !info) return;
    const merge = (profile: ProviderProfile) =>
      profile.id === profileId ? { ...profile, providerInfo: { ...profile.providerInfo, ...info } } : profile;
    this.list.set(this.list.get().map(merge));
    // Whoever changes more than that tells it, when what was stored of an old source is gone.
    this.#publish({ profiles: this.published.get().profiles.map(merge) });
    this.list.store().catch((error) => logger.error('Failed to save profile info to storage', error));
    const currentProfile = this.getCurrentProfile();
    if (currentProfile?.id === profileId) this.setCurrentProfile(merge(currentProfile));
  };

  /** Other changes publish the list as it is, also with this one in it: a failure has to be published too. */
  async #storeEntry(...change: Parameters<StoredProfileList['storeEntry']>): Promise<void> {
    try {
      await this.list.storeEntry(...change);
    } catch (error) {
      this.#publish({ profiles: this.list.get() });
      throw error;
    }
  }

  #publish(change: Partial<PublishedProfiles>): void {
    const next = { ...this.published.get(), ...change };
    const { libraryScope: scope, profiles } = next;
    if (scope.type === 'profile' && !profiles.some(({ id }) => id === scope.profileId)) {
      next.libraryScope = ALL_PROVIDERS_SCOPE;
      this.#hasNarrowedScope = false;
    }
    this.published.set(next);
  }

  /** Nobody has asked for all providers: on a TV the next one narrows the scope again. */
  #widenScope(): void {
    this.#hasNarrowedScope = false;
    this.setLibraryScope(ALL_PROVIDERS_SCOPE);
  }

  #requireLoaded(): void {
    if (!this.#isLoaded) throw new Error('The stored profiles have not been read yet');
  }

  #restoreIdentity({ restoreIdentity }: PreparedProfile): Promise<void> {
    return this.#reportedRollback(restoreIdentity);
  }

  async #reportedRollback(restore: () => Promise<void>): Promise<void> {
    await restore().catch((error) => logger.error('Failed to roll back Stalker credentials', error));
  }
}

/** Facts that arrived during the edit are newer than those that it began with. */
function newerProviderInfo(
  edited: ProviderProfile,
  listed: ProviderProfile,
  previous: ProviderProfile | undefined,
): ProviderInfo | undefined {
  return listed.providerInfo === previous?.providerInfo ? edited.providerInfo : listed.providerInfo;
}
