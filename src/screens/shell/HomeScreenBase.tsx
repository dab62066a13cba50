import { useTranslation } from 'react-i18next';
import { resolveSurfaceIsTV } from '../../core/device/runtimePlatform';
import { useSettings } from '../../core/settings/SettingsProvider';
import { settingsPalette } from '../../core/settings/settingsPalette';
import { LongWait } from '../../core/waiting/LongWait';
import { useIPTVAppState, useIPTVLibraryAdultContent, useIPTVParental, useIPTVProfiles } from '../../state';
import { TvScreenShell } from '../../tv/kit';
import { ActivityIndicator, StyleSheet, useNavigation, View } from '../../ui/ui';
import { WeatherStartupGate } from '../../weather/WeatherStartupGate';
import { useHomeParts } from './HomeParts';
import { LibraryLoadIndicator } from './LibraryLoadIndicator';
import { MainLayout } from './MainLayout';
import { resolveHomeView } from './resolveHomeView';
import { useHomeStartupChecks } from './startupChecks/useHomeStartupChecks';

/** From the start of the app to its tabs: waiting, the welcome, or the library. */
export function HomeScreenBase({ surface }: { surface: 'tv' | 'mobile' }) {
  const { t } = useTranslation();
  const navigation = useNavigation();
  const { androidAutoUpdateCheckEnabled } = useSettings();
  const { isInitializing, isLoading, libraryLoadStatus, hasCheckedOnStartup, setHasCheckedOnStartup } =
    useIPTVAppState();
  const { currentProfile } = useIPTVProfiles();
  const { pin } = useIPTVParental();
  const { hasAdultContent } = useIPTVLibraryAdultContent();
  useHomeStartupChecks({
    t,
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
  if (view === 'welcome') return <WelcomeScreenTV />;
  if (view === 'main') {
    return (
      <View style={styles.fill}>
        <MainLayout surface={surface} />
        {resolveSurfaceIsTV(surface) && <WeatherStartupGate ready={hasCheckedOnStartup && !isLoading} />}
      </View>
    );
  }
  const showsPanel = libraryLoadStatus.isActive || (!isInitializing && !currentProfile);
  return (
    <View style={styles.waiting}>
      <LongWait>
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
