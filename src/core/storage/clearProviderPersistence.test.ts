/*
 * Checks which keys each way of clearing removes and which it must leave. Before each test the
 * plain store is filled with keys of two profiles, shared data, settings and the top shelf entry,
 * and the tests compare the sorted keys left afterwards. The cloud tokens are checked through
 * their own read function, since they live in the secure store.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { fileStore } from '../../native/fileStore';
import { keyValueStore } from '../../native/keyValueStore';
import { secureStore } from '../../native/secureStore';
import { AsyncStorage } from './asyncStorage';
import {
  clearProviderCachePersistence,
  clearProviderDataPersistence,
  clearProviderProfilePersistence,
} from './clearProviderPersistence';
import { readGoogleProviderSyncTokens, writeGoogleProviderSyncTokens } from './googleProviderSyncTokens';

/**
 * The id 'tv' is also the beginning of 'tv2', so a removal by key beginning would take the other
 * profile's entries too.
 */
const OF_ONE = ['vl.v4.search.tv', 'vl.v4.refresh.last.tv', 'epg_refresh_status_tv'];
const OF_ANOTHER = ['vl.v4.search.tv2', 'vl.v4.refresh.last.tv2', 'epg_refresh_status_tv2'];
/**
 * IPTV_CURRENT_PROFILE is an older name: it must go although the clearing code lists only the
 * current one.
 */
const DATA = ['vl.v4.providers', 'IPTV_CURRENT_PROFILE', 'vl.v4.parental.pin', 'vl.v4.collections.recent'];
/**
 * These look much like keys that are removed, which catches a prefix cut too short.
 */
const KEPT = ['vl.v4.settings.language', 'vl.v4.refresh.interval-hours', 'vl.v4.providers.updated-at'];

const storedKeys = async () => (await AsyncStorage.getAllKeys()).sort();

beforeEach(async () => {
  await AsyncStorage.clear();
  const keys = [...OF_ONE, ...OF_ANOTHER, ...DATA, ...KEPT, 'IPTV_TVOS_TOP_SHELF'];
  await AsyncStorage.setMany(Object.fromEntries(keys.map((key) => [key, '1'])));
});

test('a profile leaves another one alone whose id begins alike', async () => {
  await AsyncStorage.setItem('vl.v6.m3u.identity-migrations', '{"tv":"a","tv2":"b"}');
  await clearProviderProfilePersistence('tv');
  expect(await AsyncStorage.getItem('vl.v6.m3u.identity-migrations')).toBe('{"tv2":"b"}');
  await clearProviderProfilePersistence('tv2');
  // The migrations key is missing here: it goes once its last profile has been cleared.
  expect(await storedKeys()).toEqual([...DATA, ...KEPT, 'IPTV_TVOS_TOP_SHELF'].sort());
});

test('clearing the caches keeps data and settings', async () => {
  await clearProviderCachePersistence();
  expect(await storedKeys()).toEqual([...DATA, ...KEPT].sort());
});

test('clearing the data keeps the settings, and empties the import folders', async () => {
  await writeGoogleProviderSyncTokens('tokens');
  const folder = `${await fileStore.cacheDirectory()}m3u-imports`;
  // The spy still lets the real deletion run and only records the calls.
  const deleted = vi.spyOn(fileStore, 'delete');
  await clearProviderDataPersistence({ includeNativeCacheFiles: true });
  expect(await storedKeys()).toEqual([...KEPT].sort());
  expect(await readGoogleProviderSyncTokens()).toBeNull();
  expect(deleted).toHaveBeenCalledWith(folder);
});

test('the tokens go even when the data cannot be removed, and the failure is told', async () => {
  await writeGoogleProviderSyncTokens('tokens');
  const diskFull = new Error('disk full');
  // Only the first removal fails, the one for the data. The later one for the plain copy of the
  // tokens works again.
  vi.spyOn(keyValueStore, 'removeMany').mockRejectedValueOnce(diskFull);
  await expect(clearProviderDataPersistence()).rejects.toBe(diskFull);
  expect(await readGoogleProviderSyncTokens()).toBeNull();
});

test('plain tokens of an earlier version move into the secure store', async () => {
  // A plain copy is looked at only while the secure store has no tokens.
  await AsyncStorage.setItem('vl.v4.cloud.google-tokens', 'tokens');
  expect(await readGoogleProviderSyncTokens()).toBe('tokens');
  expect(await AsyncStorage.getItem('vl.v4.cloud.google-tokens')).toBeNull();
  expect(await secureStore.getItem('vl.v4.cloud.google-tokens')).toBe('tokens');
});
