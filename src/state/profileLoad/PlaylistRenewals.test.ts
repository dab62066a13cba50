import { afterAll, afterEach, beforeEach, expect, test, vi } from 'vitest';
import { HurriedClock } from '../../../tests/HurriedClock';
import { closeIptvState, openIptvState } from '../../../tests/openIptvState';
import { startProviderServer } from '../../../tests/provider/startProviderServer';
import type { ProviderProfile } from '../../core/providerProfile';
import type { IptvState } from '../createIptvState';

const server = await startProviderServer({ size: { channels: 20, movies: 2, series: 1 } });
let state: IptvState;
let hurried: HurriedClock;

beforeEach(() => {
  hurried = new HurriedClock();
});
afterEach(async () => {
  await state.clearing.clearProviderData();
  closeIptvState();
  vi.restoreAllMocks();
});
afterAll(() => server.close());

async function open(type: 'm3u' | 'linkvane' | 'xtream'): Promise<ProviderProfile> {
  state = await openIptvState();
  const profile: ProviderProfile = { id: 'tv', name: 'TV', type, ...server.accounts[type] };
  await state.profiles.addProfile(profile);
  await state.loadProfile(profile);
  server.requests.length = 0;
  return profile;
}

/** How often the provider is asked for its list when it refuses a stream. */
async function refuse(times = 1): Promise<number> {
  server.requests.length = 0;
  await Promise.all(Array.from({ length: times }, () => state.renewPlaylist('tv')));
  return server.requests.filter(({ path }) => /playlist|get\.php|get_live_streams/.test(path)).length;
}

test('a playlist whose provider refuses streams is read anew, once an hour at most', async () => {
  const profile = await open('m3u');
  expect(await refuse(), 'just read').toBe(0);
  await hurried.pass(3);
  const loading = state.loadProfile(profile);
  expect(await refuse(3), 'while what is stored is loaded').toBe(1);
  await loading;
  await hurried.pass(0.9);
  expect(await refuse()).toBe(0);
  await hurried.pass(0.2);
  expect(await refuse()).toBe(1);
  await hurried.pass(2);
  await state.profiles.removeProfile('tv');
  expect(await refuse(), 'removed').toBe(0);
});

test.each([
  ['linkvane', 1],
  ['xtream', 0],
] as const)('the list of %s is read %i times, as its addresses hold or not', async (type, times) => {
  await open(type);
  await hurried.pass(3);
  expect(await refuse()).toBe(times);
});
