import { readdir } from 'node:fs/promises';
import { afterAll, afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { type ProviderServer, startProviderServer } from '../../../tests/provider/startProviderServer';
import { MEDIUM_PROVIDER_FETCH_TIMEOUT_MS } from '../../core/http/fetchWithProxy';
import { translationService } from '../../core/i18n/translationService';
import type { ProviderProfile } from '../../core/providerProfile';
import {
  clearProviderLibraryDatabase,
  getProviderLibraryCounts,
  listCategories,
  queryChannels,
  queryMovies,
} from '../../library/catalogue/providerLibrary';
import { clock } from '../../native/clock';
import { fileStore } from '../../native/fileStore';
import { httpClient } from '../../native/httpClient';
import type { LibraryLoadProgress } from '../libraryLoadTypes';
import { loadXtreamLibrary, type XtreamLoadOptions } from './loadXtreamLibrary';

vi.mock('../../library/catalogue/providerLibrary', async (importOriginal) => {
  const library = await importOriginal<typeof import('../../library/catalogue/providerLibrary')>();
  return { ...library, getProviderLibraryCounts: vi.fn(library.getProviderLibraryCounts) };
});

const SIZE = { channels: 60, movies: 40, series: 12 };

let server: ProviderServer;
let profile: ProviderProfile;
beforeAll(async () => {
  server = await startProviderServer({ size: SIZE });
  profile = { id: 'home', name: 'Home', type: 'xtream', ...server.accounts.xtream };
});
afterAll(() => server.close());
// Lists hold logins: none may outlive its load.
afterEach(async () => {
  const folder = new URL('xtream-json-imports/', (await fileStore.cacheDirectory()) ?? undefined);
  expect(await readdir(folder).catch(() => [])).toEqual([]);
});
beforeEach(async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {});
  vi.spyOn(console, 'warn').mockImplementation(() => {});
  server.behave();
  server.requests.length = 0;
  await clearProviderLibraryDatabase();
});

const load = (options: Partial<XtreamLoadOptions> = {}) => loadXtreamLibrary({ profile, ...options });
const failure = (options?: Partial<XtreamLoadOptions>) =>
  load(options).then(String, (error: Error) => error.message);
const asked = () =>
  server.requests.map(({ method, path }) => `${method} ${path.split('&').slice(2).join('&')}`);

test('the first load stores all sections, the next one asks for nothing', async () => {
  const progress: LibraryLoadProgress[] = [];
  const result = await load({ onProgress: (each) => progress.push(each) });
  expect(result).toMatchObject({
    counts: SIZE,
    providerInfo: { channelsCount: 60, maxConnections: '2' },
    loadedFromCache: false,
    importedToDatabase: true,
  });
  expect(result.sectionErrors).toBeUndefined();
  const values = progress.map((each) => each.progress);
  expect(values).toEqual([...values].sort((a, b) => a - b));
  expect(progress.at(-1)).toMatchObject({ progress: 0.47, detailKey: 'libraryLoad.xtreamParseWithTotal' });
  const texts = progress.map(
    (each) => each.detailKey && translationService.t(each.detailKey, each.detailParams),
  );
  expect(texts.filter((text) => text?.includes('{{'))).toEqual([]);

  server.requests.length = 0;
  expect(await load()).toMatchObject({ counts: SIZE, loadedFromCache: true, importedToDatabase: true });
  expect(asked()).toEqual([]);
});

test('a stored library that cannot be read is loaded anew', async () => {
  await load();
  vi.mocked(getProviderLibraryCounts).mockRejectedValueOnce(new Error('busy'));
  expect(await load()).toMatchObject({ counts: SIZE, loadedFromCache: false, importedToDatabase: true });
});

test('a category number means another category in each section', async () => {
  await load();
  // "XXX" has the number 13 among the channels; the movies have an adult category of their own.
  const adult = server.catalogue.liveCategories.at(-1)!;
  const named = (await listCategories('home', 'live')).find((category) => category.categoryId === adult.id);
  expect(named).toMatchObject({ name: 'XXX', isAdult: true });
  const [channels, movies] = await Promise.all([
    queryChannels('home', { limit: 100, includeAdult: true }),
    queryMovies('home', { limit: 100, includeAdult: true }),
  ]);
  for (const { id, group, isAdult } of channels) {
    const { category } = server.catalogue.channel(Number(id) - 1001);
    expect([group, isAdult]).toEqual([category.name, category.isAdult]);
  }
  for (const { id, group, isAdult } of movies) {
    const { category } = server.catalogue.movie(Number(id) - 500_001);
    expect([group, isAdult]).toEqual([category.name, category.isAdult]);
  }
});

test('lists of unknown length come by category, or through a file when the server ignores the filter', async () => {
  server.misbehave({ match: 'action=get_', method: 'HEAD', withoutLength: true });
  expect(await load()).toMatchObject({ counts: SIZE });
  expect(asked()).toContain('GET action=get_vod_streams&category_id=1');
  expect(asked()).not.toContain('GET action=get_vod_streams');

  server.requests.length = 0;
  const whole = await (
    await fetch(`${server.origin}/player_api.php?username=anna&password=blue+kettle&action=get_vod_streams`)
  ).text();
  server.misbehave({ match: 'get_vod_streams&category_id', body: whole });
  expect(await load({ forceUpdate: true })).toMatchObject({ counts: SIZE });
  expect(asked()).toContain('GET action=get_vod_streams');
});

