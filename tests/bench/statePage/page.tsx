/*
 * Runs the app's state on a page that draws nothing and offers measurements on window to whoever
 * drives it. The host connection and the native modules have to be there before settings and state
 * are loaded, hence the imports in the middle of the code. Screen publishes what the state hooks
 * give as shown at each render, and the functions outside React work through that. addLibrary
 * prepares a restart, whose result is firstChannels; addPlaylist comes before followMove, which
 * needs its profile and its locked items.
 */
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

/**
 * Channel 45 is called "FR: Evening Channel 45 HD" and lies in category 5, because 45 % 4 is 1 and
 * 45 % 40 is 5.
 */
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

/**
 * Looked up at each call, because every render of Screen puts a new object there. One that is kept
 * across an await may hold old lists and old functions.
 */
const shownState = () => (window as unknown as { shown: ScreenState }).shown;

/** What screens are given, for those who drive the page. */
export type ScreenState = ReturnType<typeof useScreenState>;

const SECTIONS = ['live', 'vod'] as const;

/** The first two of a section. Of these the second one is locked: a page begins with the first that is shown. */
function readFirst(section: (typeof SECTIONS)[number], includeAdult: boolean) {
  const { queryLiveChannels, queryMovies } = shownState().access;
  const query: typeof queryLiveChannels | typeof queryMovies =
    section === 'live' ? queryLiveChannels : queryMovies;
  return query({ includeAdult, limit: 2 });
}

/** For how long the locked title of a section is shown until the result is called. */
function watchLocked(section: (typeof SECTIONS)[number]): () => Promise<number> {
  let isOver = false;
  const watch = async () => {
    // Asked for with adult content included, so that the name is known although the usual query
    // leaves the title out.
    const [, locked] = await readFirst(section, true);
    let open = 0;
    for (let last = performance.now(); !isOver; ) {
      const shown = await readFirst(section, false);
      const now = performance.now();
      // The whole gap since the last reading counts when the title is in the present one. With
      // readings at 100, 160 and 220 ms and the title only in the one at 160, 60 ms are added.
      if (shown.some(({ name }) => name === locked!.name)) open += now - last;
      last = now;
      await new Promise((done) => setTimeout(done, 50));
    }
    return open;
  };
  const open = watch();
  // The round that is under way still ends before the promise resolves, so the caller has to await
  // the number.
  return () => {
    isOver = true;
    return open;
  };
}

const measurements = {
  /** Milliseconds from the request of the page to the first page of channels; 0 until then. */
  firstChannels: 0,

  /** Adds a provider with a complete library, as the next start finds it. */
  async addLibrary(channels: number): Promise<void> {
    const { beginProviderLibraryImport } = await import('../../../src/library/catalogue/providerLibrary');
    const { AsyncStorage } = await import('../../../src/core/storage/asyncStorage');
    for (const section of ['live', 'movie', 'series'] as const) {
      const session = await beginProviderLibraryImport('tv', { section });
      // Only the live section gets rows; the sessions for movies and series are committed without
      // any. 1,200 channels go in as batches of 500, 500 and 200.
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

  /** Brings in a playlist, and locks a channel and a film of it. */
  async addPlaylist(url: string): Promise<void> {
    await shownState().profiles.addProfile({ id: 'tv', name: 'TV', type: 'm3u', url });
    // The state is read anew after addProfile, since the object from before still has the list
    // without the new profile.
    await shownState().profiles.loadProfile(shownState().profiles.profiles[0]!, true);
    for (const section of SECTIONS) {
      // The second item is taken, so that the first stays visible and followMove can look for the
      // locked one by its place.
      const [, item] = await readFirst(section, true);
      const target = { type: 'item', section, itemId: item!.id, providerId: 'tv' } as const;
      await shownState().customizationActions.protectLibraryTarget(target);
    }
  },

  /** Reads it again after its provider has moved. */
  async followMove(entries: number) {
    // The ids are made before the clock starts, so goingThrough covers only putting them into a
    // Map.
    const ids = Array.from({ length: entries }, (_, index) => `m3u:${index}~${Math.random()}`);
    const begunAt = performance.now();
    const known = new Map(ids.map((id, index) => [id, index]));
    const goingThrough = performance.now() - begunAt;
    // Equal ids would share an entry, and the time would stand for fewer entries than were asked
    // for.
    if (known.size < entries) throw new Error('Some ids are the same');

    // Both watches start before the load, so that a title which shows up at its very beginning is
    // counted too.
    const endsOfWatch = SECTIONS.map(watchLocked);
    const endWatch = watchThread();
    const loadedAt = performance.now();
    await shownState().profiles.loadProfile(shownState().profiles.profiles[0]!, true);
    const load = performance.now() - loadedAt;
    // Ended before the watches of the locked titles, whose last rounds are no longer part of the
    // load.
    const { longestHold } = endWatch();
    const open = Math.max(...(await Promise.all(endsOfWatch.map((end) => end()))));
    return { goingThrough, load, longestHold, open };
  },
};
export type Measurements = typeof measurements;
Object.assign(window, { measurements });

function Screen() {
  const shown = useScreenState();
  const { access, profiles } = shown;
  // Done while rendering and not in an effect, so that shown is there from the first render on,
  // also while the app is still initializing.
  Object.assign(window, { shown });
  const hasProfile = profiles.currentProfile !== null;
  const { queryLiveChannels } = access;
  useEffect(() => {
    // The effect runs again when the query function changes. Once a time has been taken, there is
    // nothing left to ask.
    if (!hasProfile || measurements.firstChannels > 0) return;
    queryLiveChannels({ limit: 100 }).then((channels) => {
      // An empty answer leaves the 0, and a later run may ask again. When two queries overlap, the
      // first time stays.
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
