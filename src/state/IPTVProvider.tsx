import { type ReactNode, useEffect, useMemo, useState } from 'react';
import { isTV } from '../core/device/runtimePlatform';
import { translationService } from '../core/i18n/translationService';
import type { PublishedValue } from '../core/publishedValue';
import { useSettings } from '../core/settings/SettingsProvider';
import { usePublished } from '../core/usePublished';
import { UNREAD_EPG } from '../epg/nowNext/NowNextPublisher';
import { useIptvNowNextEpg } from '../epg/nowNext/useIptvNowNextEpg';
import { useIptvLibraryRevisionInvalidation } from '../library/customization/useIptvLibraryRevisionInvalidation';
import type { EpgRecord } from '../library/epgTypes';
import { mergeProfileEpgForScope } from '../library/scoping/mergeProfileEpgForScope';
import { beginTvFocusSession, endTvFocusSession } from '../tv/focus/TvFocusMemory';
import { showAlert } from '../ui/ui';
import { IPTVProviderTree } from './contexts/IPTVProviderTree';
import { IPTVLibraryEditorContext } from './contexts/iptvContexts';
import { createIptvState, type IptvState } from './createIptvState';
import { useTvTopShelfSync } from './launcher/useTvTopShelfSync';
import { useIptvLibraryAccess } from './libraryAccess/useIptvLibraryAccess';
import { createIdleProviderSync } from './providerSync/createIdleProviderSync';
import type { CreateProviderSync } from './providerSync/providerSync';
import { useVisibleCollections } from './useVisibleCollections';

/** A controller's functions together with what it publishes: another object only when that has changed. */
function useController<C extends object, P extends object>(controller: C & { published: PublishedValue<P> }) {
  const published = usePublished(controller.published);
  return useMemo(() => ({ ...controller, ...published }), [controller, published]);
}

function useScopeGuide({ guides, profiles }: IptvState) {
  const { profiles: list, currentProfile, libraryScope } = usePublished(profiles.published);
  const currentEpg = usePublished(guides.current);
  const loadedGuides = usePublished(guides.byProfile);
  const growth = usePublished(guides.growth);
  const currentProfileId = currentProfile?.id;
  const epgByProfile = useMemo(() => {
    const isShown = currentProfileId !== undefined && Object.keys(currentEpg).length > 0;
    return isShown ? new Map(loadedGuides).set(currentProfileId, currentEpg) : loadedGuides;
  }, [loadedGuides, currentProfileId, currentEpg]);
  const loadedEpg = useMemo(
    () => mergeProfileEpgForScope({ profiles: list, epgByProfile, scope: libraryScope }),
    [list, epgByProfile, libraryScope],
  );
  // biome-ignore lint/correctness/useExhaustiveDependencies: by another record, the guide on screen knows that there is more
  const epg = useMemo<EpgRecord>(() => Object.assign(Object.create(null), loadedEpg), [loadedEpg, growth]);
  return { epg, loadedEpg, epgByProfile };
}

function tellOfExpiredLink(name: string): void {
  showAlert(translationService.t('expiredLink.title'), translationService.t('expiredLink.message', { name }));
}

export interface IPTVProviderProps {
  children: ReactNode;
  /** Sync stands above the state: the app hands it in. */
  createProviderSync?: CreateProviderSync;
}

