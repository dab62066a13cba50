import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { closeIptvState, openIptvState, until } from '../../../tests/openIptvState';
import type { ProviderProfile } from '../../core/providerProfile';
import { AsyncStorage } from '../../core/storage/asyncStorage';
import { beginProviderLibraryImport, queryChannels } from '../../library/catalogue/providerLibrary';
import { clock } from '../../native/clock';
import { keyValueStore } from '../../native/keyValueStore';
import { secureStore } from '../../native/secureStore';
import type { IptvState } from '../createIptvState';

const LIST = 'vl.v4.providers';
const PENDING = 'vl.v6.providers.pending-invalidation';
const SECRETS = 'velmora.provider.source-secrets.';

// Nothing answers there, and nothing of the profile is current: no load gets in the way.
const tv: ProviderProfile = {
  id: 'tv',
  name: 'Home',
  type: 'xtream',
  url: 'http://127.0.0.1:9/',
  username: 'anna',
  password: 'blue kettle',
};

let state: IptvState;
beforeEach(async () => {
  vi.spyOn(console, 'error').mockReturnValue();
  vi.spyOn(console, 'warn').mockReturnValue();
  state = await openIptvState();
});
afterEach(async () => {
  vi.restoreAllMocks();
  state = await openIptvState();
  await state.clearing.clearProviderData();
  closeIptvState();
});

const listed = () => state.profiles.published.get().profiles;
const stored = async (): Promise<ProviderProfile[]> => JSON.parse((await AsyncStorage.getItem(LIST)) ?? '[]');

test('secrets leave a list of an earlier version and come back with the next start', async () => {
  closeIptvState();
  await keyValueStore.setMany({ IPTV_PROFILES: JSON.stringify([tv]), IPTV_CURRENT_PROFILE: 'gone' });
  state = await openIptvState();
  expect(listed()).toEqual([tv]);
  expect(state.profiles.getCurrentProfile()).toBeNull();
  // Behind the rewriting of the list.
  await state.profiles.updateProfileInfo('tv', { maxConnections: 2 });
  await state.profiles.removeProfile('nobody');
  expect(await stored()).toEqual([
    { id: 'tv', name: 'Home', type: 'xtream', providerInfo: { maxConnections: 2 } },
  ]);
  expect(await keyValueStore.getItem('IPTV_PROFILES')).toBeNull();
  state = await openIptvState();
  expect(listed()).toEqual([{ ...tv, providerInfo: { maxConnections: 2 } }]);
});

test('a provider whose secrets cannot be read is locked for this session only', async () => {
  await state.profiles.addProfile(tv);
  const readSecure = vi.spyOn(secureStore, 'getItem').mockRejectedValue(new Error('locked'));
  state = await openIptvState();
  expect(listed()).toMatchObject([{ id: 'tv', credentialsRequired: true }]);
  await state.profiles.addProfile({ id: 'other', name: 'Other', type: 'm3u', url: 'http://127.0.0.1:9/' });
  await expect(state.profiles.editProfile({ ...listed()[0]!, name: 'Lost?' })).rejects.toThrow('locked');
  readSecure.mockRestore();
  const guides = { additionalEpgUrls: ['http://127.0.0.1:9/guide'] };
  await state.profiles.editProfile({ ...listed()[0]!, ...guides });
  expect(listed()).toMatchObject([{ ...tv, ...guides, credentialsRequired: false }, { id: 'other' }]);
  state = await openIptvState();
  expect(listed()).toMatchObject([{ ...tv, ...guides, credentialsRequired: false }, { id: 'other' }]);

  await secureStore.deleteItem(`${SECRETS}tv`);
  state = await openIptvState();
  expect(listed()).toMatchObject([{ id: 'tv', credentialsRequired: true }, { id: 'other' }]);
});

test('an edit changes its own entry and nothing that happens meanwhile', async () => {
  for (const id of ['tv', 'removed', 'kept']) await state.profiles.addProfile({ ...tv, id });
  const write = secureStore.setItem;
  vi.spyOn(secureStore, 'setItem').mockImplementationOnce(async (...item) => {
    state.profiles.updateProfileInfo('tv', { activeConnections: 1 });
    await state.profiles.removeProfileImmediately('removed');
    return write(...item);
  });
  await state.profiles.editProfile({ ...tv, name: 'Living room' });
  const expected = [
    { id: 'tv', name: 'Living room', providerInfo: { activeConnections: 1 } },
    { id: 'kept' },
  ];
  expect(listed()).toMatchObject(expected);
  expect(await stored()).toMatchObject(expected);

  vi.spyOn(secureStore, 'setItem').mockImplementationOnce(async (...item) => {
    await state.profiles.removeProfileImmediately('kept');
    return write(...item);
  });
  await state.profiles.editProfile({ ...tv, id: 'kept', name: 'Back again?' });
  expect(listed()).toMatchObject([{ id: 'tv' }]);
  expect(await stored()).toMatchObject([{ id: 'tv' }]);
  expect(await secureStore.getItem(`${SECRETS}kept`)).toBeNull();
});

