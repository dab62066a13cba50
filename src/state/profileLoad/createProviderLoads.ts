import { importLoaders } from '../../imports/loaders';
import type { FavoriteItem } from '../../library/collectionTypes';
import type { PlaylistChange } from '../../library/playlistChanges/PlaylistChange';
import type { Off } from '../../native/off';
import { loadLinkvaneProviderInfo } from '../../providers/linkvane/loadLinkvaneProviderInfo';
import { resolveLinkvaneConfig } from '../../providers/linkvane/resolveLinkvaneConfig';
import type { StateReads } from '../StateReads';
import { AutoRefresh } from './AutoRefresh';
import { BackgroundLoader } from './BackgroundLoader';
import { BackgroundPasses, loadsOthers } from './BackgroundPasses';
import { CatalogueLoads } from './CatalogueLoads';
import { LibraryUpkeep } from './LibraryUpkeep';
import { NextTries } from './NextTries';
import { OutdatedPlaylists } from './OutdatedPlaylists';
import { PlaylistRenewals } from './PlaylistRenewals';
import { type LoaderServices, ProfileLoader, type ProfileLoaderServices } from './ProfileLoader';
import { readStoredLibrary } from './readStoredLibrary';
import { refreshLibraryScope } from './refreshLibraryScope';
import { ShareLinkChecks } from './ShareLinkChecks';
import { createExpiryNotice } from './ShareLinks';
import { SourceGenerations } from './SourceGenerations';

export interface ProviderLoadServices
  extends Pick<
    ProfileLoaderServices,
    | 'loads'
    | 'status'
    | 'profiles'
    | 'pendingInvalidations'
    | 'loadEPG'
    | 'clearEpg'
    | 'invalidateLibrary'
    | 'retryProviderProfileInvalidation'
    | 'whenCachesAreCleared'
    | 'whenAdultContentIsKnown'
  > {
  isTV: boolean;
  reads: StateReads;
  getFavorites(): readonly FavoriteItem[];
  /** The stored state is still being read. */
  isInitializing(): boolean;
  deleteProviderEpgForProfile(profileId: string): Promise<void>;
  migrateM3UIdentities(changes: PlaylistChange[]): Promise<void>;
  tellOfExpiredLink(name: string): void;
}

/**
 * Who asks a provider for its library and guide, and when:
 *
 * - people, by opening it or with "Update now": `loadProfile`, `refreshLibraryScope`
 * - `AutoRefresh`, for the current one, in the interval that people have chosen
 * - `LibraryUpkeep`, for the others on the screens in the same interval, and for guides that have run out
 * - `BackgroundPasses`, for what the others lack, once after each change of their list
 * - `NextTries`, for what a load has left out
 * - `PlaylistRenewals`, where a playlist's addresses have ended, and `OutdatedPlaylists`, where another device of the
 *   family knows a newer one
 * - `ShareLinkChecks`, whether a share link still holds
 * - `EpgController`, for a guide that has failed, and anew when people change the guides of all providers
 * - `ChannelGuideLoader`, for the programmes of those channels that somebody looks at
 */
