import { useEffect } from 'react';
import type { LibraryChannel } from '../../../src/library/libraryTypes';
import { connectToHost } from '../../../src/native/host/connectToHost';
import { installNativeModules } from '../../../src/native/nativeModules';
import { registerRoot } from '../../../src/ui/registerRoot';
import { watchThread } from '../watchThread';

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

const BATCH = 500;

function channel(index: number): LibraryChannel {
  const name = `${['DE', 'FR', 'UK', 'GR'][index % 4]}: Evening Channel ${index} HD`;
  const url = `http://127.0.0.1:9/live/${index}.ts`;
  return {
    id: String(index),
    providerOrder: index,
    name,
    url,
    categoryId: `${index % 40}`,
    tvgId: `${index}.tv`,
  };
}

const shownState = () => (window as unknown as { shown: ScreenState }).shown;

/** What screens are given, for those who drive the page. */
export type ScreenState = ReturnType<typeof useScreenState>;

const measurements = {
  /** Milliseconds from the request of the page to the first page of channels; 0 until then. */
  firstChannels: 0,

  /** Adds a provider with a complete library, as the next start finds it. */
  async addLibrary(channels: number): Promise<void> {
    const { beginProviderLibraryImport } = await import('../../../src/library/catalogue/providerLibrary');
    const { AsyncStorage } = await import('../../../src/core/storage/asyncStorage');
    for (const section of ['live', 'movie', 'series'] as const) {
      const session = await beginProviderLibraryImport('tv', { section });
      for (let first = 0; section === 'live' && first < channels; first += BATCH) {
        const rows = Array.from({ length: Math.min(BATCH, channels - first) }, (_, row) =>
          channel(first + row),
        );
        await session.insertChannelsBatch(rows);
      }
      await session.commit();
    }
    // Nothing answers there: the libraries are all that the start has.
    await shownState().profiles.addProfile({
      id: 'tv',
      name: 'TV',
      type: 'm3u',
      url: 'http://127.0.0.1:9/list',
      providerInfo: { channelsCount: channels },
    });
    await AsyncStorage.setMany({
      'vl.v4.current-provider': 'tv',
      'vl.v4.refresh.last.tv': String(Date.now()),
    });
  },

  async addPlaylist(url: string): Promise<void> {
    await shownState().profiles.addProfile({ id: 'tv', name: 'TV', type: 'm3u', url });
    await shownState().profiles.loadProfile(shownState().profiles.profiles[0]!, true);
  },

  /** Reads it again after its provider has moved. */
  async followMove(entries: number) {
    const ids = Array.from({ length: entries }, (_, index) => `m3u:${index}~${Math.random()}`);
    const begunAt = performance.now();
    const known = new Map(ids.map((id, index) => [id, index]));
    const goingThrough = performance.now() - begunAt;
    if (known.size < entries) throw new Error('Some ids are the same');

    const endWatch = watchThread();
    await shownState().profiles.loadProfile(shownState().profiles.profiles[0]!, true);
    return { goingThrough, longestHold: endWatch().longestHold };
  },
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
