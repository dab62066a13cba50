import { afterAll, afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { closeIptvState, openIptvState, startIptvState, until } from '../../../tests/openIptvState';
import { type ProviderServer, startProviderServer } from '../../../tests/provider/startProviderServer';
import { requireRoom } from '../../core/database/requireRoom';
import { translationService } from '../../core/i18n/translationService';
import type { ProviderProfile, ProviderType } from '../../core/providerProfile';
import { AsyncStorage } from '../../core/storage/asyncStorage';
import { getEpgDatabase } from '../../library/guide/epgDatabase';
import { hasProviderEpgAfter } from '../../library/guide/hasProviderEpgAfter';
import { fileStore } from '../../native/fileStore';
import type { IptvState } from '../createIptvState';
import { hasProviderGuide } from './BackgroundLoader';
import { isProviderLibraryComplete } from './isProviderLibraryComplete';

vi.mock('../../core/database/requireRoom', { spy: true });

const SIZE = { channels: 20, movies: 8, series: 2 };

let server: ProviderServer;
let state: IptvState;
let first: ProviderProfile;
let second: ProviderProfile;

beforeAll(async () => {
  server = await startProviderServer({ size: SIZE });
  first = { id: 'first', name: 'First', type: 'xtream', ...server.accounts.xtream };
  second = { id: 'second', name: 'Second', type: 'm3u', ...server.accounts.m3u };
});
beforeEach(async () => {
  state = await openIptvState();
  await state.profiles.addProfile(first);
  await state.profiles.addProfile(second);
});
afterEach(async () => {
  vi.restoreAllMocks();
  server.behave();
  server.setCatalogue(SIZE);
  await state.clearing.clearProviderData();
  closeIptvState();
});
afterAll(() => server.close());

const currentId = () => state.profiles.getCurrentProfile()?.id;
const storedCurrentId = () => AsyncStorage.getItem('vl.v4.current-provider');
const status = () => state.status.published.get();

/** Holds back the replies to such requests until the returned function is called; `asked` tells of the first. */
function holdReplies(match: string) {
  const seen = server.requests.length;
  server.misbehave({ match, silent: true });
  const isAsked = () => server.requests.slice(seen).some(({ path }) => path.includes(match));
  const asked = vi.waitUntil(isAsked);
  return { asked };
}

test('the later of two loads wins', async () => {
  const { asked } = holdReplies('get_live_categories');
  const overtaken = state.loadProfile(first);
  await asked;
  expect(await state.loadProfile(second)).toEqual({ refreshFailed: false });
  expect(await overtaken).toEqual({ refreshFailed: true });
  expect(currentId()).toBe('second');
  expect(status()).toMatchObject({ isLoading: false, error: null, libraryLoadStatus: { phase: 'idle' } });
});

test('on a television, leaving or deleting a provider does not load all the others', async () => {
  await state.profiles.addProfile({ ...first, id: 'third' });
  server.requests.length = 0;
  const scopes = [];
  for (const [leave, next] of [
    [() => state.profiles.unloadProfile(), first],
    [() => state.profiles.removeProfile('first'), { ...first, id: 'third' }],
  ] as const) {
    await state.loadProfile(first);
    await leave();
    await state.loadProfile(next);
    scopes.push(state.profiles.getLibraryScope());
  }
  // One that does not load any more is on screen, but never became the current one.
  const expired = { ...first, id: 'expired', password: 'wrong' };
  await state.profiles.addProfile(expired);
  state.profiles.setLibraryScope({ type: 'profile', profileId: 'expired' });
  await state.loadProfile(expired);
  await state.profiles.removeProfile('expired');
  scopes.push(state.profiles.getLibraryScope());
  expect(scopes).toEqual(['first', 'third', 'third'].map((profileId) => ({ type: 'profile', profileId })));
  expect(server.requests.filter(({ path }) => path.includes('playlist.m3u'))).toEqual([]);
});

test('a refresh that takes over a first load also ends the wait for it', async () => {
  const { asked } = holdReplies('get_live_categories');
  const overtaken = state.loadProfile(first);
  await asked;
  expect(status().isLoading).toBe(true);
  server.behave();
  await state.loadProfile(first, true);
  await overtaken;
  expect(status()).toMatchObject({ isLoading: false, isUpdating: false });
});

test('a stored library is there for people while the load still looks after it', async () => {
  const link: ProviderProfile = { id: 'link', name: 'Link', type: 'linkvane', ...server.accounts.linkvane };
  await state.profiles.addProfile(link);
  await state.loadProfile(link);
  const { asked } = holdReplies('/share/');
  const load = state.loadProfile(link);
  expect(status().isLoading).toBe(true);
  await asked;
  expect(status()).toMatchObject({ isLoading: false, libraryLoadStatus: { isActive: true } });

  const { asked: askedOther } = holdReplies('get_live_categories');
  const other = state.loadProfile(first);
  await askedOther;
  expect(status().isLoading, 'nothing of this one has come').toBe(true);
  server.behave();
  await Promise.all([load, other]);
});

test('a refresh of all providers leaves out the one that is being opened meanwhile', async () => {
  await state.loadProfile(second);
  state.profiles.setLibraryScope({ type: 'all' });
  // What its library lacks comes by itself.
  await vi.waitFor(async () => expect(await isProviderLibraryComplete('first')).toBe(true));
  const { asked } = holdReplies('playlist.m3u');
  const refresh = state.refreshLibraryScope();
  await asked;
  server.requests.length = 0;
  expect(await state.loadProfile(first, true)).toEqual({ refreshFailed: false });
  await refresh;
  const catalogues = server.requests.filter(({ path }) => path.includes('get_live_categories'));
  expect([catalogues.length, status().error]).toEqual([1, null]);
});

test.each(['another provider is opened', 'the app starts again'])(
  'a guide whose first load was cut short comes by itself: %s',
  async (interruption) => {
    const hasGuide = async () => hasProviderEpgAfter(await getEpgDatabase(), 'second', Date.now());
    await state.loadProfile(first);
    const { asked } = holdReplies('guide.xml');
    const overtaken = state.loadProfile(second);
    await asked;
    state.profiles.setLibraryScope({ type: 'all' });
    if (interruption === 'the app starts again') {
      await AsyncStorage.setItem('vl.v4.current-provider', 'first');
      state = await openIptvState({ isTV: false });
    }
    server.behave();
    await state.loadProfile(first);
    await overtaken;
    await vi.waitFor(async () => expect(await hasGuide()).toBe(true));
  },
);

test('a guide that found no room comes with the next refresh, and with nothing else before', async () => {
  vi.spyOn(console, 'error').mockReturnValue();
  const full = Object.assign(new Error('The disk is full'), { code: 'SQLITE_FULL' });
  vi.mocked(requireRoom).mockRejectedValueOnce(full);
  const hasGuide = async () => hasProviderEpgAfter(await getEpgDatabase(), 'first', Date.now());
  expect(await state.loadProfile(first)).toEqual({ refreshFailed: false });
  expect(status()).toMatchObject({
    error: translationService.t('diskFull'),
    libraryRefreshStatus: { phase: 'full' },
  });
  expect([await hasGuide(), await hasProviderGuide('first')]).toEqual([false, true]);
  await state.loadProfile(first, true);
  expect(await hasGuide()).toBe(true);
});

test('clearing caches during a refresh keeps the provider on screen', async () => {
  await state.loadProfile(first);
  const { asked } = holdReplies('get_live_streams');
  const refresh = state.loadProfile(first, true);
  await asked;
  await state.clearing.clearProviderCacheData();
  server.behave();
  // The held request ends with the next load, which finds the empty library.
  expect(await state.loadProfile(first)).toEqual({ refreshFailed: false });
  expect(await refresh).toEqual({ refreshFailed: true });
  expect([currentId(), await storedCurrentId()]).toEqual(['first', 'first']);
  expect(await state.access.queryLiveChannels({ limit: 1 })).toHaveLength(1);
});

test('a refresh of all providers goes no further while their cache is being cleared', async () => {
  await state.loadProfile(first);
  state.profiles.setLibraryScope({ type: 'all' });
  await vi.waitFor(async () => expect(await isProviderLibraryComplete('second')).toBe(true));
  const { asked } = holdReplies('get_live_streams');
  const refresh = state.refreshLibraryScope();
  await asked;
  server.requests.length = 0;
  const path = await fileStore.cacheDirectory();
  let goOn = (_: string | null) => {};
  const directory = new Promise<string | null>((resolve) => {
    goOn = resolve;
  });
  vi.spyOn(fileStore, 'cacheDirectory').mockReturnValueOnce(directory);
  const clearing = state.clearing.clearProviderCacheData();
  await refresh;
  expect(server.requests.map(({ path }) => path)).toEqual([]);
  goOn(path);
  await clearing;
});

test.each([false, true])(
  'a cleared cache is filled again by itself, and screens hear of it',
  async (fails) => {
    state = await openIptvState({ isTV: false });
    await state.loadProfile(first);
    const { customization } = state;
    const counts = (id: string) => state.access.getProviderLibraryCounts(id);
    const whenFull = () =>
      vi.waitFor(async () => {
        expect((await counts('first')).channels).toBe(SIZE.channels);
        expect((await counts('second')).channels).toBe(SIZE.channels);
      });
    await whenFull();

    const { catalogRevision } = customization.published.get();
    server.requests.length = 0;
    if (fails) vi.spyOn(fileStore, 'cacheDirectory').mockRejectedValueOnce(new Error('disk failure'));
    const clearing = state.clearing.clearProviderCacheData();
    await (fails ? expect(clearing).rejects.toThrow('disk failure') : clearing);
    expect(customization.published.get().catalogRevision).toBeGreaterThan(catalogRevision);
    const isAsked = () => server.requests.some(({ path }) => path.includes('get_live_streams'));
    await vi.waitFor(() => expect(isAsked()).toBe(true));
    await whenFull();
  },
);

test.each([
  ['xtream', 'username='],
  ['xtream', 'get_series_categories'],
  ['xtream', 'get_live_streams'],
  ['xtream', 'xmltv.php'],
  ['stalker', 'action=get_profile'],
  ['stalker', 'type=vod&action=get_ordered_list'],
  ['stalker', 'get_epg_info'],
  ['m3u', 'playlist.m3u'],
  ['m3u', 'guide.xml'],
  ['linkvane', 'share/summer'],
  ['linkvane', 'player_api.php'],
] as const)(
  'a refresh of %s that waits for %s ends with the cache that it was to fill',
  async (type, match) => {
    // One of its own: the sign-in that nobody answers serves all who come for the same device.
    const device = { deviceId: match, deviceId2: 'b', serialNumber: 'c' };
    server.portal.forgetDevice();
    const profile = { id: 'refreshed', name: 'Home', type, ...server.accounts[type], ...device };
    await state.profiles.addProfile(profile);
    await state.loadProfile(profile);
    const printed = [vi.spyOn(console, 'warn'), vi.spyOn(console, 'error')];
    const { asked } = holdReplies(match);
    const refresh = state.loadProfile(profile, true);
    await asked;
    const seen = server.requests.length;
    await state.clearing.clearProviderCacheData();
    expect(await refresh).toEqual({ refreshFailed: true });
    expect(server.requests.slice(seen)).toEqual([]);
    expect(printed.flatMap(({ mock }) => mock.calls)).toEqual([]);
    expect(status()).toMatchObject({ error: null, isLoading: false, isUpdating: false });
  },
);

test('clearing all data during a load leaves no provider', async () => {
  await state.loadProfile(first);
  const { asked } = holdReplies('get_live_streams');
  const refresh = state.loadProfile(first, true);
  await asked;
  await state.clearing.clearProviderData();
  expect(await refresh).toEqual({ refreshFailed: true });
  expect([currentId(), await storedCurrentId()]).toEqual([undefined, null]);
  expect(status()).toMatchObject({ isLoading: false, isUpdating: false });
});

test('a library with adult content never shows itself before that is known', async () => {
  const known: boolean[] = [];
  const look = () => {
    const isShown = !state.isInitializing.get() && state.profiles.getCurrentProfile() !== null;
    if (isShown) known.push(state.adultContent.hasAdultContent.get());
  };
  state.profiles.published.subscribe(look);
  await state.loadProfile(first);
  expect(known[0]).toBe(true);

  known.length = 0;
  state = startIptvState();
  state.isInitializing.subscribe(look);
  await until(state.isInitializing, (isInitializing) => !isInitializing);
  expect(known).toEqual([true]);
});

test('no provider shows the guide of another one, however it comes on screen', async () => {
  const withoutGuide = { ...second, epgUrl: undefined };
  await state.profiles.editProfile(withoutGuide);
  await state.loadProfile(first);
  expect(Object.keys(state.guides.current.get())).not.toEqual([]);
  await state.loadProfile(withoutGuide, true);
  expect([currentId(), Object.keys(state.guides.current.get())]).toEqual(['second', []]);
});

test('what went wrong is said in words for people', async () => {
  server.misbehave({ match: 'action=handshake', status: 403 });
  // The newer program says the same of a wrong password and of an account that has ended.
  const refusal = server.panel === 'new' ? 'accountRefused' : 'authFailed';
  const failures: [ProviderType, Partial<ProviderProfile>, string][] = [
    ['xtream', { url: 'ftp://tv' }, 'Invalid URL. Xtream server URL must start with http:// or https://'],
    ['xtream', { password: 'wrong' }, translationService.t(refusal)],
    ['m3u', { url: `${server.origin}/missing` }, translationService.t('m3uDownloadError')],
    ['stalker', {}, translationService.t('stalker.authFailed')],
  ];
  for (const [type, details, text] of failures) {
    const profile = { id: 'failing', name: 'Failing', type, ...server.accounts[type], ...details };
    await state.profiles.addProfile(profile);
    expect(await state.loadProfile(profile)).toEqual({ refreshFailed: true });
    expect([status().error, status().isLoading, currentId()]).toEqual([text, false, undefined]);
    await state.profiles.removeProfile('failing');
  }
});

test('a refresh that misses a section keeps what was there and says so', async () => {
  await state.loadProfile(first);
  server.setCatalogue({ channels: 30, movies: 9, series: 2 });
  server.misbehave({ match: 'get_vod_streams', status: 500 });
  expect(await state.loadProfile(first, true)).toEqual({ refreshFailed: false });
  expect(status()).toMatchObject({
    error: translationService.t('stalker.partialImport'),
    libraryRefreshStatus: { phase: 'error', isActive: false },
  });
  expect(await state.access.getProviderLibraryCounts('first')).toEqual({
    channels: 30,
    movies: 8,
    series: 2,
  });
});

test.each(['xtream', 'm3u'] as const)(
  'an account that has run out keeps what was there, and people read why: %s',
  async (type) => {
    const account = type === 'm3u' ? server.accounts.link : server.accounts.xtream;
    const profile = { id: 'ending', name: 'Ending', type, ...account };
    await state.profiles.addProfile(profile);
    await state.loadProfile(profile);
    const counts = await state.access.getProviderLibraryCounts('ending');
    server.setAccountStatus('Expired');
    expect(await state.loadProfile(profile, true)).toEqual({ refreshFailed: true });
    server.setAccountStatus('Active');
    expect(status().error).toBe(translationService.t('accountRefused'));
    expect(await state.access.getProviderLibraryCounts('ending')).toEqual(counts);
    expect(counts.channels).toBeGreaterThan(0);
  },
);

test('an expired share link takes its profile along, which people are told once', async () => {
  const told: string[] = [];
  state = await openIptvState({ tellOfExpiredLink: (name) => told.push(name) });
  const url = `${server.origin}/share/gone`;
  const link: ProviderProfile = { id: 'link', name: 'Link', type: 'linkvane', url };
  server.misbehave({ match: '/share/gone', status: 503 });
  await state.profiles.addProfile(link);
  server.behave();
  await state.loadProfile(link);
  expect(state.profiles.getProfiles().map(({ id }) => id)).toEqual(['first', 'second']);
  expect(status()).toMatchObject({ error: null, isLoading: false });

  // The check of a new link and its load both find out.
  const mistyped = { ...link, id: 'mistyped', name: 'Mistyped' };
  await state.profiles.addProfile(mistyped);
  await state.loadProfile(mistyped);
  await state.profiles.removeProfile('nobody');
  expect(told).toEqual(['Link', 'Mistyped']);
});

test.each(['at the start', 'when it is opened'])(
  'what is left of a former source goes with the next load %s, and adult content is found again',
  async (when) => {
    const playlist = { ...second, epgUrl: undefined };
    await state.profiles.editProfile(playlist);
    await state.loadProfile(playlist);
    const [channel] = await state.access.queryLiveChannels({ providerId: 'second', limit: 1 });
    await state.customization.protectLibraryTarget({ type: 'item', section: 'live', itemId: channel!.id });
    if (when !== 'at the start') await state.profiles.unloadProfile();
    await AsyncStorage.setItem('vl.v6.providers.pending-invalidation', '["second"]');
    server.setCatalogue({ channels: 25, movies: 8, series: 2 });

    state = await openIptvState();
    if (when !== 'at the start') await state.loadProfile(state.profiles.list.find('second')!);
    else {
      await until(
        state.status.published,
        ({ libraryRefreshStatus }) => libraryRefreshStatus.phase === 'complete',
      );
    }
    expect((await state.access.getProviderLibraryCounts('second')).channels).toBe(25);
    expect(await AsyncStorage.getItem('vl.v6.providers.pending-invalidation')).toBeNull();
    await until(state.adultContent.hasAdultContent, Boolean);
  },
);

test('a portal that comes in part keeps nothing of the one that the profile had before', async () => {
  const device = { deviceId: 'moved', deviceId2: 'b', serialNumber: 'c' };
  server.portal.forgetDevice();
  const portal = { id: 'portal', name: 'Portal', type: 'stalker', ...server.accounts.stalker, ...device };
  await state.profiles.addProfile(portal as ProviderProfile);
  await state.loadProfile(portal as ProviderProfile);
  // As if the app had been killed while it removed the old library.
  await AsyncStorage.setItem('vl.v6.providers.pending-invalidation', '["portal"]');
  server.setCatalogue({ channels: 20, movies: 4, series: 2 }, 8);
  const failing = String(server.catalogue.movie(0).category.id);
  server.misbehave({ match: `JsHttpRequest=1-xml&category=${failing}&`, status: 500 });
  state = await openIptvState();
  await until(state.status.published, ({ isLoading, isUpdating }) => !isLoading && !isUpdating);
  const films = await state.access.queryMovies({ providerId: 'portal', limit: 100 });
  const names = new Set([0, 1, 2, 3].map((index) => server.catalogue.movie(index).name));
  expect(films.length).toBeGreaterThan(0);
  expect(films.filter(({ name }) => !names.has(name))).toEqual([]);
});