export function createProviderLoads(services: ProviderLoadServices) {
  const { isTV, reads, loads, status, profiles, pendingInvalidations } = services;
  const findProfile = (profileId: string) => profiles.list.find(profileId);
  const isCurrent = (profileId: string) => profileId === reads.getCurrentProfile()?.id;
  const isChosen = (profileId: string) => {
    const scope = reads.getLibraryScope();
    return scope.type === 'profile' && scope.profileId === profileId;
  };
  const isShown = (profileId: string) =>
    loadsOthers(isTV, reads.getLibraryScope()) || isChosen(profileId) || isCurrent(profileId);

  const nextTries = new NextTries({
    findShownProfile: (profileId) => (isShown(profileId) ? findProfile(profileId) : undefined),
    async loadProfileInBackground(profile, refresh) {
      await loadProfileInBackground(profile, refresh);
      const stored = await readStoredLibrary(profile.id).catch(() => null);
      // One that came late is not the current one yet: the next start would open the one before it.
      const isAwaited = isChosen(profile.id) && !isCurrent(profile.id);
      if (stored && isAwaited && !isLoadInFlight()) await loadProfile(profile);
    },
  });
  const tellOfExpiry = createExpiryNotice(profiles, services.tellOfExpiredLink);
  const loaderServices: LoaderServices = {
    tellOfExpiry,
    loads,
    nextTries,
    profiles,
    pendingInvalidations,
    catalogues: new CatalogueLoads({
      loaders: { ...importLoaders, resolveLinkvaneConfig, loadLinkvaneProviderInfo },
      updateProfileInfo: profiles.updateProfileInfo,
      migrateM3UIdentities: services.migrateM3UIdentities,
      clearFormerSource,
    }),
    nextProviderSourceGeneration: new SourceGenerations().nextProviderSourceGeneration,
    loadEPG: services.loadEPG,
    invalidateLibrary: services.invalidateLibrary,
    retryProviderProfileInvalidation: services.retryProviderProfileInvalidation,
  };
  const { loadProfile } = new ProfileLoader({
    ...loaderServices,
    status,
    clearEpg: services.clearEpg,
    whenCachesAreCleared: services.whenCachesAreCleared,
    whenAdultContentIsKnown: services.whenAdultContentIsKnown,
  });
  const { loadProfileInBackground } = new BackgroundLoader(loaderServices);

  const renewals = new PlaylistRenewals({ loads, findProfile, loadProfileInBackground });
  const outdatedPlaylists = new OutdatedPlaylists({
    getFavorites: services.getFavorites,
    getLibraryCustomization: reads.getLibraryCustomization,
    hasPlaylist: renewals.hasPlaylist,
    renewPlaylist: renewals.renewPlaylist,
  });
  const autoRefresh = new AutoRefresh({
    getCurrentProfile: reads.getCurrentProfile,
    isLoadInFlight: () => isLoadInFlight() || nextTries.isRefreshPlanned(reads.getCurrentProfile()?.id),
    loadProfile: (profile, refresh) => loadProfile(profile, refresh, true),
  });
  const shareLinkChecks = new ShareLinkChecks({
    loaders: loaderServices.catalogues.loaders,
    profiles,
    tellOfExpiry,
  });
  const backgroundPasses = new BackgroundPasses({
    isTV,
    loads,
    pendingInvalidations,
    loadProfileInBackground,
  });
  const upkeep = new LibraryUpkeep({
    loads,
    getShownProfiles: () =>
      services.isInitializing() ? [] : reads.getProfiles().filter(({ id }) => isShown(id)),
    getCurrentProfile: reads.getCurrentProfile,
    isRefreshPlanned: (profileId) => nextTries.isRefreshPlanned(profileId),
    loadProfileInBackground,
  });

  function isLoadInFlight(): boolean {
    const { isLoading, isUpdating } = status.published.get();
    return isLoading || isUpdating || loads.foregroundProfileId !== undefined;
  }

  async function clearFormerSource(profileId: string): Promise<void> {
    if (!pendingInvalidations.has(profileId)) return;
    await services.deleteProviderEpgForProfile(profileId);
    await services.retryProviderProfileInvalidation(profileId, false);
    await pendingInvalidations.remove(profileId);
  }

  /** To be told of every change of the profiles. What is to be loaded waits until the stored state is there. */
  function followProfiles(): void {
    const published = profiles.published.get();
    shareLinkChecks.follow(published.profiles);
    if (services.isInitializing()) return;
    autoRefresh.follow(published.currentProfile);
    backgroundPasses.follow(published);
  }

  function abortAll(): void {
    backgroundPasses.stop();
    nextTries.stop();
    loads.abortAll();
  }

  return {
    loadProfile,
    refreshLibraryScope: () => refreshLibraryScope({ ...reads, loads, loadProfile, loadProfileInBackground }),
    renewPlaylist: renewals.renewPlaylist,
    isLoadInFlight,
    followProfiles,
    /** To be told of every change of what people have made of their libraries. */
    followMarks: outdatedPlaylists.follow,
    abortAll,

    /** For libraries that were cleared. */
    planAnew(): void {
      autoRefresh.stop();
      backgroundPasses.stop();
      followProfiles();
    },

    start(): Off {
      const stopUpkeep = upkeep.start();
      return () => {
        stopUpkeep();
        autoRefresh.stop();
        shareLinkChecks.stop();
        abortAll();
      };
    },
  };
}
