import { useRef } from 'react';
import { useTranslation } from 'react-i18next';
import { resolveSurfaceIsTV } from '../../core/device/runtimePlatform';
import { useSettings } from '../../core/settings/SettingsProvider';
import { settingsPalette } from '../../core/settings/settingsPalette';
import { LongWait } from '../../core/waiting/LongWait';
import { useIPTVAppState, useIPTVLibraryAdultContent, useIPTVParental, useIPTVProfiles } from '../../state';
import { TvScreenShell } from '../../tv/kit';
import { ActivityIndicator, StyleSheet, useIsFocused, useNavigation, View } from '../../ui/ui';
import { WeatherStartupGate } from '../../weather/WeatherStartupGate';
import { useHomeParts } from './HomeParts';
import { LibraryLoadIndicator } from './LibraryLoadIndicator';
import { type HomePlace, MainLayout } from './MainLayout';
import { resolveHomeView } from './resolveHomeView';
import { useHomeStartupChecks } from './startupChecks/useHomeStartupChecks';
import { useWayOut } from './useWayOut';

/** For so long the owl stands for the start, which takes a weak computer a second or two. */
const START_MS = 3_000;

/** From the start of the app to its tabs: waiting, the welcome, or the library. */
export function HomeScreenBase({ surface }: { surface: 'tv' | 'mobile' }) {
  const { t } = useTranslation();
  const navigation = useNavigation();
  const { androidAutoUpdateCheckEnabled } = useSettings();
  const { isInitializing, isLoading, libraryLoadStatus, hasCheckedOnStartup, setHasCheckedOnStartup } =
    useIPTVAppState();
  const { profiles, currentProfile, loadProfile } = useIPTVProfiles();
  const { pin } = useIPTVParental();
  const { hasAdultContent } = useIPTVLibraryAdultContent();
  const left = useRef<HomePlace>(null);
  useHomeStartupChecks({
    t,
    isOnTop: useIsFocused(),
    androidAutoUpdateCheckEnabled,
    isInitializing,
    isLoading,
    currentProfile,
    pin,
    hasAdultContent,
    hasCheckedOnStartup,
    setHasCheckedOnStartup,
    navigateToPinSetup: () => navigation.navigate('PinSetup'),
  });

  const view = resolveHomeView({
    isInitializing,
    isLoading,
    hasProfile: currentProfile !== null,
    hasPin: Boolean(pin),
    hasAdultContent,
  });
  useWayOut(() => {
    const place = left.current;
    const profile = profiles.find(({ id }) => id === place?.profileId);
    // Once: the provider may not load any more.
    if (view !== 'welcome' || !place || !profile || place.isTried) return false;
    place.isTried = true;
    void loadProfile(profile);
    return true;
  }, view !== 'main');
  if (view === 'welcome') return <WelcomeScreenTV />;
  if (view === 'main') {
    return (
      <View style={styles.fill}>
        <MainLayout left={left} surface={surface} />
        {resolveSurfaceIsTV(surface) && <WeatherStartupGate ready={hasCheckedOnStartup && !isLoading} />}
      </View>
    );
  }
  // A library that is there already is only looked through by then: there is no load to tell of.
  const showsPanel = !isInitializing && (libraryLoadStatus.isActive || !currentProfile);
  return (
    <View style={styles.waiting}>
      <LongWait ms={isInitializing ? START_MS : undefined}>
        {showsPanel ? (
          <LibraryLoadIndicator status={libraryLoadStatus} />
        ) : (
          <ActivityIndicator color={settingsPalette.primary} size="large" />
        )}
      </LongWait>
    </View>
  );
}

function WelcomeScreenTV() {
  const { welcome: WelcomeScreen } = useHomeParts();
  return (
    <TvScreenShell overscanSafe={false}>
      <WelcomeScreen />
    </TvScreenShell>
  );
}

const styles = StyleSheet.create({
  fill: { flex: 1 },
  waiting: {
    flex: 1,
    alignItems: 'center',
    justifyContent: 'center',
    backgroundColor: settingsPalette.background,
  },
});
