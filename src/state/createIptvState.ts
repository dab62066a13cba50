import type { ProviderProfile } from '../core/providerProfile';
import { clearProviderProfilePersistence } from '../core/storage/clearProviderPersistence';
import { createAsyncMutationQueue } from '../core/timing/createAsyncMutationQueue';
import { EpgController } from '../epg/controller/EpgController';
import { EMPTY_EPG } from '../epg/nowNext/NowNextPublisher';
import { importLoaders } from '../imports/loaders';
import * as catalogueReads from '../library/catalogue/catalogueReads';
import { clearExpiredProviderLibraries, repairSearchNames } from '../library/catalogue/providerLibrary';
import { CollectionsController } from '../library/collections/CollectionsController';
import { LibraryCustomizationController } from '../library/customization/LibraryCustomizationController';
import { FavoritesPageEditor } from '../library/editor/FavoritesPageEditor';
import { LibraryEditor } from '../library/editor/LibraryEditor';
import type { PlaybackStream } from '../library/playback/PlaybackStream';
import { PlayingItem } from '../library/playlistChanges/PlayingItem';
import { profilesInScope } from '../library/scoping/libraryScope';
import type { Off } from '../native/off';
import { clearProviderSeriesMetadataCache } from '../providers/series/seriesDetailsCache';
import { resolveProviderPlaybackStream } from '../providers/stalker/resolveProviderPlaybackStream';
import {
  recallShownIdentities,
  retryPendingStalkerCredentialCleanup,
} from '../providers/stalker/stalkerCredentialStore';
import { attempt } from './clearing/attempt';
import { DataResets } from './clearing/DataResets';
import { giveRoomBack } from './clearing/giveRoomBack';
import { ProfileDataClearing } from './clearing/ProfileDataClearing';
import { ProviderDataClearing } from './clearing/ProviderDataClearing';
import { createScopeFilter } from './createScopeFilter';
import { Guides } from './Guides';
import { LibraryAccess } from './libraryAccess/LibraryAccess';
import { LibraryStatusController } from './loadStatus/LibraryStatusController';
import { ParentalController } from './parental/ParentalController';
import { getProtectedItem } from './playback/getProtectedItem';
import { isPicturePlaying } from './playback/isPicturePlaying';
import { PlaybackController } from './playback/PlaybackController';
import { ChangedPlaylists } from './profileLoad/ChangedPlaylists';
import { createProviderLoads } from './profileLoad/createProviderLoads';
import { RunningLoads } from './profileLoad/RunningLoads';
import { PendingInvalidations } from './profiles/PendingInvalidations';
import { ProfilesController } from './profiles/ProfilesController';
import { ProviderDataActions } from './providerData/ProviderDataActions';
import type { CreateProviderSync, SyncedSettings } from './providerSync/providerSync';
import type { StateReads } from './StateReads';
import { AdultContentDetection } from './startup/AdultContentDetection';
import { LocalReadiness } from './startup/LocalReadiness';
import { StoredStateRestore } from './startup/StoredStateRestore';
import { whenChanged } from './whenChanged';

export interface IptvStateOptions {
  isTV: boolean;
  settings: SyncedSettings;
  createProviderSync: CreateProviderSync;
  /** A provider of this name is gone, as its share link leads nowhere any more. */
  tellOfExpiredLink(name: string): void;
}

export type IptvState = ReturnType<typeof createIptvState>;

/**
 * Everything the app knows of providers, their libraries and what people make of them. This only puts the controllers
 * together: each is handed the functions that it needs, by name, so that they may need each other.
 */
