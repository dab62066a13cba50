/*
 * Checks the plain store's wrapper against the native store below it: the move of values from
 * older names, the order of calls, JSON and long values, and what listeners are told. One listener
 * stays subscribed for all tests and collects its notices in `changes`. Older names and failures
 * are set up directly on keyValueStore, past the wrapper.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { keyValueStore } from '../../native/keyValueStore';
import {
  AsyncStorage,
  getJsonItem,
  getStorageMap,
  setJsonItem,
  subscribeStorageMutations,
} from './asyncStorage';

const changes: (readonly string[])[] = [];
subscribeStorageMutations((keys) => changes.push(keys));

// The clear waits behind whatever is still queued, so notices of earlier work are in the list
// before it is emptied. The clear itself adds none.
beforeEach(async () => {
  await AsyncStorage.clear();
  changes.length = 0;
});

test('a value under its older name moves when it is read, and says nothing about it', async () => {
  // Written past the wrapper, so no notice arises. The providers exist only under the older name,
  // the current provider under both.
  await keyValueStore.setMany({
    IPTV_PROFILES: '[1]',
    IPTV_CURRENT_PROFILE: 'old',
    'vl.v4.current-provider': 'new',
  });
  const keys = ['vl.v4.providers', 'vl.v4.current-provider', 'vl.v4.providers', 'missing'];
  // A key asked for twice is answered twice, although it is moved only once.
  expect(await AsyncStorage.multiGet(keys)).toEqual([
    ['vl.v4.providers', '[1]'],
    ['vl.v4.current-provider', 'new'],
    ['vl.v4.providers', '[1]'],
    ['missing', null],
  ]);
  // IPTV_CURRENT_PROFILE stays because its current key had a value, so nothing looked at the older
  // one.
  expect((await AsyncStorage.getAllKeys()).sort()).toEqual([
    'IPTV_CURRENT_PROFILE',
    'vl.v4.current-provider',
    'vl.v4.providers',
  ]);
  expect(changes).toEqual([]);

  // The removal must take the older name along, or the next read would move 'old' back in. The
  // notice names only the current key.
  await AsyncStorage.removeItem('vl.v4.current-provider');
  expect(await AsyncStorage.getItem('vl.v4.current-provider')).toBeNull();
  expect(changes).toEqual([['vl.v4.current-provider']]);
});

test('a move that fails still gives the value, and the next read tries again', async () => {
  await keyValueStore.setItem('IPTV_PROFILES', '[1]');
  // Only the first write fails, the one that copies to the new name; the old entry is not removed
  // then, and the second read can move it.
  vi.spyOn(keyValueStore, 'setItem').mockRejectedValueOnce(new Error('disk full'));
  expect(await AsyncStorage.getItem('vl.v4.providers')).toBe('[1]');
  expect(await AsyncStorage.getAllKeys()).toEqual(['IPTV_PROFILES']);
  await AsyncStorage.getItem('vl.v4.providers');
  expect(await AsyncStorage.getAllKeys()).toEqual(['vl.v4.providers']);
});

test('calls take effect in their order, and a failed one tells its own caller only', async () => {
  const diskFull = new Error('disk full');
  vi.spyOn(keyValueStore, 'setItem').mockRejectedValueOnce(diskFull);
  // All five are called without waiting in between, so the results show the order of the queue:
  // the read gives 'first', not 'second'.
  const outcomes = await Promise.allSettled([
    AsyncStorage.setItem('a', 'lost'),
    AsyncStorage.setItem('a', 'first'),
    AsyncStorage.getItem('a'),
    AsyncStorage.setMany({ a: 'second', b: '' }),
    getStorageMap(['b', 'a']),
  ]);
  expect(outcomes.map((outcome) => (outcome.status === 'rejected' ? outcome.reason : outcome.value))).toEqual(
    [
      diskFull,
      undefined,
      'first',
      undefined,
      new Map([
        ['b', ''],
        ['a', 'second'],
      ]),
    ],
  );
  // The write of 'lost' failed and is missing here: a notice follows only a write that succeeded.
  expect(changes).toEqual([['a'], ['a', 'b']]);
});

test('a text that is no JSON gives the fallback and stays', async () => {
  await AsyncStorage.setItem('broken', '{');
  await setJsonItem('whole', { a: [1] });
  expect(await getJsonItem('broken', 7)).toBe(7);
  expect(await AsyncStorage.getItem('broken')).toBe('{');
  expect([await getJsonItem('whole'), await getJsonItem('missing')]).toEqual([{ a: [1] }, null]);
});

test('a long value is stored as a whole, in its turn, and not once it may no longer be', async () => {
  // About 589,000 characters of JSON, far more than one piece of 65,536, so this takes the path
  // through a batch.
  const long = { ids: Array.from({ length: 50_000 }, (_, index) => `m3u:${index}`) };
  // The reversed list has the same length and is appended in full before its check throws. The
  // last read must still find the first list.
  const outcomes = [
    AsyncStorage.setJson('long', long),
    AsyncStorage.getItem('long'),
    AsyncStorage.setJson('long', { ids: [...long.ids].reverse() }, () => {
      throw new Error('no longer');
    }),
    AsyncStorage.setJson('short', { a: 1 }),
    AsyncStorage.getItem('long'),
  ];
  const [, first, refused, , last] = await Promise.allSettled(outcomes);
  expect(refused).toEqual({ status: 'rejected', reason: new Error('no longer') });
  for (const read of [first, last])
    expect(read).toEqual({ status: 'fulfilled', value: JSON.stringify(long) });
  expect(changes).toEqual([['long'], ['short']]);
});