test('a new source is marked before anything of it is stored', async () => {
  await state.profiles.addProfile(tv);
  const write = secureStore.setItem;
  let pending: string | null = null;
  vi.spyOn(secureStore, 'setItem').mockImplementationOnce(async (...item) => {
    pending = await AsyncStorage.getItem(PENDING);
    return write(...item);
  });
  const edited = { ...tv, username: 'bert' };
  expect(await state.profiles.editProfile(edited)).toEqual({ committed: true, refreshFailed: false });
  expect(pending).toBe('["tv"]');
  expect(await AsyncStorage.getItem(PENDING)).toBeNull();
  state = await openIptvState();
  expect(listed()).toMatchObject([edited]);
});

test.each(['add', 'edit', 'remove'] as const)('a failed write leaves all as it was: %s', async (action) => {
  await state.profiles.addProfile(tv);
  const portal: ProviderProfile = {
    id: 'portal',
    name: 'Portal',
    type: 'stalker',
    url: 'http://127.0.0.1:9/c/',
    macAddress: '00:1A:79:12:34:56',
  };
  await state.profiles.addProfile(portal);
  const facts = { maxConnections: 2 };
  state.profiles.updateProfileInfo('tv', facts);
  const before = [listed(), await stored()];
  const writeMany = keyValueStore.setMany;
  let newFacts: typeof facts | null = facts;
  vi.spyOn(keyValueStore, 'setMany').mockImplementation(async (entries) => {
    if (!(LIST in entries)) return writeMany(entries);
    // They publish the list with the change that is about to fail.
    if (newFacts) state.profiles.updateProfileInfo('tv', newFacts);
    newFacts = null;
    throw new Error('disk full');
  });
  const actions = {
    add: () => state.profiles.addProfile({ ...portal, id: 'new' }),
    edit: () => state.profiles.editProfile({ ...listed()[1]!, macAddress: '00:1A:79:00:00:01' }),
    remove: () => state.profiles.removeProfile('portal'),
  };
  const failure = await actions[action]().then(
    () => null,
    (error: Error) => error.message,
  );
  expect(failure).toBe(action === 'remove' ? null : 'disk full');
  vi.mocked(keyValueStore.setMany).mockRestore();
  expect([listed(), await stored()]).toEqual(before);
  expect(await AsyncStorage.getItem(PENDING)).toBeNull();
  state = await openIptvState();
  expect(listed()).toEqual(before[0]);
});

test('a removal that the end of the app has cut short is finished at the next start', async () => {
  const watched = { type: 'live', name: 'News', addedAt: 1 } as const;
  for (const id of ['tv', 'back']) {
    await state.profiles.addProfile({ ...tv, id });
    await state.collections.addFavorite({ ...watched, id: `${id}:live:1` });
    const library = await beginProviderLibraryImport(id);
    await library.insertChannelsBatch([{ id: '1', name: 'News', url: '' }]);
    await library.commit();
  }
  const list = await stored();
  vi.spyOn(secureStore, 'deleteItem').mockReturnValue(new Promise(() => {}));
  for (const id of ['tv', 'back']) void state.profiles.removeProfileImmediately(id);
  await vi.waitFor(async () => expect(await stored()).toEqual([]));
  expect(await AsyncStorage.getItem(PENDING)).toBe('["back","tv"]');
  closeIptvState();
  vi.mocked(secureStore.deleteItem).mockRestore();

  // The cloud has brought one of them back.
  await keyValueStore.setItem(LIST, JSON.stringify(list.filter(({ id }) => id === 'back')));
  state = await openIptvState();
  await vi.waitFor(async () => expect(await AsyncStorage.getItem(PENDING)).toBe('["back"]'));
  expect(await secureStore.getItem(`${SECRETS}tv`)).toBeNull();
  expect(listed()).toMatchObject([{ ...tv, id: 'back' }]);
  expect(state.collections.published.get().favorites).toMatchObject([{ libraryKey: 'back:live:1' }]);
  expect([await queryChannels('tv'), (await queryChannels('back')).length]).toEqual([[], 1]);
});

