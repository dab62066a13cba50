/*
 * Runs the sync controller inside the app's state, against a cloud in the page's own memory, and
 * times its passes. As the storage and state modules need the native ones, they are imported after
 * the host has answered. The variables sync and collections link React with the functions on
 * window: the first is set when the provider creates its controller, the second at each change of
 * the collections. fill stores the household, begin turns sync on, and changeHere or
 * changeElsewhere makes a change for the next pass to carry. A reload empties the cloud and resets
 * the count of new favourites.
 */
import { useEffect } from 'react';
import type { FavoriteItem } from '../../../src/library/collectionTypes';
import { clock } from '../../../src/native/clock';
import { connectToHost } from '../../../src/native/host/connectToHost';
import { installNativeModules } from '../../../src/native/nativeModules';
import type { ProviderSync } from '../../../src/state/providerSync/providerSync';
import type { ProviderSyncAnchor } from '../../../src/sync/local/providerSyncRecords';
import { registerRoot } from '../../../src/ui/registerRoot';
import { watchThread } from '../watchThread';

const connection = await connectToHost(new WebSocket(`ws://${location.host}/`));
if (!connection) throw new Error('The host does not answer');
installNativeModules(connection.modules);
const { SettingsProvider } = await import('../../../src/core/settings/SettingsProvider');
const { AsyncStorage } = await import('../../../src/core/storage/asyncStorage');
const keys = await import('../../../src/core/storage/storageKeys');
const state = await import('../../../src/state');
const { ProviderSyncController } = await import('../../../src/sync/controller/ProviderSyncController');
const { runProviderSyncOnce } = await import('../../../src/sync/operations/runProviderSyncOnce');
const { MemoryCloud, operationContext, sourceWith } = await import('../../cloud/MemoryCloud');

const PROVIDERS = 20;
const FAVORITES = 5_000;
const ORDERED_ITEMS = 50_000;

/**
 * Number 45 belongs to provider p5 and category 5, with the key "p5:live:45": 45 % 20 and 45 % 40
 * are both 5.
 */
const favorite = (index: number): FavoriteItem => {
  const providerId = `p${index % PROVIDERS}`;
  const libraryKey = `${providerId}:live:${index}`;
  return {
    id: libraryKey,
    libraryKey,
    providerId,
    providerName: `Provider ${providerId}`,
    providerItemId: String(index),
    type: 'live',
    name: `UK: Evening Channel ${index} HD`,
    icon: `http://pictures.example/logos/${index}.png`,
    categoryId: String(index % 40),
    addedAt: 1_760_000_000_000 + index,
  };
};

/**
 * Several sections share this object, which works because it is only spread or turned into JSON
 * and never changed.
 */
const EMPTY_SECTION = {
  categoryOrder: [],
  itemOrderByCategory: {},
  hiddenCategoryKeys: [],
  hiddenItemIds: [],
  adultProtectedCategoryKeys: [],
  adultAllowedCategoryKeys: [],
  adultProtectedItemIds: [],
  adultAllowedItemIds: [],
  epgChannelIdByItemId: {},
};

/**
 * The index at the end keeps the ids distinct. The largest product is about 1.3e14, below 2^53, so
 * it is exact and the ids are the same on each load.
 */
const ordered = Array.from(
  { length: ORDERED_ITEMS },
  (_, index) => `m3u:${(index * 2654435761).toString(36)}~${index}`,
);

const cloud = new MemoryCloud();
/**
 * Raised before it is used, so the first new favourite is number 5,001. The household has 0 to
 * 4,999, and no key comes twice.
 */
let newFavorite = FAVORITES;
let sync: ProviderSync;
let collections: ReturnType<typeof state.useIPTVCollections>;

/** Gives the longest hold, also while the screens take over what has come. */
async function watched(pass: () => Promise<{ status: string }>, expected: string): Promise<number> {
  const stop = watchThread();
  const { status } = await pass();
  // A pass that ended differently has done other work, and its hold would say nothing about the
  // expected one.
  if (status !== expected) throw new Error(`The pass ended with ${status}`);
  await new Promise<void>((resolve) => clock.setTimer(resolve, 200));
  return stop().longestHold;
}