/** Holds the app's state for as long as its user interface lives, and gives it to the screens in narrow parts. */
export function IPTVProvider({ children, createProviderSync = createIdleProviderSync }: IPTVProviderProps) {
  const settings = useSettings();
  // Before any screen can remember a focus.
  const [focusSession] = useState(() => beginTvFocusSession());
  const [state] = useState(() => createIptvState({ isTV, settings, createProviderSync, tellOfExpiredLink }));
  useEffect(() => () => endTvFocusSession(focusSession), [focusSession]);
  useEffect(() => state.followSettings(settings), [state, settings]);

  const playbackValue = useController(state.playback);
  const parental = useController(state.parental);
  const customization = useController(state.customization);
  const { profiles, currentProfile, libraryScope } = usePublished(state.profiles.published);
  const { isAdultUnlocked, lockedChannels, queueLibraryProtectionTarget } = parental;
  const { libraryCustomization, libraryRevision, catalogRevision, invalidateLibrary } = customization;
  const isInitializing = usePublished(state.isInitializing);
  const isResetting = usePublished(state.isResetting);
  const hasAdultContent = usePublished(state.adultContent.hasAdultContent);
  const status = usePublished(state.status.published);
  const syncFacts = usePublished(state.sync.published);

  useIptvLibraryRevisionInvalidation({
    profiles,
    libraryScope,
    shouldHideAdultLibraryItems: !isAdultUnlocked,
    lockedChannels,
    invalidateLibrary,
  });
  const { epg: scopeEpg, loadedEpg, epgByProfile } = useScopeGuide(state);
  const nowNextEpg = useIptvNowNextEpg({
    profiles,
    scope: libraryScope,
    sourceRevision: epgByProfile,
    fallbackEpg: scopeEpg,
    isResetting,
    followNews: state.epg.followChannelNews,
  });
  const isGuideLoading = nowNextEpg === UNREAD_EPG || status.libraryLoadStatus.isActive;
  const libraryAccessValue = useIptvLibraryAccess(state.access, {
    profiles,
    currentProfile,
    libraryScope,
    isAdultUnlocked,
    libraryRevision,
    catalogRevision,
  });
  const collectionsValue = useVisibleCollections(state, isAdultUnlocked, epgByProfile);
  // After the reactions above, which begin with what is there at the start.
  useEffect(() => state.start(), [state]);
  useTvTopShelfSync({
    currentProfile,
    visibleRecentlyWatched: collectionsValue.recentlyWatched,
    visibleFavorites: collectionsValue.favorites,
    epg: nowNextEpg,
    getChannelById: state.access.getChannelById,
    loadEpgWindowForChannels: state.loadTopShelfEpgWindow,
  });

  const values = {
    playbackValue,
    epgLibraryValue: useMemo(() => ({ epg: nowNextEpg, isGuideLoading }), [nowNextEpg, isGuideLoading]),
    libraryAdultContentValue: useMemo(() => ({ hasAdultContent }), [hasAdultContent]),
    libraryAccessValue,
    collectionsValue,
    parentalValue: parental,
    customizationStateValue: useMemo(() => ({ libraryCustomization }), [libraryCustomization]),
    customizationActionsValue: useMemo(
      () => ({ ...state.customization, queueLibraryProtectionTarget }),
      [state, queueLibraryProtectionTarget],
    ),
    profilesValue: useMemo(
      () => ({
        ...state.sync.operations,
        ...syncFacts,
        ...state.clearing,
        profiles,
        currentProfile,
        libraryScope,
        setLibraryScope: state.profiles.setLibraryScope,
        addProfile: state.profiles.addProfile,
        editProfile: state.profiles.editProfile,
        removeProfile: state.profiles.removeProfile,
        unloadProfile: state.profiles.unloadProfile,
        isAllProvidersScope: profiles.length > 1 && libraryScope.type === 'all',
        loadProfile: state.loadProfile,
        refreshLibraryScope: state.refreshLibraryScope,
        renewPlaylist: state.renewPlaylist,
      }),
      [state, syncFacts, profiles, currentProfile, libraryScope],
    ),
    appStateValue: useMemo(
      () => ({
        ...status,
        isInitializing,
        setHasCheckedOnStartup: state.status.setHasCheckedOnStartup,
      }),
      [state, status, isInitializing],
    ),
    guideValue: useMemo(() => ({ ...state.epg, epg: scopeEpg, loadedEpg }), [state, scopeEpg, loadedEpg]),
    providerDataActionsValue: state.providerData,
  };
  const editorValue = useMemo(
    () => ({ ...state.editor, revision: libraryRevision }),
    [state, libraryRevision],
  );
  return (
    <IPTVProviderTree values={values}>
      <IPTVLibraryEditorContext value={editorValue}>{children}</IPTVLibraryEditorContext>
    </IPTVProviderTree>
  );
}