test('a list that is longer than its server says is read as the long list that it is', async () => {
  const tooLongToParseAtOnce = 24 * 1024 * 1024 + 1;
  server.misbehave(
    { match: 'action=get_', method: 'HEAD', status: 200, headers: { 'Content-Length': '20' } },
    { match: 'get_vod_streams', method: 'GET', padTo: tooLongToParseAtOnce },
  );
  expect(await load()).toMatchObject({ counts: SIZE });
  expect(asked().filter((request) => request === 'GET action=get_vod_streams')).toHaveLength(2);
});

test('a server has as long as it takes to write a list', async () => {
  const { setTimer } = clock;
  const limits = vi.spyOn(clock, 'setTimer');
  limits.mockImplementation((run, ms) => setTimer(run, ms === MEDIUM_PROVIDER_FETCH_TIMEOUT_MS ? 300 : ms));
  server.misbehave({ match: 'get_vod_streams', method: 'GET', delayMs: 1000 });
  expect(await load()).toMatchObject({ counts: SIZE });
  limits.mockRestore();
  expect(asked().filter((request) => request === 'GET action=get_vod_streams')).toHaveLength(1);
});

test('channels made by the server itself and radio play like all others', async () => {
  const kinds = ['live', 'created_live', 'radio_streams', 'm3u8'];
  server.misbehave({
    match: 'get_live_streams',
    method: 'GET',
    change(channels) {
      for (const [index, kind] of kinds.entries()) channels[index].stream_type = kind;
    },
  });
  await load();
  const channels = await queryChannels('home', { limit: kinds.length, includeAdult: true });
  expect(channels.map(({ url }) => url.split('.').at(-1))).toEqual(['ts', 'ts', 'ts', 'm3u8']);
});

test('radio can be found where its categories are in no list', async () => {
  server.misbehave({
    match: 'get_live_streams',
    method: 'GET',
    change([one, other]) {
      Object.assign(one, { stream_type: 'radio_streams', category_id: '998' });
      Object.assign(other, { stream_type: 'radio_streams', category_id: '999' });
    },
  });
  await load();
  const radio = (await listCategories('home', 'live')).filter(({ name }) => name === 'Radio');
  expect(radio).toEqual([expect.objectContaining({ count: 2 })]);
});

test('channels play where a server counts its formats instead of naming them', async () => {
  server.misbehave({
    match: 'player_api',
    times: 1,
    change: ({ user_info: account }) => Object.assign(account, { allowed_output_formats: [0, '1'] }),
  });
  await load();
  const [channel] = await queryChannels('home', { limit: 1, includeAdult: true });
  expect(channel?.url).toMatch(/\.ts$/);
});

test('one bad section leaves its stored items and does not hold up the others', async () => {
  await load();
  server.setCatalogue({ channels: 70, movies: 50, series: 15 });
  server.misbehave({ match: 'get_vod_streams', method: 'GET', body: '[{"name":"no id"}]' });
  const result = await load({ forceUpdate: true });
  server.setCatalogue(SIZE);
  expect(result).toMatchObject({
    counts: { channels: 70, movies: 40, series: 15 },
    sectionErrors: { vod: 'Xtream movie item has no stable remote ID' },
    importedToDatabase: true,
  });
});

test.each([
  ['a list cut in the middle', { match: 'get_live_streams', method: 'GET', truncateAfter: 5000 }],
  [
    'an error page in place of a list',
    { match: 'get_live_streams', method: 'GET', body: '<html>502</html>' },
  ],
  ['no list at all', { match: 'get_live_streams', method: 'GET', body: '' }],
  [
    'a message in place of a list',
    { match: 'get_live_streams', method: 'GET', body: '{"error":"Too many requests"}' },
  ],
])('%s keeps the channels that were there', async (_, fault) => {
  await load();
  for (const ofKnownLength of [true, false]) {
    server.behave();
    if (!ofKnownLength) server.misbehave({ match: 'get_live_streams', method: 'HEAD', withoutLength: true });
    server.misbehave(fault);
    // The library gives in to a list without items when it comes a second time.
    for (const _refresh of [1, 2]) {
      const result = await load({ forceUpdate: true });
      expect(result.counts).toEqual(SIZE);
      expect(Object.keys(result.sectionErrors ?? {})).toEqual(['live']);
    }
  }
});

test('a message in place of one category leads to the whole list, and the forms of an empty list stay what they are', async () => {
  server.misbehave(
    { match: 'action=get_', method: 'HEAD', withoutLength: true },
    { match: 'get_vod_streams&category_id=2', body: '{"error":"Too many requests"}' },
    { match: 'get_series&category_id', body: '{}' },
    { match: 'get_live_streams', body: 'null' },
  );
  const result = await load();
  expect(result).toMatchObject({ counts: { channels: 0, movies: 40, series: 0 }, importedToDatabase: true });
  expect(result.sectionErrors).toBeUndefined();
  expect(asked()).toContain('GET action=get_vod_streams');
});