const measurements = {
  /** What a household has gathered in years. */
  async fill(): Promise<void> {
    const profiles = Array.from({ length: PROVIDERS }, (_, index) => ({
      id: `p${index}`,
      name: `Provider ${index}`,
      type: 'xtream',
      url: 'http://127.0.0.1:9',
      username: `user${index}`,
      password: 'secret',
    }));
    // The keys come from the app's own module, and the values are strings as the store takes them,
    // with lists and objects as JSON.
    await AsyncStorage.setMany({
      [keys.PROFILES_STORAGE_KEY]: JSON.stringify(profiles),
      [keys.CURRENT_PROFILE_STORAGE_KEY]: 'p0',
      [keys.FAVORITES_STORAGE_KEY]: JSON.stringify(
        Array.from({ length: FAVORITES }, (_, index) => favorite(index)),
      ),
      [keys.LIBRARY_CUSTOMIZATION_STORAGE_KEY]: JSON.stringify({
        version: 1,
        profiles: {
          p0: {
            live: { ...EMPTY_SECTION, itemOrderByCategory: { 'p0:live:category:1': ordered } },
            movie: EMPTY_SECTION,
            series: EMPTY_SECTION,
          },
        },
      }),
    });
  },

  // The controller is looked up when this is called, because it does not exist yet when the object
  // is made.
  begin: () => sync.operations.enableProviderSync(),
  pass: (expected: string) => watched(() => sync.operations.syncProviderClouds(), expected),

  async changeHere(): Promise<void> {
    // Stage keeps collections up to date, so each call removes the favourite that is first by
    // then, not the same one again.
    await collections.removeFavorite(collections.favorites[0]?.libraryKey ?? '');
  },

  /** Another device takes all that is there and adds a favourite. */
  async changeElsewhere(): Promise<void> {
    // Each call is a new device that knows nothing, so it has to restore before it can add to what
    // is there.
    const device = { source: sourceWith() };
    let anchor: ProviderSyncAnchor | null = null;
    // Both passes share the device and the anchor, so the sync builds on what the restore has
    // left.
    const pass = (mode: 'sync' | 'restore') =>
      runProviderSyncOnce({
        ...operationContext(cloud, device),
        getAnchor: async () => anchor,
        async setAnchor(next) {
          anchor = next;
        },
        getPendingOperation: async () => null,
        setPendingOperation: async () => {},
        clearPendingOperation: async () => {},
        mode,
        allowInitialUpload: false,
        allowLegacyMigration: false,
      });
    const taken = await pass('restore');
    const { favorites } = device.source;
    newFavorite += 1;
    // The new favourite goes to the front and is also the latest by addedAt, which grows with its
    // number.
    device.source = { ...device.source, favorites: [favorite(newFavorite), ...favorites] };
    const sent = await pass('sync');
    if (sent.status !== 'uploaded') throw new Error(`The other device: ${JSON.stringify([taken, sent])}`);
  },
};
export type Measurements = typeof measurements;

/**
 * Stands in for a connected cloud service: it reports itself as connected at all times, and
 * deleting or disconnecting does nothing.
 */
const runtime = {
  displayName: 'Memory',
  adapter: cloud,
  getConnectionState: async () => 'connected' as const,
  deleteBackup: async () => {},
  disconnect: async () => {},
};

function Stage() {
  const value = state.useIPTVCollections();
  const { isInitializing } = state.useIPTVAppState();
  useEffect(() => {
    collections = value;
    // Drivers find measurements only after the state is initialized. By then this effect has also
    // set collections, which changeHere reads.
    if (!isInitializing) Object.assign(window, { measurements });
  }, [value, isInitializing]);
  return null;
}

registerRoot(() => (
  <SettingsProvider>
    <state.IPTVProvider
      createProviderSync={(services) => {
        // The controller that the state uses is kept as well, so begin and pass act on the same
        // one as the screens.
        sync = new ProviderSyncController(runtime as never, services);
        return sync;
      }}
    >
      <Stage />
    </state.IPTVProvider>
  </SettingsProvider>
));
