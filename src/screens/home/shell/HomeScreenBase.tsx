/*
 * Chooses what fills the home screen from the state of start-up, profile, PIN and library. The
 * start-up checks are hooked in before the choice, so they run whichever view comes out.
 * resolveHomeView then names the view: the welcome and the main layout return early, and any other
 * answer falls through to a waiting screen.
 */
import { resolveSurfaceIsTV } from '../../../core/device/runtimePlatform';
import { lazyComponent } from '../../../core/lazyComponent';
import { settingsPalette } from '../../../core/settings/settingsPalette';
import { ActivityIndicator, StyleSheet, useNavigation, View } from '../../../native/ui';
import {
  useIPTVAppState,
  useIPTVLibraryAdultContent,
  useIPTVParental,
  useIPTVProfiles,
} from '../../../state';
import { TvScreenShell } from '../../../tv/kit';
import { useHomeStartupChecks } from '../startupChecks/useHomeStartupChecks';
import { WeatherStartupGate } from '../weather/WeatherStartupGate';
import { LibraryLoadIndicator } from './LibraryLoadIndicator';
import { MainLayout } from './MainLayout';
import { resolveHomeView } from './resolveHomeView';

// With a provider there is nothing to welcome.
const WelcomeScreen = lazyComponent(async () => (await import('../welcome/WelcomeScreen')).WelcomeScreen);

/** From the start of the app to its tabs: waiting, the welcome, or the library. */
export function HomeScreenBase({ surface }: { surface: 'tv' | 'mobile' }) {
  const navigation = useNavigation();
  const { isInitializing, isLoading, libraryLoadStatus, hasCheckedOnStartup, setHasCheckedOnStartup } =
    useIPTVAppState();
  const { currentProfile } = useIPTVProfiles();
  const { pin } = useIPTVParental();
  const { hasAdultContent } = useIPTVLibraryAdultContent();
  // Must stay above the early returns below, or the number of hooks would change from one view to
  // the next.
  useHomeStartupChecks({
    isInitializing,
    isLoading,
    currentProfile,
    pin,
    hasAdultContent,
    hasCheckedOnStartup,
    setHasCheckedOnStartup,
    navigateToPinSetup: () => navigation.navigate('PinSetup'),
  });

  // Takes only yes-or-no facts: the PIN itself is not handed on, just whether there is one.
  const view = resolveHomeView({
    isInitializing,
    isLoading,
    hasProfile: currentProfile !== null,
    hasPin: Boolean(pin),
    hasAdultContent,
  });
  if (view === 'welcome') return <WelcomeScreenTV />;
  if (view === 'main') {
    // The weather gate sits beside the layout on TV surfaces only. It becomes ready once the
    // start-up checks are done and no load is running; either one alone is not enough.
    return (
      <View style={styles.fill}>
        <MainLayout surface={surface} />
        {resolveSurfaceIsTV(surface) && <WeatherStartupGate ready={hasCheckedOnStartup && !isLoading} />}
      </View>
    );
  }
  // The detailed panel appears during an active library load, or when start-up is over and there
  // is still no profile. While the app is initializing without a load, the plain spinner shows.
  const showsPanel = libraryLoadStatus.isActive || (!isInitializing && !currentProfile);
  return (
    <View style={styles.waiting}>
      {showsPanel ? (
        <LibraryLoadIndicator status={libraryLoadStatus} />
      ) : (
        <ActivityIndicator color={settingsPalette.primary} size="large" />
      )}
    </View>
  );
}

/**
 * Brings its own TV shell with overscanSafe off, since the welcome is returned in place of the
 * main layout and not inside it.
 */
function WelcomeScreenTV() {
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
