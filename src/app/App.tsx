/*
 * Puts the app together: the splash is held while this module loads, and App then nests the
 * providers around the navigator. The splash gate hands out one callback each for the laid out
 * root view, the theme and the navigation, and the tree reports to all three. The error boundary
 * sits inside theme and settings but around the app's state, so a failure in the state or the
 * screens leaves those two mounted.
 */
import { characterLogo, SPLASH_PICTURE_SIZE } from '../core/brand/pictures';
import { translationService } from '../core/i18n/translationService';
import { SettingsProvider } from '../core/settings/SettingsProvider';
import { colors } from '../core/theme/colors';
import { ThemeProvider } from '../core/theme/ThemeProvider';
import { deviceFacts } from '../native/deviceFacts';
import { splash } from '../native/splash';
import { IPTVProvider } from '../state';
import { providerSyncPlatform } from '../sync/cloud/googleDriveProviderSyncRuntime';
import { createProviderSyncWith } from '../sync/controller/createProviderSync';
import { StatusBar } from '../ui/StatusBar';
import { StyleSheet, View } from '../ui/ui';
import { ErrorBoundary } from './ErrorBoundary';
import { NetworkMonitor } from './NetworkMonitor';
import { RootNavigator } from './RootNavigator';
import { useSplashGate } from './useSplashGate';

// Runs on import, ahead of the first render, so that no unfinished screen shows before it.
splash.hold({ picture: characterLogo, pictureSize: SPLASH_PICTURE_SIZE, backgroundColor: colors.bg });

// The page speaks it to screen readers, and falls back on it when the host is gone.
translationService.on('languageChanged', (language) => {
  document.documentElement.lang = language;
});

/**
 * Made once outside the component, so that IPTVProvider gets the same function on every render.
 */
const createProviderSync = createProviderSyncWith(providerSyncPlatform);

export function App() {
  const ready = useSplashGate();
  return (
    <View style={styles.root} onLayout={ready.surface}>
      <ThemeProvider onReady={ready.theme}>
        <SettingsProvider>
          <ErrorBoundary>
            <IPTVProvider createProviderSync={createProviderSync}>
              {!deviceFacts.isTV && <StatusBar backgroundColor={colors.bg} />}
              <NetworkMonitor />
              <RootNavigator onReady={ready.navigation} />
            </IPTVProvider>
          </ErrorBoundary>
        </SettingsProvider>
      </ThemeProvider>
    </View>
  );
}

const styles = StyleSheet.create({
  root: { flex: 1, backgroundColor: colors.bg },
});
