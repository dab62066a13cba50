import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { closeIptvState, openIptvState } from '../../../tests/openIptvState';
import type { ProviderProfile } from '../../core/providerProfile';
import { CURRENT_PROFILE_STORAGE_KEY } from '../../core/storage/storageKeys';
import { beginProviderLibraryImport, queryChannels } from '../../library/catalogue/providerLibrary';
import { keyValueStore } from '../../native/keyValueStore';
import { secureStore } from '../../native/secureStore';
import type { IptvState } from '../../state/createIptvState';
import { createIdleProviderSync } from '../../state/providerSync/createIdleProviderSync';
import type { ProviderSyncServices } from '../../state/providerSync/providerSync';
import type { ProviderSyncSource } from '../formats/ProviderSyncSource';
import { LocalSyncState } from './LocalSyncState';

const changedAt = '2024-05-01T12:00:00.000Z';
const login = { type: 'xtream', username: 'anna', password: 'blue kettle' } as const;
// Nothing answers there.
const home: ProviderProfile = { id: 'home', name: 'Home', url: 'http://127.0.0.1:9/', ...login };
const club: ProviderProfile = { ...home, id: 'club', name: 'Club' };
const portal: ProviderProfile = {
  id: 'portal',
  name: 'Portal',
  type: 'stalker',
  url: 'http://127.0.0.1:9/c/',
};
const macAddress = '00:1A:79:00:00:01';

let state: IptvState;
let services: ProviderSyncServices;
let local: LocalSyncState;

async function open(): Promise<void> {
  state = await openIptvState({
    createProviderSync(given) {
      // It can take minutes, and nobody waits for it.
      services = { ...given, reloadActiveProvider: vi.fn(() => new Promise<never>(() => {})) };
      return createIdleProviderSync(given);
    },
  });
  local = new LocalSyncState(services);
}

beforeEach(open);
afterEach(async () => {
  vi.restoreAllMocks();
  await state.clearing.clearProviderData();
  closeIptvState();
});

const listed = () => state.profiles.getProfiles();
const source = (
  profiles: ProviderProfile[],
  change: Partial<ProviderSyncSource> = {},
): ProviderSyncSource => ({
  profiles,
  currentProviderId: null,
  providerUserAgent: 'agent',
  libraryCustomization: { version: 1, profiles: {} },
  favorites: [],
  recentlyWatched: [],
  ...change,
});
const apply = (...given: Parameters<typeof source>) =>
  local.applyProviderSyncSource({ source: source(...given), changedAt });
const plainStore = async () => JSON.stringify(await keyValueStore.getMany(await keyValueStore.getAllKeys()));
const secretsOf = (id: string) => secureStore.getItem(`velmora.provider.source-secrets.${id}`);

test('a start changes nothing that travels, also when the clock was put back between two favourites', async () => {
  await state.profiles.addProfile(home);
  for (const addedAt of [2, 1]) {
    const film = { libraryKey: `home:movie:${addedAt}`, type: 'vod', name: 'Film' } as const;
    await state.collections.addFavorite({ ...film, addedAt });
  }
  const { favorites } = await local.readLocalProviderSyncSource();
  expect(favorites).toHaveLength(2);
  await open();
  expect(await local.readLocalProviderSyncSource()).toMatchObject({ favorites });
});

test('what comes from another device is there after the next start, its secrets apart', async () => {
  await state.profiles.addProfile(club);
  await apply([home], { currentProviderId: 'home' });
  expect(services.reloadActiveProvider).toHaveBeenCalledWith(expect.objectContaining({ id: 'home' }));
  const before = await local.readLocalProviderSyncSource();
  expect(before).toMatchObject({ profiles: [home], currentProviderId: 'home' });
  expect(await plainStore()).not.toMatch(/kettle|anna|127\.0/);
  expect(await secretsOf('club')).toBeNull();
  await open();
  expect(await local.readLocalProviderSyncSource()).toEqual(before);
});

test('what is alike in the state of another device is not drawn anew', async () => {
  await state.profiles.addProfile(home);
  const film = { libraryKey: 'home:movie:1', type: 'vod', name: 'Film' } as const;
  await state.collections.addFavorite({ ...film, addedAt: 2 });
  const target = { type: 'item', section: 'live', itemId: 'home:live:1' } as const;
  await state.customization.protectLibraryTarget(target);
  const [known] = state.collections.favoritesRef.current;
  const { catalogRevision } = state.customization.published.get();
  const { profiles, ...before }: ProviderSyncSource = structuredClone(
    await local.readLocalProviderSyncSource(),
  );
  const added = { ...before.favorites[0]!, id: 'home:movie:2', libraryKey: 'home:movie:2', addedAt: 1 };

  await apply(profiles, { ...before, favorites: [...before.favorites, added] });
  expect(state.collections.favoritesRef.current).toHaveLength(2);
  expect(state.collections.favoritesRef.current[0]).toBe(known);
  expect(state.customization.published.get().catalogRevision).toBe(catalogRevision);

  await apply(profiles, { ...before, libraryCustomization: { version: 1, profiles: {} } });
  expect(state.customization.published.get().catalogRevision).toBeGreaterThan(catalogRevision);
});

test('a portal that stays the same goes on knowing this device', async () => {
  await state.profiles.addProfile({ ...portal, macAddress });
  const { serialNumber } = listed()[0]!;
  const incoming = { ...portal, name: 'Renamed', credentialsRequired: true };
  await apply([incoming]);
  expect(listed()).toMatchObject([{ name: 'Renamed', macAddress, serialNumber, credentialsRequired: false }]);
  await open();
  expect(listed()).toMatchObject([{ name: 'Renamed', macAddress, serialNumber }]);

  await apply([{ ...incoming, url: 'http://127.0.0.1:9/other/c/' }]);
  expect(listed()[0]).toMatchObject({ credentialsRequired: true });
  expect(listed()[0]).not.toHaveProperty('macAddress');
  expect(await secureStore.getItem('velmora.stalker.credentials.portal')).toBeNull();
});

