import { afterAll, afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { HurriedClock } from '../../../tests/HurriedClock';
import { closeIptvState, openIptvState, until } from '../../../tests/openIptvState';
import { startProviderServer } from '../../../tests/provider/startProviderServer';
import type { ProviderProfile, ProviderType } from '../../core/providerProfile';
import type { IptvState } from '../createIptvState';

const SIZE = { channels: 120, movies: 30, series: 5 };

const server = await startProviderServer({ size: SIZE });
let state: IptvState;
let hurried: HurriedClock;
let profile: ProviderProfile;

beforeEach(() => {
  vi.spyOn(console, 'warn').mockReturnValue();
  vi.spyOn(console, 'error').mockReturnValue();
  hurried = new HurriedClock();
});
afterEach(async () => {
  server.behave();
  server.setCatalogue(SIZE);
  await state.clearing.clearProviderData();
  closeIptvState();
  vi.restoreAllMocks();
});
afterAll(() => server.close());

/** A provider in use, whose next daily refresh is near. */
async function open(type: ProviderType, isTV = true): Promise<void> {
  state = await openIptvState({ isTV });
  profile = { id: 'tv', name: 'TV', type, ...server.accounts[type] };
  await state.profiles.addProfile(profile);
  await state.loadProfile(profile);
  await hurried.pass(23.9);
  server.requests.length = 0;
}

const counts = (id = 'tv') => state.access.getProviderLibraryCounts(id);
const asked = (match: string) => server.requests.filter(({ path }) => path.includes(match)).length;

/** Counts how often the strip tells of a failure. */
function watchStrip(): () => number {
  const failures = new Set<number>();
  state.status.published.subscribe(() => {
    const { phase, runId } = state.status.published.get().libraryRefreshStatus;
    if (phase === 'error') failures.add(runId);
  });
  return () => failures.size;
}

/** The provider is well again, and has more to offer. */
async function expectNew(offer: Partial<typeof SIZE>, withinHours = 1): Promise<void> {
  server.behave();
  server.setCatalogue({ ...SIZE, ...offer });
  await hurried.pass(withinHours);
  expect(await counts()).toEqual({ ...SIZE, ...offer });
}

test.each([
  { type: 'xtream', films: 'get_vod_streams', others: 'get_live_streams', most: 60 },
  { type: 'stalker', films: 'type=vod&action=get_ordered', others: 'type=itv&action=get_ordered', most: 120 },
] as const)('a list of $type that fails is asked for on its own, more and more rarely', async (list) => {
  await open(list.type);
  const failuresTold = watchStrip();
  server.misbehave({ match: list.films, status: 500 });
  await hurried.pass(0.11);
  const ofRefresh = asked(list.others);
  await hurried.pass(1);
  expect(server.requests.length).toBeLessThan(list.most);
  expect([asked(list.others), asked('xmltv') <= 1, failuresTold()]).toEqual([ofRefresh, true, 1]);
  await expectNew({ movies: 31 });
});

test('a provider that refuses the login is left in peace, and people are told once', async () => {
  await open('xtream');
  const failuresTold = watchStrip();
  server.misbehave({ match: 'player_api', body: '{"user_info":{"auth":0}}' });
  await hurried.pass(24.1);
  expect([server.requests.length, failuresTold()]).toEqual([27, 1]);
  // Whoever asks gets an answer.
  await state.loadProfile(profile, true);
  expect(failuresTold()).toBe(2);
  await expectNew({ movies: 31 });
});

test('a category that a portal refuses is asked for once a day, and nobody hears of it', async () => {
  await open('stalker');
  const failuresTold = watchStrip();
  const category = 'type=vod&action=get_ordered_list&JsHttpRequest=1-xml&category=2&';
  server.misbehave({ match: category, status: 403 });
  await hurried.pass(47);
  // Each time once more: some portals give a session back with the profile of the device.
  expect([asked(category), asked('handshake'), failuresTold()]).toEqual([4, 0, 0]);
  expect([await counts(), state.status.published.get().error]).toEqual([SIZE, null]);
  await expectNew({ movies: 31 }, 2);
});

test('a provider that nobody could reach for an hour is there again within five minutes', async () => {
  await open('xtream');
  const failuresTold = watchStrip();
  server.misbehave({ match: 'player_api', hangUp: true });
  await hurried.pass(1.1);
  expect(failuresTold()).toBe(1);
  await expectNew({ movies: 31 }, 5.1 / 60);
});

test('a channel list that is empty for an hour takes no channel away', async () => {
  await open('xtream');
  server.misbehave({ match: 'get_live_streams', body: '[]' });
  await hurried.pass(1.1);
  expect(await counts()).toEqual(SIZE);
  await expectNew({ channels: 121 });
});

test('a playlist that breaks off takes no channel away, and is asked for again soon', async () => {
  await open('m3u');
  server.misbehave({ match: 'playlist', truncateAfter: 5_000, times: 1 });
  await hurried.pass(0.11);
  expect([await counts(), asked('playlist')]).toEqual([SIZE, 1]);
  await expectNew({ channels: 121 }, 0.1);
});

test('what a provider behind the one on screen has refused is asked for again as well', async () => {
  await open('xtream', false);
  server.misbehave({ match: 'playlist', status: 500, times: 1 });
  await state.profiles.addProfile({ ...profile, id: 'other', type: 'm3u', ...server.accounts.m3u });
  await vi.waitFor(() => expect(asked('playlist')).toBe(1));
  await hurried.pass(0.09);
  expect(await counts('other')).toEqual(SIZE);
});

test('all providers that are shown are refreshed every day, not only the one that was chosen last', async () => {
  await open('xtream', false);
  await state.profiles.addProfile({ ...profile, id: 'other', type: 'm3u', ...server.accounts.m3u });
  await vi.waitFor(async () => expect(await counts('other')).toEqual(SIZE));
  server.setCatalogue({ ...SIZE, movies: 31 });
  await hurried.pass(24.5);
  expect(await counts('other')).toEqual({ ...SIZE, movies: 31 });
  expect(asked('playlist')).toBe(2);
});

test('what has come of a large portal is there at once after a restart, and the rest comes by itself', async () => {
  const large = await startProviderServer({ largePortal: { movies: 10_000, isQuiet: true } });
  onTestFinished(() => large.close());
  state = await openIptvState();
  const device = { deviceId: 'a', deviceId2: 'b', serialNumber: 'c' };
  const portal = { ...large.accounts.largePortal, ...device };
  await state.profiles.addProfile({ id: 'tv', name: 'TV', type: 'stalker', ...portal });
  await state.loadProfile(state.profiles.getProfiles()[0]!);
  const { movies } = await counts();
  expect(movies).toBeGreaterThan(1_000);
  expect(movies).toBeLessThan(5_000);

  large.requests.length = 0;
  state = await openIptvState();
  await until(state.status.published, ({ isLoading }) => !isLoading);
  expect([await counts(), large.requests]).toMatchObject([{ movies }, []]);
  await hurried.pass(0.2);
  expect(await counts()).toMatchObject({ movies: 10_000 });
});