export function createIptvState(options: IptvStateOptions) {
  const { isTV, settings: initialSettings, createProviderSync } = options;
  let settings = initialSettings;
  const runProviderMutation = createAsyncMutationQueue();
  const loads = new RunningLoads();
  const guides = new Guides();
  const resets = new DataResets();
  const pendingInvalidations = new PendingInvalidations();
  const readiness = new LocalReadiness();

  const reads: StateReads = {
    getProfiles: () => profiles.getProfiles(),
    getCurrentProfile: () => profiles.getCurrentProfile(),
    getLibraryScope: () => profiles.getLibraryScope(),
    getLibraryCustomization: () => customization.libraryCustomizationRef.current,
    isAdultUnlocked: () => parental.published.get().isAdultUnlocked,
  };

  const playback = new PlaybackController(resolveStream);
  const playingItem = new PlayingItem();
  const getMovesOfPlaying = () => playingItem.moves;
  const status = new LibraryStatusController(loads.isLatest);
  const adultContent = new AdultContentDetection(reads);
  const access = new LibraryAccess({
    ...reads,
    getCatalogRevision: () => customization.published.get().catalogRevision,
    getMovesOfPlaying,
  });

  const profiles = new ProfilesController({
    isTV,
    runProviderMutation,
    pendingInvalidations,
    abortProviderLoads: loads.abortProviderLoads,
    abortForeground: loads.abortForeground,
    clearLoadedProfileRuntime,
    clearProfileRuntimeCaches,
    clearProviderProfilePersistence: clearProfilePersistence,
    clearProviderSeriesMetadata: clearProviderSeriesMetadataCache,
    deleteProviderEpgForProfile: (id) => profileClearing.deleteProviderEpgForProfile(id),
    forgetProviderSources: (id) => collections.forgetProviderSourcesNow(id),
    giveRoomBack,
    reloadEditedProfile: (profile, refresh) => providerLoads.loadProfile(profile, refresh),
    setHasCheckedOnStartup: status.setHasCheckedOnStartup,
  });

  const epg = new EpgController({
    getProfiles: reads.getProfiles,
    getCurrentProfile: reads.getCurrentProfile,
    getEpg: guides.current.get,
    setEpg: guides.current.set,
    getProfileEpgs: guides.byProfile.get,
    setProfileEpgs: guides.byProfile.set,
    tellGuideHasGrown: guides.tellGrowth,
    getGlobalAdditionalEpgUrls: () => settings.globalAdditionalEpgUrls,
    isLibraryLoading: () => providerLoads.isLoadInFlight(),
    setLibraryLoadStatus: status.setLibraryLoadStatus,
    tellDiskFull: status.tellDiskFull,
    loadIptvEpg: importLoaders.loadIptvEpg,
  });

  const parental = new ParentalController(
    (target) => customization.protectLibraryTarget(target),
    isAdultContentPlaying,
  );
  const customization = new LibraryCustomizationController({
    getCurrentProfileId,
    runProviderMutation,
    reads: catalogueReads,
  });

  const collectionServices = {
    getCurrentProfileId,
    isAdultLocked: () => !reads.isAdultUnlocked(),
    resolveCollectionItemAdultFlag: access.resolveAdultContent,
    isMarkedAdult: access.isMarkedAdult,
    onPersistenceError: status.setError,
    runProviderMutation,
    customization,
    getMovesOfPlaying,
  };
  const collections = new CollectionsController(collectionServices);
  const favoriteEditor = new FavoritesPageEditor({
    ...collectionServices,
    collections,
    isCollectionItemInVisibleScope(item) {
      const inScope = profilesInScope(reads.getProfiles(), reads.getLibraryScope());
      return createScopeFilter(inScope.map(({ id }) => id))(item);
    },
    isFavoriteHidden: access.isFavoriteHidden,
  });
  const editor = new LibraryEditor({
    getProfiles: reads.getProfiles,
    isAdultUnlocked: reads.isAdultUnlocked,
    getFavoriteEditor: () => favoriteEditor,
    runProviderMutation,
    reads: catalogueReads,
    customization,
  });

  const profileClearing = new ProfileDataClearing({
    resets,
    isListed: (id) => profiles.list.find(id) !== undefined,
    clearProfileRuntimeCaches,
  });
  const changedPlaylists = new ChangedPlaylists({
    collections,
    customization,
    runProviderMutation,
    areCollectionsLoaded,
  });

  const providerLoads = createProviderLoads({
    isTV,
    reads,
    loads,
    status,
    profiles,
    pendingInvalidations,
    loadEPG: epg.loadEPG,
    clearEpg: guides.clearCurrent,
    invalidateLibrary: () => customization.invalidateLibrary(),
    retryProviderProfileInvalidation: profileClearing.retryProviderProfileInvalidation,
    deleteProviderEpgForProfile: profileClearing.deleteProviderEpgForProfile,
    whenCachesAreCleared: () => clearing.whenCachesAreCleared(),
    whenAdultContentIsKnown: adultContent.whenAdultContentIsKnown,
    getFavorites: () => collections.favoritesRef.current,
    isInitializing: () => restore.isInitializing.get(),
    migrateM3UIdentities(changes) {
      playingItem.follow(playback.published.get().currentStream, changes);
      return changedPlaylists.migrateM3UIdentities(changes);
    },
    tellOfExpiredLink: options.tellOfExpiredLink,
  });

  const sync = createProviderSync({
    getSettings: () => settings,
    readiness,
    profiles,
    pendingInvalidations,
    collections,
    customization,
    runProviderMutation,
    abortProviderLoads: loads.abortProviderLoads,
    clearProfileRuntimeCaches,
    clearProviderProfilePersistence,
    clearProviderSeriesMetadata: clearProviderSeriesMetadataCache,
    deleteProviderEpgForProfile: profileClearing.deleteProviderEpgForProfile,
    giveRoomBack,
    async reloadActiveProvider(profile) {
      await providerLoads.loadProfile(profile, pendingInvalidations.has(profile.id));
    },
  });

  const restore = new StoredStateRestore({
    profiles,
    pendingInvalidations,
    collections,
    customization,
    parental,
    changedPlaylists,
    readiness,
    loadProfile: providerLoads.loadProfile,
    whenAdultContentIsKnown: adultContent.whenAdultContentIsKnown,
  });
  const clearing = new ProviderDataClearing({
    resets,
    loads,
    abortAllLoads: providerLoads.abortAll,
    status,
    profiles,
    pendingInvalidations,
    parental,
    collections,
    customization,
    sync,
    restore,
    runProviderMutation,
    clearLoadedProfileRuntime,
    loadAnew,
    clearAllGuides() {
      guides.forgetAll();
      epg.clearAllEpgRuntime();
    },
  });

  function getCurrentProfileId(): string | undefined {
    return reads.getCurrentProfile()?.id;
  }

  async function isAdultContentPlaying(): Promise<boolean> {
    const { currentStream } = playback.published.get();
    if (!currentStream || !isPicturePlaying.get()) return false;
    return access.resolveAdultContent(getProtectedItem(currentStream));
  }

  function areCollectionsLoaded(): boolean {
    const isReady = readiness.published.get();
    return isReady.collections && isReady.customization;
  }

  function clearLoadedProfileRuntime(): void {
    adultContent.hasAdultContent.set(false);
    guides.clearCurrent();
    status.setError(null);
    playback.stopStream();
    status.setHasCheckedOnStartup(false);
  }

  function clearProfileRuntimeCaches(profileId: string): void {
    guides.forget(profileId);
    epg.clearEpgRuntimeForProfile(profileId);
    if (getCurrentProfileId() === profileId) guides.clearCurrent();
    // What plays need not be of the current one.
    const isPlaying = playback.published.get().currentStream?.providerId === profileId;
    if (isPlaying && !profiles.list.find(profileId)) playback.stopStream();
    adultContent.refreshHasAdultContent();
    status.setHasCheckedOnStartup(false);
  }

  /** An edited profile keeps its favourites, a removed one takes them along. */
  async function clearProfilePersistence(profileId: string): Promise<void> {
    if (!profiles.list.find(profileId)) {
      await collections.removeProviderFavoritesNow(profileId);
      await collections.forgetProviderSourcesNow(profileId);
    }
    await clearProviderProfilePersistence(profileId);
  }

  /** Stalker portals make a link for each playback; everything else plays as it is. */
  async function resolveStream(
    stream: PlaybackStream,
    signal: AbortSignal,
    isRenewal: boolean,
  ): Promise<PlaybackStream> {
    const profile: ProviderProfile | null | undefined = stream.providerId
      ? profiles.list.find(stream.providerId)
      : reads.getCurrentProfile();
    return profile ? resolveProviderPlaybackStream({ stream, profile, signal, isRenewal }) : stream;
  }

  /** Guide rows for the launcher and for watched recordings; nothing is read while guides are being removed. */
  async function loadTopShelfEpgWindow(
    ...[channels, fromMs, toMs]: Parameters<typeof epg.loadEpgWindowForChannels>
  ) {
    if (resets.isResetting.get()) return EMPTY_EPG;
    return epg.loadEpgWindowForChannels(channels, fromMs, toMs, { backfillArchive: false });
  }

  function followSettings(next: SyncedSettings): void {
    const hasOtherGuides =
      JSON.stringify(next.globalAdditionalEpgUrls) !== JSON.stringify(settings.globalAdditionalEpgUrls);
    const hasSyncedChange = hasOtherGuides || next.providerUserAgent !== settings.providerUserAgent;
    settings = next;
    if (next.areRead && !readiness.published.get().providerSettings) readiness.markReady('providerSettings');
    if (hasSyncedChange) sync.followSettings();
    if (hasOtherGuides && reads.getCurrentProfile()) void epg.loadEPG(true);
  }

  function followMarks(): void {
    if (areCollectionsLoaded()) providerLoads.followMarks();
  }

  function loadAnew(): void {
    customization.invalidateLibrary();
    providerLoads.planAnew();
  }

  /** Reads what is stored and goes on until the returned function is called. */
  function start(): Off {
    collections.mount();
    customization.mount();
    const refreshAdultFlags = () => void collections.refreshAdultFlags();
    const offs = [
      profiles.published.subscribe(providerLoads.followProfiles),
      restore.isInitializing.subscribe(providerLoads.followProfiles),
      whenChanged(profiles.published, (published) => published.profiles, adultContent.refreshHasAdultContent),
      whenChanged(
        profiles.published,
        (published) => published.libraryScope,
        adultContent.refreshHasAdultContent,
      ),
      whenChanged(
        customization.published,
        (published) => published.catalogRevision,
        adultContent.refreshHasAdultContent,
      ),
      whenChanged(customization.published, (published) => published.catalogRevision, refreshAdultFlags),
      whenChanged(parental.published, (published) => published.isAdultUnlocked, refreshAdultFlags),
      readiness.published.subscribe(followMarks),
      whenChanged(collections.published, (published) => published.favorites, followMarks),
      whenChanged(customization.published, (published) => published.libraryCustomization, followMarks),
    ];
    void attempt('[ProviderLibrary] Failed to clear expired provider libraries', () =>
      clearExpiredProviderLibraries(),
    );
    void attempt('[Stalker] Earlier identities could not be read', recallShownIdentities);
    void attempt('[Stalker] Deferred credential cleanup still pending', retryPendingStalkerCredentialCleanup);
    // The first screen has its titles before the stored ones are gone through.
    void restore
      .loadDataFromStorage()
      .then(() => attempt('[ProviderLibrary] Failed to repair stored search names', repairSearchNames));
    offs.push(sync.start(), providerLoads.start());

    return () => {
      for (const off of offs) off();
      restore.stop();
      changedPlaylists.stop();
      playback.unmount();
      parental.lockAdultContent();
      epg.stop();
      status.clearLibraryRefreshHideTimer();
      collections.unmount();
      customization.unmount();
    };
  }

  followSettings(initialSettings);

  return {
    playback,
    status,
    profiles,
    guides,
    epg,
    parental,
    customization,
    collections,
    editor,
    access,
    adultContent,
    sync,
    clearing,
    providerData: new ProviderDataActions(reads),
    isInitializing: restore.isInitializing,
    isResetting: resets.isResetting,
    loadProfile: providerLoads.loadProfile,
    refreshLibraryScope: providerLoads.refreshLibraryScope,
    renewPlaylist: providerLoads.renewPlaylist,
    loadTopShelfEpgWindow,
    followSettings,
    start,
  };
}