test.each(['the store fails', 'it is stopped'])('nothing has changed when %s', async (what) => {
  await state.profiles.addProfile(home);
  const before = [listed(), await plainStore(), await secretsOf('home')];
  const write = vi.spyOn(keyValueStore, 'setMany');
  if (what === 'the store fails') write.mockRejectedValue(new Error('full'));
  const application = local.applyProviderSyncSource({
    source: source([{ ...home, password: 'red kettle' }, club]),
    changedAt,
    beforeCommit() {
      if (what === 'it is stopped') throw new Error('stopped');
    },
  });
  await expect(application).rejects.toThrow();
  write.mockRestore();
  expect([listed(), await plainStore(), await secretsOf('home')]).toEqual(before);
  expect(await secretsOf('club')).toBeNull();
});

test('a load that ends while a list from another device is being stored does not bring the old one back', async () => {
  await state.profiles.addProfile(home);
  const write = keyValueStore.setMany;
  vi.spyOn(keyValueStore, 'setMany').mockImplementation(async (entries) => {
    if (CURRENT_PROFILE_STORAGE_KEY in entries)
      state.profiles.updateProfileInfo('home', { channelsCount: 7 });
    return write(entries);
  });
  // The app ends before the old library is gone.
  const isClearing = new Promise<void>((resolve) => {
    services.clearProviderProfilePersistence = () => {
      resolve();
      return new Promise(() => {});
    };
  });
  void apply([{ ...home, url: 'http://127.0.0.1:9/new' }, club]);
  await isClearing;
  await open();
  expect(listed()).toMatchObject([{ url: 'http://127.0.0.1:9/new' }, club]);
});

test('a provider that gets its id from another device stays the chosen one, also where a load of it ends meanwhile', async () => {
  await state.profiles.addProfile(club);
  state.profiles.setCurrentProfile(club);
  const chosen: (string | undefined)[] = [];
  state.profiles.published.subscribe(() => chosen.push(state.profiles.getCurrentProfile()?.id));
  const { clearProviderProfilePersistence } = services;
  services.clearProviderProfilePersistence = async (id) => {
    await state.loadProfile(club);
    await clearProviderProfilePersistence(id);
  };
  await apply([{ ...club, id: 'shared' }], { currentProviderId: 'shared' });
  expect(chosen).not.toContain(undefined);
  await open();
  expect(state.profiles.getCurrentProfile()).toMatchObject({ id: 'shared' });
});

test('what is left of a provider that another device has removed goes with the next start', async () => {
  await apply([home, club]);
  const isClearing = new Promise<void>((resolve) => {
    services.clearProviderProfilePersistence = () => {
      resolve();
      return new Promise(() => {});
    };
  });
  void apply([club]);
  await isClearing;
  const library = await beginProviderLibraryImport('home');
  await library.insertChannelsBatch([{ id: '1', name: 'News', url: '' }]);
  await library.commit();
  await open();
  await vi.waitFor(async () => expect(await queryChannels('home')).toEqual([]));
  expect(listed()).toMatchObject([club]);
});

test('the library of an old server never passes for that of the new one', async () => {
  await state.profiles.addProfile(home);
  const pending = () => services.pendingInvalidations.has('home');
  let wasPending = false;
  const clear = services.clearProviderProfilePersistence;
  services.clearProviderProfilePersistence = async () => {
    wasPending = pending();
    throw new Error('locked');
  };
  await apply([{ ...home, url: 'http://127.0.0.1:9/new' }]);
  expect([wasPending, pending()]).toEqual([true, true]);
  await open();
  expect(pending()).toBe(true);
  services.clearProviderProfilePersistence = clear;
  await apply([{ ...home, url: 'http://127.0.0.1:9/newer' }]);
  expect(pending()).toBe(false);
});

test('a new address is told when the library of the old one is gone: the provider loads at once', async () => {
  await state.profiles.addProfile(home);
  await state.profiles.addProfile(club);
  const url = 'http://127.0.0.1:9/new';
  const steps: string[] = [];
  state.profiles.published.subscribe(() => {
    if (state.profiles.published.get().profiles.some((profile) => profile.url === url)) steps.push('told');
  });
  const { deleteProviderEpgForProfile } = services;
  services.deleteProviderEpgForProfile = async (id) => {
    // A load of another provider ends meanwhile.
    state.profiles.updateProfileInfo('home', { channelsCount: 7 });
    await deleteProviderEpgForProfile(id);
    steps.push('cleared');
  };
  await apply([home, { ...club, url }]);
  expect([steps[0], steps.at(-1)]).toEqual(['cleared', 'told']);
});

test('a current provider that is gone leaves none, and one that has only a new name is not loaded again', async () => {
  await apply([home, club], { currentProviderId: 'home' });
  state.profiles.setLibraryScope({ type: 'profile', profileId: 'home' });
  await apply([{ ...home, name: 'Our TV' }, club], { currentProviderId: 'home' });
  expect(services.reloadActiveProvider).toHaveBeenCalledTimes(1);
  await apply([club]);
  expect(state.profiles.getCurrentProfile()).toBeNull();
  expect(state.profiles.getLibraryScope()).toEqual({ type: 'all' });
  expect(services.reloadActiveProvider).toHaveBeenCalledTimes(1);
});
