import {
  memo,
  type ReactNode,
  type RefObject,
  useEffect,
  useInsertionEffect,
  useMemo,
  useState,
  useSyncExternalStore,
} from 'react';
import { useTranslation } from 'react-i18next';
import { logSurfaceSelection, resolveSurfaceIsTV } from '../../core/device/runtimePlatform';
import { getProfileDisplayName } from '../../core/profiles/profileDisplayName';
import type { HomeRouteParams, HomeTabId } from '../../core/routeParams';
import { useIPTVAppState, useIPTVProfiles } from '../../state';
import { useHardwareBack, useIsFocused, useNavigation, useRoute } from '../../ui/ui';
import { HomeContentRouter } from './HomeContentRouter';
import { HomeShell, type HomeShellServices } from './HomeShell';
import { HomeTVLayout, HomeWeather } from './HomeTVLayout';
import { createHomeTabs } from './homeTabs';
import { LibraryRefreshBanner } from './LibraryRefreshBanner';
import { HomeMobileLayout } from './mobile/HomeMobileLayout';

/** What the tabs showed when they had to go: for the choice of a provider, or until there is a PIN. */
export interface HomePlace {
  profileId: string;
  tab: HomeTabId;
  /** Back has led to it already. */
  isTried?: boolean;
}

interface MainLayoutProps {
  surface: 'tv' | 'mobile';
  /** Whoever comes back to the same provider finds the same tab. */
  left?: RefObject<HomePlace | null>;
}

/** The home screen once a provider is loaded. */
export const MainLayout = memo(function MainLayout({ surface, left }: MainLayoutProps) {
  const isTV = resolveSurfaceIsTV(surface);
  useEffect(() => logSurfaceSelection('HomeScreen', isTV ? 'tv' : 'mobile'), [isTV]);
  const { t } = useTranslation();
  const { profiles, isAllProvidersScope, setLibraryScope, loadProfile } = useIPTVProfiles();
  const isFocused = useIsFocused();
  const navigation = useNavigation();
  const shownProfile = useShownProfile();
  const shell = useHomeShell({
    isTV,
    isFocused: () => isFocused,
    setLibraryScope,
    loadProfile,
    isProviderShown: (profile) =>
      profile ? !isAllProvidersScope && profile.id === shownProfile.id : isAllProvidersScope,
    forgetReturn: () => navigation.setParams(NO_RETURN),
  });
  const state = useSyncExternalStore(shell.published.subscribe, shell.published.get);
  useHardwareBack(shell.handleBack);
  useEffect(() => {
    if (!isFocused) shell.loseRouteFocus();
  }, [shell, isFocused]);
  useHomePlace(shell, left);
  usePlayerReturn(shell);

  const tabs = useMemo(() => createHomeTabs(isTV, t), [isTV, t]);
  const frame = {
    tabs,
    activeTab: state.activeTab,
    onTabPress: shell.pressTab,
    profiles,
    currentProfileId: shownProfile.id,
    isAllProvidersScope,
    onProviderPress: shell.switchProvider,
    refreshBanner: <LoadStatus shell={shell}>{isTV && <HomeWeather />}</LoadStatus>,
    children: <HomeContentRouter shell={shell} state={state} />,
  };
  if (!isTV) return <HomeMobileLayout {...frame} />;
  return (
    <HomeTVLayout
      {...frame}
      currentProfileName={shownProfile.name}
      isSidebarExpanded={state.isSidebarExpanded}
      onSidebarBlur={shell.sidebarLostFocus}
      onSidebarFocus={shell.sidebarGainedFocus}
      sidebarFocusRequestKey={state.sidebarFocusRequestKey}
      suspendSidebarFocus={state.suspendSidebarFocus}
    />
  );
});

/** Another tab may have a category or a title of the same name. */
const NO_RETURN = { returnGroupId: undefined, focusChannelId: undefined, returnContentKey: undefined };

/** By itself: a load reports its progress many times a second, and the tabs must not be drawn again each time. */
function LoadStatus({ shell, children }: { shell: HomeShell; children: ReactNode }) {
  const { isLoading, libraryLoadStatus, libraryRefreshStatus } = useIPTVAppState();
  useInsertionEffect(() => {
    shell.isLoading = isLoading;
  }, [shell, isLoading]);
  return (
    <LibraryRefreshBanner loadStatus={libraryLoadStatus} status={libraryRefreshStatus}>
      {children}
    </LibraryRefreshBanner>
  );
}

/** One for as long as the layout is there. Its timers read what is true when they end. */
function useHomeShell(services: HomeShellServices): HomeShell {
  const [shell] = useState(() => new HomeShell(services));
  useInsertionEffect(() => {
    shell.services = services;
  });
  useEffect(() => () => shell.dispose(), [shell]);
  return shell;
}

function useHomePlace(shell: HomeShell, left: MainLayoutProps['left']): void {
  const profileId = useIPTVProfiles().currentProfile?.id;
  useEffect(() => {
    if (!left || !profileId) return;
    if (left.current?.profileId === profileId) shell.comeBackTo(left.current.tab);
    return () => {
      left.current = { profileId, tab: shell.published.get().activeTab };
    };
  }, [shell, left, profileId]);
}

/** The player leaves its way back in the parameters of the route. The tab reads and clears all but the tab's name. */
function usePlayerReturn(shell: HomeShell): void {
  const navigation = useNavigation();
  const { returnTab, returnContentKey, returnGroupId, focusChannelId }: HomeRouteParams =
    useRoute().params ?? {};
  // biome-ignore lint/correctness/useExhaustiveDependencies: the same tab with another target is another return
  useEffect(() => {
    if (!returnTab) return;
    shell.returnFromPlayer(returnTab, returnContentKey);
    navigation.setParams({ returnTab: undefined });
  }, [shell, navigation, returnTab, returnContentKey, returnGroupId, focusChannelId]);
}

/** The provider that the library shows. */
function useShownProfile(): { id?: string; name?: string } {
  const { t } = useTranslation();
  const { profiles, currentProfile, libraryScope, isAllProvidersScope } = useIPTVProfiles();
  const id = libraryScope.type === 'profile' ? libraryScope.profileId : currentProfile?.id;
  const profile = profiles.find((each) => each.id === id) ?? currentProfile;
  if (isAllProvidersScope) return { id, name: t('providers.all') };
  return { id, name: profile ? getProfileDisplayName(profile, profiles) : undefined };
}
