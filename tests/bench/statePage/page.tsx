import { useEffect } from 'react';
import { connectToHost } from '../../../src/native/host/connectToHost';
import { installNativeModules } from '../../../src/native/nativeModules';
import { registerRoot } from '../../../src/native/registerRoot';

const connection = await connectToHost(new WebSocket(`ws://${location.host}/`));
if (!connection) throw new Error('The host does not answer');
installNativeModules(connection.modules);
const { SettingsProvider } = await import('../../../src/core/settings/SettingsProvider');
const state = await import('../../../src/state');

function useScreenState() {
  return {
    playback: state.useIPTVPlayback(),
    nowNext: state.useIPTVEpgLibrary(),
    adultContent: state.useIPTVLibraryAdultContent(),
    access: state.useIPTVLibraryAccess(),
    collections: state.useIPTVCollections(),
    parental: state.useIPTVParental(),
    customization: state.useIPTVCustomizationState(),
    customizationActions: state.useIPTVCustomizationActions(),
    profiles: state.useIPTVProfiles(),
    app: state.useIPTVAppState(),
    guide: state.useIPTVGuide(),
    providerData: state.useIPTVProviderDataActions(),
    editor: state.useIPTVLibraryEditor(),
  };
}

/** What screens are given, for those who drive the page. */
export type ScreenState = ReturnType<typeof useScreenState>;

const measurements = {
  /** Milliseconds from the request of the page to the first page of channels; 0 until then. */
  firstChannels: 0,
};
export type Measurements = typeof measurements;
Object.assign(window, { measurements });

function Screen() {
  const shown = useScreenState();
  const { access, profiles } = shown;
  Object.assign(window, { shown });
  const hasProfile = profiles.currentProfile !== null;
  const { queryLiveChannels } = access;
  useEffect(() => {
    if (!hasProfile || measurements.firstChannels > 0) return;
    queryLiveChannels({ limit: 100 }).then((channels) => {
      if (channels.length > 0) measurements.firstChannels ||= performance.now();
    });
  }, [hasProfile, queryLiveChannels]);
  return null;
}

registerRoot(() => (
  <SettingsProvider>
    <state.IPTVProvider>
      <Screen />
    </state.IPTVProvider>
  </SettingsProvider>
));
