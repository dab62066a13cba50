import { afterAll, afterEach, beforeAll, expect, test } from 'vitest';
import { closeIptvState, openIptvState, startIptvState, until } from '../../tests/openIptvState';
import { type ProviderServer, startProviderServer } from '../../tests/provider/startProviderServer';
import type { ProviderProfile, ProviderType } from '../core/providerProfile';
import { AsyncStorage } from '../core/storage/asyncStorage';
import { FAVORITES_STORAGE_KEY, LIBRARY_CUSTOMIZATION_STORAGE_KEY } from '../core/storage/storageKeys';
import { visibleCollectionItems } from '../library/collections/visibleCollectionItems';
import { createIdleProviderSync } from './providerSync/createIdleProviderSync';
import type { ProviderSyncServices } from './providerSync/providerSync';

let server: ProviderServer;

beforeAll(async () => {
  server = await startProviderServer({ size: { channels: 40, movies: 20, series: 6 } });
});
afterEach(closeIptvState);
afterAll(() => server.close());

const profileOf = (type: ProviderType, id: string = type): ProviderProfile => ({
  id,
  name: `My ${type}`,
  type,
  ...server.accounts[type],
});

const namesOf = (items: readonly { name: string }[]) => items.map(({ name }) => name);

test.each(['xtream', 'stalker', 'm3u', 'linkvane'] as const)('a life with %s', async (type) => {
  let state = await openIptvState();
  await state.profiles.addProfile(profileOf(type));
  expect(await state.loadProfile(profileOf(type))).toEqual({ refreshFailed: false });
  expect(state.status.published.get()).toMatchObject({ isLoading: false, error: null });
  const channels = await state.access.queryLiveChannels({ limit: 5 });
  expect(channels).toHaveLength(5);
  await state.collections.addFavorite({ ...channels[0]!, type: 'live', addedAt: 1 });

  state = await openIptvState();
  const { profiles, currentProfile } = state.profiles.published.get();
  expect(profiles).toEqual([expect.objectContaining(profileOf(type))]);
  expect(currentProfile?.id).toBe(type);
  expect(await state.access.queryLiveChannels({ limit: 5 })).toEqual(channels);
  expect(namesOf(state.collections.published.get().favorites)).toEqual([channels[0]!.name]);
  await until(state.status.published, ({ libraryLoadStatus }) => !libraryLoadStatus.isActive);

  await state.profiles.editProfile({ ...currentProfile!, name: 'Home' });
  expect(state.profiles.published.get().currentProfile?.name).toBe('Home');

  server.setCatalogue({ channels: 50, movies: 20, series: 6 });
  expect(await state.loadProfile(currentProfile!, true)).toEqual({ refreshFailed: false });
  expect((await state.access.getProviderLibraryCounts()).channels).toBe(50);
  server.setCatalogue({ channels: 40, movies: 20, series: 6 });

  await state.profiles.removeProfile(type);
  expect(state.profiles.published.get()).toMatchObject({ profiles: [], currentProfile: null });
  expect(state.collections.published.get().favorites).toEqual([]);
  state = await openIptvState();
  expect(state.profiles.published.get()).toMatchObject({ profiles: [], currentProfile: null });
  expect(await AsyncStorage.getItem('vl.v4.providers')).toBe('[]');
});

test('a provider that is removed ends what plays from it, also while another one is shown', async () => {
  const state = await openIptvState();
  for (const type of ['m3u', 'xtream'] as const) {
    await state.profiles.addProfile(profileOf(type));
    await state.loadProfile(profileOf(type));
  }
  const film = {
    id: '1',
    name: 'Film',
    type: 'vod',
    url: `${server.origin}/1.mp4`,
    providerId: 'm3u',
  } as const;
  state.playback.playStream(film);
  await state.profiles.removeProfile('m3u');
  expect(state.profiles.published.get().currentProfile?.id).toBe('xtream');
  expect(state.playback.published.get().currentStream).toBeNull();
  await state.clearing.clearProviderData();
});

test('sync waits for settings that could not be read at the start', async () => {
  let services!: ProviderSyncServices;
  const state = await openIptvState({
    areSettingsRead: false,
    createProviderSync(given) {
      services = given;
      return createIdleProviderSync(given);
    },
  });
  const isReady = () => services.readiness.published.get().providerSettings;
  expect(isReady()).toBe(false);
  state.followSettings({ ...services.getSettings(), areRead: true });
  expect(isReady()).toBe(true);
});

test('protected favourites are not shown for a moment at the start, nor when adult content is locked', async () => {
  const favorite = (id: string, categoryId: string) => ({
    ...{ id: `tv:live:${id}`, libraryKey: `tv:live:${id}`, type: 'live', name: id, categoryId, addedAt: 1 },
  });
  const favorites = [favorite('news', 'day'), favorite('late', 'night'), favorite('bets', 'day')];
  const live = { adultProtectedCategoryKeys: ['live:category:night'], adultProtectedItemIds: ['bets'] };
  await AsyncStorage.setItem(FAVORITES_STORAGE_KEY, JSON.stringify(favorites));
  await AsyncStorage.setItem(
    LIBRARY_CUSTOMIZATION_STORAGE_KEY,
    JSON.stringify({ profiles: { tv: { live } } }),
  );

  const state = startIptvState();
  const shown = new Set<string>();
  const { published } = state.collections;
  const look = () => {
    const { favorites, adultKeys } = published.get();
    const isLocked = !state.parental.published.get().isAdultUnlocked;
    const visible = visibleCollectionItems(favorites, () => true, isLocked ? adultKeys : null);
    if (isLocked) for (const name of namesOf(visible)) shown.add(name);
  };
  published.subscribe(look);
  await until(state.isInitializing, (isInitializing) => !isInitializing);
  expect([...shown]).toEqual(['news']);

  await state.parental.setPinCode('1234');
  await state.parental.unlockAdultContent('1234');
  state.parental.lockAdultContent();
  look();
  expect([...shown]).toEqual(['news']);
  await state.clearing.clearProviderData();
});