test('once a category has failed the server is not kept busy with the others', async () => {
  server.misbehave(
    { match: 'action=get_', method: 'HEAD', withoutLength: true },
    { match: 'get_vod_streams&category_id=2', body: '{"error":"Too many requests"}' },
    { match: 'get_vod_streams&category_id=3', silent: true },
  );
  const request = vi.spyOn(httpClient, 'request');
  expect(await load()).toMatchObject({ counts: SIZE });
  const silent = request.mock.calls.filter(([url]) => url.endsWith('get_vod_streams&category_id=3'));
  expect(silent.map(([, options]) => options?.signal?.aborted)).toEqual([true]);
});

test('a channel whose category is not listed does not take one of the movies', async () => {
  const { id } = server.catalogue.movieCategories[1]!;
  server.misbehave({
    match: 'get_live_categories',
    change: (list) =>
      list.splice(0, list.length, ...list.filter((each: { category_id: string }) => each.category_id !== id)),
  });
  await load();
  const channels = await queryChannels('home', { limit: 100, includeAdult: true });
  const groups = channels.filter(({ categoryId }) => categoryId === id).map(({ group }) => group);
  expect(new Set(groups)).toEqual(new Set(['Live-TV']));
});

test.each([401, 403, 429, 500, 404])(
  'categories that are answered with %i concern their section alone',
  async (status) => {
    await load();
    server.misbehave({ match: 'get_live_categories', status, body: '{"error":"no"}' });
    const result = await load({ forceUpdate: true });
    expect(result).toMatchObject({ counts: SIZE, importedToDatabase: true });
    expect(result.sectionErrors).toEqual(status === 404 ? undefined : { live: `Server error: ${status}` });
    const channels = await queryChannels('home', { limit: 100, includeAdult: true });
    expect(channels.some(({ isAdult }) => isAdult)).toBe(status !== 404);
  },
);

test('without its server the stored library is the answer, and a refused account is not', async () => {
  expect(await failure({ profile: { ...profile, url: 'http://127.0.0.1:1' } })).toMatch(
    /^Connection to the server failed/,
  );
  await load();
  const away = { ...profile, url: 'http://127.0.0.1:1' };
  expect(await load({ profile: away, forceUpdate: true })).toMatchObject({
    counts: SIZE,
    loadedFromCache: true,
    importedToDatabase: false,
    sectionErrors: { live: expect.any(String), vod: expect.any(String), series: expect.any(String) },
  });
  const refused = { ...profile, password: 'wrong' };
  server.misbehave({ match: 'password=wrong', body: '{"user_info":{"auth":0}}' });
  expect(await failure({ profile: refused, forceUpdate: true })).toMatch(/^Authentication failed/);
});

test('a sign-in and a list of categories without an end are given up', async () => {
  const endless = 9 * 1024 * 1024;
  await load();
  server.misbehave({ match: 'action=get_live_categories', padTo: endless });
  expect((await load({ forceUpdate: true })).sectionErrors).toEqual({
    live: 'The reply of the server is too large',
  });
  server.misbehave({ match: 'username=', padTo: endless });
  expect(await load({ forceUpdate: true })).toMatchObject({ counts: SIZE, loadedFromCache: true });
});

test('a list that would fill the disk is not downloaded', async () => {
  await load();
  server.misbehave(
    { match: 'get_live_streams', method: 'HEAD', withoutLength: true },
    { match: 'get_live_streams', status: 200, headers: { 'Content-Length': String(2 ** 30 + 1) }, body: '[' },
  );
  expect(await load({ forceUpdate: true })).toMatchObject({
    counts: SIZE,
    sectionErrors: { live: 'Xtream list exceeds the byte limit' },
  });
});

test('a server that does not answer the question for the size of a list is asked once', async () => {
  server.misbehave({ match: 'action=get_', method: 'HEAD', hangUp: true });
  expect(await load()).toMatchObject({ counts: SIZE });
  const questions = asked().filter((request) => request.startsWith('HEAD'));
  expect(new Set(questions)).toEqual(new Set(['HEAD action=get_live_streams']));
});

test('a load that was overtaken publishes nothing', async () => {
  const result = await load({ shouldWriteCache: () => false });
  expect(result).toMatchObject({ counts: SIZE, loadedFromCache: false });
  expect(result.importedToDatabase).toBeUndefined();
  expect(await queryChannels('home', {})).toEqual([]);
});

test('no password reaches the log', async () => {
  const printed = vi.spyOn(console, 'error').mockImplementation(() => {});
  await failure({ profile: { ...profile, url: 'http://127.0.0.1:1', password: 's3cret' } });
  expect(printed).toHaveBeenCalled();
  expect(
    JSON.stringify(printed.mock.calls, (_, value) =>
      value instanceof Error ? [value.message, value.stack, { ...value }] : value,
    ),
  ).not.toContain('s3cret');
});