test('a new login takes the addresses that items were played from, a new guide does not', async () => {
  const watch = (id: string) => {
    const item = { id: `${id}:movie:1`, type: 'vod', name: id, lastWatchedAt: 1 } as const;
    return state.collections.addRecentlyWatched({ ...item, directSource: `http://${id}/blue kettle/1.mkv` });
  };
  const addresses = () => {
    const { recentlyWatched } = state.collections.published.get();
    return recentlyWatched.flatMap(({ name, directSource }) => (directSource ? name : [])).sort();
  };
  for (const id of ['tv', 'removed', 'kept']) {
    await state.profiles.addProfile({ ...tv, id });
    await watch(id);
  }
  await state.profiles.editProfile({ ...tv, epgUrl: 'http://127.0.0.1:9/guide' });
  expect(addresses()).toEqual(['kept', 'removed', 'tv']);
  await state.profiles.editProfile({ ...tv, password: 'red kettle' });
  await state.profiles.removeProfile('removed');
  expect(addresses()).toEqual(['kept']);
  state = await openIptvState();
  expect(addresses()).toEqual(['kept']);
});

test('whoever leaves a provider for another one sees that other one', async () => {
  const other = { ...tv, id: 'other' };
  await state.profiles.addProfile(tv);
  await state.profiles.addProfile(other);
  state.profiles.setCurrentProfile(tv);
  state.profiles.setCurrentProfile(other);
  expect(state.profiles.getLibraryScope()).toEqual({ type: 'profile', profileId: 'tv' });
  state.profiles.setCurrentProfile(tv);
  await state.profiles.unloadProfile();
  state.profiles.setCurrentProfile(other);
  expect(state.profiles.getLibraryScope()).toEqual({ type: 'profile', profileId: 'other' });
});

test('what cannot be read at the start is read again, and nothing is written over it before', async () => {
  await state.profiles.addProfile(tv);
  await state.collections.addFavorite({ id: 'tv:live:1', type: 'live', name: 'News', addedAt: 1 });
  await state.parental.setPinCode('1234');
  const hidden = { type: 'item', section: 'live', providerId: 'tv' } as const;
  await state.customization.hideLibraryTarget({ ...hidden, itemId: '1' });
  const timers: (() => void)[] = [];
  const setTimer = clock.setTimer;
  vi.spyOn(clock, 'setTimer').mockImplementation((run, ms) => {
    if (ms !== 5_000) return setTimer(run, ms);
    timers.push(run);
    return () => {};
  });
  const readMany = keyValueStore.getMany;
  const unreadable = [
    LIST,
    'vl.v5.collections.favorites',
    'vl.v4.parental.pin',
    'vl.v4.library.customization',
  ];
  vi.spyOn(keyValueStore, 'getMany').mockImplementation((keys) =>
    keys.some((key) => unreadable.includes(key)) ? Promise.reject(new Error('busy')) : readMany(keys),
  );
  state = await openIptvState();
  expect(state.parental.published.get().pin).not.toBeNull();
  expect(await state.parental.unlockAdultContent('1234')).toBe(false);
  expect(await state.parental.setPinCode(null)).toBe(false);
  await expect(state.profiles.addProfile({ ...tv, id: 'new' })).rejects.toThrow();
  await state.collections.addFavorite({ id: 'tv:live:2', type: 'live', name: 'Sports', addedAt: 2 });
  await state.customization.hideLibraryTarget({ ...hidden, itemId: '2' });

  vi.mocked(keyValueStore.getMany).mockRestore();
  expect(timers).toHaveLength(1);
  timers[0]!();
  await until(state.profiles.published, ({ profiles }) => profiles.length > 0);
  await until(state.parental.published, ({ pin }) => pin?.startsWith('sha256') === true);
  expect(listed()).toMatchObject([tv]);
  expect(state.collections.published.get().favorites).toMatchObject([{ name: 'News' }]);
  expect(await state.parental.unlockAdultContent('1234')).toBe(true);
  await until(
    state.customization.published,
    ({ libraryCustomization }) => 'tv' in libraryCustomization.profiles,
  );
  const { profiles } = state.customization.libraryCustomizationRef.current;
  expect(profiles.tv?.live.hiddenItemIds).toEqual(['1']);
});
