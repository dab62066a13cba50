import { expect, test, vi } from 'vitest';
import { AsyncStorage } from '../../core/storage/asyncStorage';
import { clearProviderDataPersistence } from '../../core/storage/clearProviderPersistence';
import {
  FAVORITES_STORAGE_KEY,
  RECENTLY_WATCHED_KEY,
  RECENTLY_WATCHED_SOURCES_SECURE_KEY,
} from '../../core/storage/storageKeys';
import { keyValueStore } from '../../native/keyValueStore';
import { secureStore } from '../../native/secureStore';
import type { RecentlyWatchedItem } from '../collectionTypes';
import { createCollectionPersistenceQueue } from '../persistence/createCollectionPersistenceQueue';
import { runOptimisticMutation } from '../persistence/runOptimisticMutation';
import { restoreRecentlyWatchedSources } from './recentlyWatchedSources';
import { COLLECTIONS_SNAPSHOT_KEY, writeCollectionPersistence } from './writeCollectionPersistence';

/** A queue whose writes settle one by one, when the test says so. */
function slowQueue() {
  const writes: { text: string; finish: (error?: Error) => void }[] = [];
  const queue = createCollectionPersistenceQueue({
    write: (key, value) =>
      new Promise((resolve, reject) => {
        writes.push({ text: `${key}=${value}`, finish: (error) => (error ? reject(error) : resolve()) });
      }),
  });
  const texts = () => writes.map(({ text }) => text).join(' ');
  const nextWrite = async () => {
    const seen = writes.length;
    while (writes.length === seen) await Promise.resolve();
  };
  return { queue, writes, texts, nextWrite };
}

test('one step costs one write for each key, the key asked for last at the end', async () => {
  const { queue, writes, texts, nextWrite } = slowQueue();
  const outcomes = [queue.enqueue('a', '1'), queue.enqueue('b', '1'), queue.enqueue('a', '2')];
  await nextWrite();
  const during = queue.enqueue('b', '2');
  writes[0]!.finish();
  await nextWrite();
  expect(texts()).toBe('b=1 a=2');
  const failure = new Error('full');
  writes[1]!.finish(failure);
  expect(await Promise.allSettled(outcomes)).toEqual([
    { status: 'rejected', reason: failure },
    { status: 'fulfilled' },
    { status: 'rejected', reason: failure },
  ]);
  const closing = queue.close();
  await expect(queue.enqueue('c', '1')).rejects.toThrow('Collection persistence queue is closed');
  writes[2]!.finish();
  await Promise.all([closing, during]);
  expect(texts()).toBe('b=1 a=2 b=2');
});

test('a write that is no longer wanted is left out', async () => {
  const written: string[] = [];
  const queue = createCollectionPersistenceQueue({ write: async (key) => void written.push(key) });
  const cancelled = queue.enqueue('a', '1', () => {
    throw new Error('not wanted');
  });
  const other = queue.enqueue('b', '1');
  await expect(cancelled).rejects.toThrow('not wanted');
  await other;
  await queue.flush();
  expect(written).toEqual(['b']);
});

test('a failed write takes back its own change only', async () => {
  let shown = 'old';
  let latest = 0;
  const mutate = (next: string, persist: () => Promise<void>) =>
    runOptimisticMutation({
      readCurrent: () => shown,
      computeNext: () => next,
      beginMutation: () => ++latest,
      publish: (value) => {
        shown = value;
      },
      persist,
      isCurrent: (token) => token === latest,
      readRollback: () => 'stored',
    });
  const fail = async () => {
    throw new Error('full');
  };
  const overtaken = mutate('first', fail);
  const current = mutate('second', async () => {});
  expect(shown).toBe('second');
  await expect(overtaken).rejects.toThrow('full');
  await current;
  expect(shown).toBe('second');
  await expect(mutate('third', fail)).rejects.toThrow('full');
  expect(shown).toBe('stored');
  await mutate('stored', fail);
});

const entry: RecentlyWatchedItem = {
  id: 'p:movie:1',
  libraryKey: 'p:movie:1',
  providerId: 'p',
  providerItemId: '1',
  type: 'vod',
  name: 'Film',
  lastWatchedAt: 1,
  directSource: 'http://host/movie/name/secret/1.mkv',
  playbackLocator: {
    source: 'stalker-api',
    section: 'vod',
    remoteId: '1',
    command: 'ffmpeg http://h?token=1',
  },
};

