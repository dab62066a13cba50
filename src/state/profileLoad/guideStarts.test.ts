import { afterAll, afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { HurriedClock } from '../../../tests/HurriedClock';
import { closeIptvState, openIptvState } from '../../../tests/openIptvState';
import { startProviderServer } from '../../../tests/provider/startProviderServer';
import type { ProviderProfile } from '../../core/providerProfile';
import { AsyncStorage } from '../../core/storage/asyncStorage';
import { PLAYLIST_UPDATE_INTERVAL_STORAGE_KEY } from '../../core/storage/storageKeys';
import { getEpgDatabase } from '../../library/guide/epgDatabase';
import type { IptvState } from '../createIptvState';
import { hasProviderGuide } from './BackgroundLoader';

const HOUR = 3_600_000;
const server = await startProviderServer({ size: { channels: 20, movies: 0, series: 0 } });
const profile: ProviderProfile = {
  ...{ id: 'tv', name: 'TV', type: 'm3u', ...server.accounts.m3u },
  additionalEpgUrls: [`${server.origin}/dead.xml`],
};
let state: IptvState;
let hurried: HurriedClock;

beforeEach(async () => {
  vi.spyOn(console, 'warn').mockReturnValue();
  hurried = new HurriedClock();
  state = await openIptvState();
  await state.profiles.addProfile(profile);
  await state.loadProfile(profile);
  expect(asked()).toEqual([1, 1]);
});
afterEach(async () => {
  server.behave();
  server.requests.length = 0;
  await state.clearing.clearProviderData();
  closeIptvState();
  vi.restoreAllMocks();
});
afterAll(() => server.close());

/** How often the two addresses were asked. */
const asked = () =>
  ['guide.xml', 'dead.xml'].map((name) => server.requests.filter(({ path }) => path.includes(name)).length);

/** Somebody switches the television on, every so many hours. */
async function start(times: number, everyHours: number): Promise<void> {
  for (let left = times; left > 0; left -= 1) {
    await hurried.pass(everyHours);
    closeIptvState();
    state = await openIptvState();
    await hurried.pass(0);
  }
}

async function storedTitles(channelKey: string): Promise<string[]> {
  const rows = await (await getEpgDatabase()).all<{ title: string }>(
    'SELECT title FROM epg_programs WHERE provider_id = ? AND channel_key = ?',
    [profile.id, channelKey],
  );
  return rows.map(({ title }) => title);
}

test('while one guide address is dead, the others are loaded once a day, however often the app starts', async () => {
  await start(40, 0.5);
  const [others, dead] = asked();
  expect(others).toBe(1);
  expect(dead).toBeLessThan(14);
  await start(10, 2.5);
  expect(asked()[0]).toBe(2);

  // Whoever asks for a refresh gets all of it.
  const [, before] = asked();
  await state.loadProfile(profile, true);
  expect(asked()).toEqual([3, before! + 1]);
});

test('a guide address that is well again gives its guide by itself, beside those that are there', async () => {
  await start(3, 1);
  const time = (ms: number) => new Date(ms).toISOString().replace(/\D/g, '').slice(0, 14);
  const times = `start="${time(Date.now())}" stop="${time(Date.now() + 9 * HOUR)}"`;
  const body = `<tv><programme ${times} channel="one"><title>Back</title></programme></tv>`;
  server.misbehave({ match: 'dead.xml', body });
  await start(4, 1);
  expect(await storedTitles('one')).toEqual(['Back']);
  expect((await storedTitles(server.catalogue.channel(0).tvgId)).length).toBeGreaterThan(10);
  const [others, back] = asked();
  expect(others).toBe(1);
  await start(10, 1);
  expect(asked()).toEqual([1, back]);
});

test('a guide that lasts for a day comes again by itself where the library is refreshed every second day', async () => {
  const portals = await startProviderServer({
    // Today's panel has no guide as a whole.
    portal: 'old panel',
    size: { channels: 20, movies: 0, series: 0 },
    now: () => Date.now(),
  });
  onTestFinished(() => portals.close());
  await AsyncStorage.setItem(PLAYLIST_UPDATE_INTERVAL_STORAGE_KEY, '48');
  const portal: ProviderProfile = { id: 'p', name: 'Portal', type: 'stalker', ...portals.accounts.stalker };
  await state.profiles.addProfile(portal);
  await state.loadProfile(portal);
  await hurried.pass(34);
  expect(await hasProviderGuide('p')).toBe(true);
  expect(portals.requests.filter(({ path }) => path.includes('get_epg_info'))).toHaveLength(2);
});
