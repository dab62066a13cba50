import { afterAll, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { type ProviderServer, startProviderServer } from '../../../tests/provider/startProviderServer';
import type { ProviderProfile } from '../../core/providerProfile';
import { querySeries } from '../../library/catalogue/catalogueReads';
import { loadM3ULibrary } from '../../providers/m3u/loadM3ULibrary';
import { clearProviderSeriesMetadataCache } from '../../providers/series/seriesDetailsCache';
import { ProviderDataActions } from './ProviderDataActions';

let server: ProviderServer;
let profiles: ProviderProfile[];
let actions: ProviderDataActions;
let seriesId: string;
let movieId: string;

beforeAll(async () => {
  server = await startProviderServer({ size: { channels: 10, movies: 10, series: 6 } });
  const { accounts, catalogue } = server;
  const device = { deviceId: 'a', deviceId2: 'b', serialNumber: 'c' };
  profiles = [
    { id: 'xtream', name: 'X', type: 'xtream', ...accounts.xtream },
    { id: 'linkvane', name: 'L', type: 'linkvane', ...accounts.linkvane },
    { id: 'stalker', name: 'S', type: 'stalker', ...accounts.stalker, ...device },
    { id: 'm3u', name: 'M', type: 'm3u', ...accounts.m3u },
  ];
  actions = new ProviderDataActions({ getProfiles: () => profiles, getCurrentProfile: () => null });
  seriesId = String(catalogue.series(0).id);
  movieId = String(catalogue.movie(0).id);
});
afterAll(() => server.close());
beforeEach(async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {});
  server.behave();
  await clearProviderSeriesMetadataCache();
  server.requests.length = 0;
});

test.each([
  ['xtream', 'full'],
  // Its episodes play by addresses of their own, which this server does not name.
  ['linkvane', 'partial'],
  ['stalker', 'full'],
])('%s is asked once for the seasons of a series', async (id, completeness) => {
  const key = `${id}:series:${seriesId}`;
  // The key knows its provider better than the caller.
  const answers = await Promise.all([
    actions.getSeriesDetails(key, 'm3u'),
    actions.getSeriesDetails(seriesId, id),
  ]);
  expect(answers[0]).toMatchObject({ source: `${id}-api`, completeness, stale: false });
  expect(answers[1]).toEqual(answers[0]);
  await actions.getSeriesDetails(key);
  const questions = server.requests.filter(({ path }) => path.includes(seriesId));
  // The original portal lists the episodes of each season.
  const isBySeason = id === 'stalker' && server.portal.kind === 'original portal';
  expect(questions).toHaveLength(isBySeason ? 2 + server.catalogue.series(0).seasons.length : 1);
});

test('whoever passes the series of a portal takes it from no other television, and whoever opens one does', async () => {
  const { portal } = server;
  await actions.getSeriesDetails(seriesId, 'stalker');
  await clearProviderSeriesMetadataCache();
  portal.signInElsewhere();
  server.requests.length = 0;
  const pass = () => actions.getSeriesDetails(seriesId, 'stalker', { turn: 'later' }).catch(() => {});
  await pass();
  expect(server.requests.some(({ path }) => path.includes('handshake'))).toBe(false);
  await clearProviderSeriesMetadataCache();
  portal.signInElsewhere();
  void pass();
  expect(await actions.getSeriesDetails(seriesId, 'stalker')).toMatchObject({ completeness: 'full' });
});

test('whoever opens a series does not wait for the question of somebody who has only passed it', async () => {
  server.misbehave({ match: 'get_series_info', silent: true, times: 1 });
  void actions.getSeriesDetails(seriesId, 'xtream', { turn: 'later' }).catch(() => {});
  await expect.poll(() => server.requests.length).toBe(1);
  expect(await actions.getSeriesDetails(seriesId, 'xtream')).toMatchObject({ completeness: 'full' });
}, 10_000);

test('a playlist brings its seasons along', async () => {
  const playlist = profiles.at(-1)!;
  await loadM3ULibrary(playlist);
  const [series] = await querySeries('m3u', { includeAdult: true });
  server.requests.length = 0;
  expect(await actions.getSeriesDetails(series!.id, 'm3u')).toMatchObject({ completeness: 'full' });
  expect(await actions.getSeriesDetails('unknown', 'm3u')).toBeNull();
  expect(await actions.getVodInfo(movieId, 'm3u')).toBeNull();
  expect(server.requests).toEqual([]);
});

test('a failing provider leaves what is known of a series', async () => {
  const known = await actions.getSeriesDetails(seriesId, 'xtream');
  server.misbehave({ match: 'get_series_info', status: 404 });
  const refresh = { forceRefresh: true };
  expect(await actions.getSeriesDetails(seriesId, 'xtream', refresh)).toEqual({ ...known, stale: true });
  expect(await actions.getSeriesDetails('1', 'xtream')).toBeNull();
  server.behave();
  server.setAccountStatus('Expired');
  expect(await actions.getSeriesDetails(seriesId, 'xtream', refresh)).toEqual({ ...known, stale: true });
  server.setAccountStatus('Active');
  Object.assign(profiles[2]!, { deviceId: undefined });
  await expect(actions.getSeriesDetails(seriesId, 'stalker')).rejects.toThrow('stalker credentials required');
});

test('film details come as the provider gives them, and failures as none', async () => {
  for (const id of ['xtream', 'linkvane']) {
    expect(await actions.getVodInfo(movieId, id)).toHaveProperty('info');
  }
  server.misbehave({ match: 'get_vod_info', body: '<html>' });
  expect(await actions.getVodInfo(movieId, 'xtream')).toBeNull();
  expect(vi.mocked(console.error).mock.calls.flat().join()).not.toContain('blue');
  expect(await actions.getVodInfo(movieId)).toBeNull();
  profiles.push({ id: 'bare', name: 'B', type: 'xtream' });
  await expect(actions.getVodInfo(movieId, 'bare')).rejects.toThrow('Server URL is missing from profile');
});
