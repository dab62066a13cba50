import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { closeIptvState, openIptvState } from '../../../tests/openIptvState';
import { startProviderServer } from '../../../tests/provider/startProviderServer';
import { AsyncStorage } from '../../core/storage/asyncStorage';
import { emptyProviderLibraries } from '../../library/catalogue/providerLibrary';
import { clearEpgDatabase } from '../../library/guide/deleteEpg';
import { keyValueStore } from '../../native/keyValueStore';
import { secureStore } from '../../native/secureStore';
import { createStalkerCredentials } from '../../providers/stalker/stalkerCredentials';
import type { IptvState } from '../createIptvState';

vi.mock('../../library/catalogue/providerLibrary', { spy: true });
vi.mock('../../library/guide/deleteEpg', { spy: true });

let state: IptvState;
beforeEach(async () => {
  vi.spyOn(console, 'error').mockReturnValue();
  state = await openIptvState({ isTV: false });
  await state.profiles.addProfile({ id: 'tv', name: 'Home', type: 'm3u', url: 'http://127.0.0.1:9/list' });
  await state.collections.addFavorite({ id: 'tv:live:1', type: 'live', name: 'News', addedAt: 1 });
  await state.parental.setPinCode('1234');
});
afterEach(() => {
  vi.restoreAllMocks();
  closeIptvState();
});

const kept = () => [
  state.profiles.getProfiles().length,
  state.collections.favoritesRef.current.length,
  state.parental.published.get().pin !== null,
];

test('without its end on this device, sync would bring everything back: nothing is cleared', async () => {
  vi.spyOn(state.sync, 'clearProviderSyncLocalState').mockRejectedValue(new Error('busy'));
  await expect(state.clearing.clearProviderData()).rejects.toThrow('busy');
  expect(kept()).toEqual([1, 1, true]);
});

test('all data goes, from memory and from the device, and new data can be kept at once', async () => {
  await state.clearing.clearProviderCacheData();
  expect(kept()).toEqual([1, 1, true]);
  await state.clearing.clearProviderData();
  expect(kept()).toEqual([0, 0, false]);
  expect(await secureStore.getItem('velmora.provider.source-secrets.tv')).toBeNull();
  await state.collections.addFavorite({ id: 'a:live:1', type: 'live', name: 'New', addedAt: 1 });
  expect(await AsyncStorage.getAllKeys()).toEqual([
    'vl.v4.providers.updated-at',
    'vl.v5.collections.favorites',
  ]);
});

test('a provider that is opened while the caches go is loaded anew', async () => {
  const server = await startProviderServer({ size: { channels: 20, movies: 8, series: 2 } });
  const profile = { id: 'home', name: 'Home', type: 'xtream', ...server.accounts.xtream } as const;
  await state.profiles.addProfile(profile);
  await state.loadProfile(profile);
  const clearing = state.clearing.clearProviderCacheData();
  const opening = state.loadProfile(profile);
  await clearing;
  expect(await opening).toEqual({ refreshFailed: false });
  expect((await state.access.getProviderLibraryCounts('home')).channels).toBe(20);
  await state.clearing.clearProviderData();
  await server.close();
});

test('after a failed removal the user can go on', async () => {
  vi.spyOn(keyValueStore, 'removeMany').mockRejectedValueOnce(new Error('disk full'));
  await expect(state.clearing.clearProviderData()).rejects.toThrow('disk full');
  expect(state.isResetting.get()).toBe(false);
  await state.collections.addFavorite({ id: 'a:live:1', type: 'live', name: 'New', addedAt: 1 });
  expect(kept()).toEqual([0, 1, false]);
});

test('a store that cannot be emptied is reported, and the others are emptied all the same', async () => {
  vi.mocked(clearEpgDatabase).mockClear();
  vi.spyOn(console, 'warn').mockReturnValue();
  vi.mocked(emptyProviderLibraries).mockRejectedValueOnce(new Error('locked'));
  await expect(state.clearing.clearProviderCacheData()).rejects.toThrow('locked');
  expect(clearEpgDatabase).toHaveBeenCalledTimes(1);

  vi.spyOn(secureStore, 'deleteItem').mockRejectedValueOnce(new Error('keys locked'));
  await expect(state.clearing.clearProviderData()).rejects.toThrow('keys locked');
  expect(clearEpgDatabase).toHaveBeenCalledTimes(2);
  expect(kept()).toEqual([0, 0, false]);
  expect(await AsyncStorage.getAllKeys()).toEqual(['vl.v4.providers.updated-at']);
});

test('the identity of a portal that stays for now is no failure: the next start deletes it', async () => {
  vi.spyOn(console, 'warn').mockReturnValue();
  await state.profiles.addProfile({
    id: 'portal',
    name: 'Portal',
    type: 'stalker',
    url: 'http://127.0.0.1:9/c/',
    ...createStalkerCredentials('00:1A:79:12:34:56'),
  });
  const deleteItem = vi.spyOn(secureStore, 'deleteItem').mockRejectedValueOnce(new Error('keys locked'));
  await state.clearing.clearProviderData();
  expect(deleteItem.mock.calls[0]?.[0]).toMatch(/stalker/);
  expect(kept()).toEqual([0, 0, false]);
  expect(await AsyncStorage.getAllKeys()).toContain('vl.v5.stalker.credentials.pending-cleanup');
});
