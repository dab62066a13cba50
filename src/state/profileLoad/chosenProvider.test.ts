import { afterAll, afterEach, beforeEach, expect, test, vi } from 'vitest';
import { HurriedClock } from '../../../tests/HurriedClock';
import { closeIptvState, openIptvState } from '../../../tests/openIptvState';
import { startProviderServer } from '../../../tests/provider/startProviderServer';
import type { ProviderProfile } from '../../core/providerProfile';
import type { IptvState } from '../createIptvState';

const SIZE = { channels: 40, movies: 10, series: 3 };

const server = await startProviderServer({ size: SIZE });
const current: ProviderProfile = { id: 'current', name: 'Home', type: 'xtream', ...server.accounts.xtream };
const chosen: ProviderProfile = { id: 'chosen', name: 'Club', type: 'm3u', ...server.accounts.m3u };
let state: IptvState;
let hurried: HurriedClock;

/** A television whose other provider has just been chosen for the first time. */
beforeEach(async () => {
  vi.spyOn(console, 'warn').mockReturnValue();
  vi.spyOn(console, 'error').mockReturnValue();
  hurried = new HurriedClock();
  state = await openIptvState();
  for (const profile of [current, chosen]) await state.profiles.addProfile(profile);
  await state.loadProfile(current);
  state.profiles.setLibraryScope({ type: 'profile', profileId: 'chosen' });
  server.requests.length = 0;
});
afterEach(async () => {
  await state.clearing.clearProviderData();
  closeIptvState();
  vi.restoreAllMocks();
});
afterAll(() => server.close());

async function expectItByItself(): Promise<void> {
  server.behave();
  await hurried.pass(0.2);
  expect(await state.access.getProviderLibraryCounts('chosen')).toEqual(SIZE);
  await vi.waitFor(() => expect(state.profiles.getCurrentProfile()?.id).toBe('chosen'));
}

test('a provider that was chosen while its server was away comes by itself', async () => {
  server.misbehave({ match: 'playlist', hangUp: true });
  await state.loadProfile(chosen);
  await expectItByItself();
});

test('so does one whose first load was ended by a refresh of the provider before it', async () => {
  server.misbehave({ match: 'playlist', silent: true });
  const load = state.loadProfile(chosen);
  await vi.waitUntil(() => server.requests.some(({ path }) => path.includes('playlist')), 10_000);
  await state.loadProfile(current, true);
  await load;
  await expectItByItself();
});

test('a share link whose server is away opens with what is there, and is left in peace', async () => {
  const link: ProviderProfile = { id: 'link', name: 'Link', type: 'linkvane', ...server.accounts.linkvane };
  await state.profiles.addProfile(link);
  for (const profile of [link, current]) await state.loadProfile(profile);
  server.misbehave({ match: '/share/', status: 403 });
  state.profiles.setLibraryScope({ type: 'profile', profileId: 'link' });
  server.requests.length = 0;
  await state.loadProfile(link);
  expect(state.profiles.getCurrentProfile()?.id).toBe('link');
  expect(state.status.published.get().error).toBeNull();
  await hurried.pass(6);
  expect(server.requests.filter(({ path }) => path.includes('/share/')).length).toBeLessThan(10);
});