test('logins in addresses never reach the plain store', async () => {
  const other = { ...entry, id: 'p:movie:2', libraryKey: 'p:movie:2', directSource: undefined };
  const snapshot = { favorites: [], recentlyWatched: [entry, other] };
  await writeCollectionPersistence(COLLECTIONS_SNAPSHOT_KEY, JSON.stringify(snapshot));
  const text = (await AsyncStorage.getItem(RECENTLY_WATCHED_KEY))!;
  expect(text).not.toMatch(/secret|token/);

  const restored = await restoreRecentlyWatchedSources(JSON.parse(text));
  expect(restored.map(({ directSource }) => directSource)).toEqual([entry.directSource, undefined]);
  expect(await restoreRecentlyWatchedSources([{ ...other, directSource: 'old' }])).toMatchObject([
    { directSource: 'old' },
  ]);

  await writeCollectionPersistence(RECENTLY_WATCHED_KEY, JSON.stringify([other]));
  expect(await secureStore.getItem(RECENTLY_WATCHED_SOURCES_SECURE_KEY)).toBeNull();
  await writeCollectionPersistence(RECENTLY_WATCHED_KEY, JSON.stringify([entry]));
  await clearProviderDataPersistence();
  expect(await secureStore.getItem(RECENTLY_WATCHED_SOURCES_SECURE_KEY)).toBeNull();
});

test('what was watched is kept without a secure store, and its login stays out of the plain one', async () => {
  vi.spyOn(console, 'warn').mockReturnValue();
  const write = vi.spyOn(secureStore, 'setItem');
  vi.spyOn(secureStore, 'getItem').mockRejectedValue(new Error('damaged'));
  await writeCollectionPersistence(RECENTLY_WATCHED_KEY, JSON.stringify([entry]));
  const text = (await AsyncStorage.getItem(RECENTLY_WATCHED_KEY))!;
  expect(JSON.parse(text)).toMatchObject([{ libraryKey: entry.libraryKey }]);
  expect(text).not.toMatch(/secret/);
  expect(write, 'the next write begins a damaged store anew').not.toHaveBeenCalled();
  vi.restoreAllMocks();
});

test('a list that is not written leaves the old one its addresses', async () => {
  await writeCollectionPersistence(RECENTLY_WATCHED_KEY, JSON.stringify([entry]));
  const full = vi.spyOn(keyValueStore, 'setMany').mockRejectedValueOnce(new Error('full'));
  await expect(writeCollectionPersistence(RECENTLY_WATCHED_KEY, '[]')).rejects.toThrow('full');
  full.mockRestore();
  expect(await restoreRecentlyWatchedSources([{ ...entry, directSource: undefined }])).toEqual([entry]);
  await writeCollectionPersistence(RECENTLY_WATCHED_KEY, '[]');
  expect(await secureStore.getItem(RECENTLY_WATCHED_SOURCES_SECURE_KEY)).toBeNull();
});

test('what does not belong to an entry is not stored with it', async () => {
  const { directSource, playbackLocator, ...item } = entry;
  const stray = { streamUrl: directSource, __profileName: 'Home', playbackLocator };
  const snapshot = {
    favorites: [{ ...item, ...stray, directSource, addedAt: 1 }],
    recentlyWatched: [{ ...item, ...stray, categoryId: '5' }],
  };
  await writeCollectionPersistence(COLLECTIONS_SNAPSHOT_KEY, JSON.stringify(snapshot));
  const stored = await AsyncStorage.getMany([FAVORITES_STORAGE_KEY, RECENTLY_WATCHED_KEY]);
  const { command: _, ...persistedLocator } = playbackLocator!;
  expect(JSON.parse(stored[FAVORITES_STORAGE_KEY]!)).toEqual([{ ...item, addedAt: 1 }]);
  expect(JSON.parse(stored[RECENTLY_WATCHED_KEY]!)).toEqual([{ ...item, playbackLocator: persistedLocator }]);
  await clearProviderDataPersistence();
});

test('a favourite that reading would not accept is never stored', async () => {
  const misfit = { ...entry, type: 'live', addedAt: 1 };
  await expect(writeCollectionPersistence(FAVORITES_STORAGE_KEY, JSON.stringify([misfit]))).rejects.toThrow(
    'kind does not match',
  );
  expect(await AsyncStorage.getItem(FAVORITES_STORAGE_KEY)).toBeNull();
});
