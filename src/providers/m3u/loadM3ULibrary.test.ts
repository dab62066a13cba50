import { readdir } from 'node:fs/promises';
import { afterAll, afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { type ProviderServer, startProviderServer } from '../../../tests/provider/startProviderServer';
import type { ProviderProfile } from '../../core/providerProfile';
import {
  beginProviderLibraryImport,
  clearProviderLibraryDatabase,
  getSeriesById,
  queryChannels,
  queryMovies,
  querySeries,
} from '../../library/catalogue/providerLibrary';
import type { M3UIdentityAlias } from '../../library/libraryTypes';
import { fileStore } from '../../native/fileStore';
import { loadFailureOf } from '../loadFailure';
import { loadM3ULibrary, type M3ULoadOptions } from './loadM3ULibrary';

const SIZE = { channels: 60, movies: 40, series: 12 };
const EMPTY = 'The M3U file is valid but contains no media.';
const DOWNLOAD = 'Unable to download the list. Check your connection or the URL.';

let server: ProviderServer;
let profile: ProviderProfile;
beforeAll(async () => {
  server = await startProviderServer({ size: SIZE });
  profile = { id: 'list', name: 'List', type: 'm3u', url: `${server.accounts.m3u.url}/` };
});
afterAll(() => server.close());
beforeEach(async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {});
  server.behave();
  server.requests.length = 0;
  await clearProviderLibraryDatabase();
});

// Playlists hold logins: none may outlive its load.
afterEach(async () => {
  const folder = new URL('m3u-imports/', (await fileStore.cacheDirectory()) ?? undefined);
  expect(await readdir(folder)).toEqual([]);
});

const load = async (options: M3ULoadOptions = {}) => {
  const result = await loadM3ULibrary(profile, options);
  if (!result) throw new Error('no result');
  return result;
};
const failure = () => load().then(String, (error: Error) => error.message);
const servePlaylist = (body: string) => server.misbehave({ match: '/playlist.m3u', body });

test('a playlist is stored once and asked for again only on demand', async () => {
  expect(await load()).toMatchObject({
    counts: SIZE,
    importedToDatabase: true,
    loadedFromCache: false,
    sectionErrors: {},
  });
  const [series] = await querySeries('list', { limit: 1 });
  expect(series?.name).toBeTruthy();
  expect(server.requests.map((request) => request.path)).toEqual(['/playlist.m3u']);

  expect(await load()).toMatchObject({ counts: SIZE, importedToDatabase: true, loadedFromCache: true });
  expect(server.requests).toHaveLength(1);
  await load({ forceUpdate: true });
  expect(server.requests.at(-1)?.headers['cache-control']).toBe('no-cache');
});

test.each([
  ['a server error', { status: 500, body: 'oops' }, DOWNLOAD],
  ['a connection that breaks', { breakAfter: 3000 }, DOWNLOAD],
  ['a web page', { body: '<html><body>Please sign in</body></html>' }, EMPTY],
  ['addresses that no player here opens', { body: '#EXTM3U\n#EXTINF:-1,x\nrtmp://h/x\n' }, EMPTY],
  ['a line without end', { body: `#EXTINF:-1 ${'a'.repeat(1_100_000)}` }, 'M3U format error'],
])('%s fails with its text, and keeps a stored library', async (_, fault, message) => {
  server.misbehave({ match: '/playlist.m3u', times: 1, ...fault });
  expect(await failure()).toBe(message);
  await load();
  server.misbehave({ match: '/playlist.m3u', ...fault });
  expect(await load({ forceUpdate: true })).toMatchObject({
    counts: SIZE,
    loadedFromCache: true,
    importedToDatabase: false,
    failure: 'refused',
    sectionErrors: { live: message, movie: message, series: message },
  });
});

test('a list that is announced as too large is not downloaded', async () => {
  server.misbehave({
    match: '/playlist.m3u',
    status: 200,
    headers: { 'Content-Length': '134217729' },
    body: '#EXTM3U\n',
  });
  expect(await failure()).toBe(DOWNLOAD);
});

test.each(['old', 'new'] as const)('the playlist of an account at the %s panel is whole', async (panel) => {
  const provider = await startProviderServer({ size: SIZE, panel });
  const link = { ...profile, url: provider.accounts.link.url };
  expect(await loadM3ULibrary(link)).toMatchObject({ counts: SIZE, sectionErrors: {} });
  expect(await loadM3ULibrary(link)).toMatchObject({ counts: SIZE, loadedFromCache: true });
  await provider.close();
});

test('an account that has run out is no lost connection', async () => {
  const link = { ...profile, url: server.accounts.link.url };
  expect(await loadM3ULibrary(link)).toMatchObject({ counts: SIZE, importedToDatabase: true });
  await clearProviderLibraryDatabase();
  server.setAccountStatus('Expired');
  await expect(loadM3ULibrary(link)).rejects.toThrow(/may have expired/);
  server.setAccountStatus('Active');
});

test('the playlist of an account is known by an address without a query, too', async () => {
  const panel = await startProviderServer({ size: SIZE, panel: 'new' });
  const { username, password } = panel.accounts.xtream;
  const path = `/playlist/${username}/${encodeURIComponent(password)}/m3u_plus`;
  const link = { ...profile, url: panel.origin + path };
  // It breaks off within the address of the last episode.
  panel.misbehave({ match: path, truncateAfter: (await (await fetch(link.url)).text()).length - 3 });
  expect(Object.keys((await loadM3ULibrary(link))?.sectionErrors ?? {})).toEqual(['live', 'movie', 'series']);
  panel.setAccountStatus('Expired');
  panel.behave();
  await clearProviderLibraryDatabase();
  await expect(loadM3ULibrary(link)).rejects.toThrow(/may have expired/);
  await panel.close();
});

test('a server that keeps silent has three minutes for its list', async () => {
  server.misbehave({ match: '/playlist.m3u', silent: true });
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  try {
    let outcome: unknown = 'none yet';
    const loading = load().catch((error) => {
      outcome = error;
    });
    await vi.waitUntil(() => server.requests.length > 0, { interval: 1 });
    vi.advanceTimersByTime(179_000);
    expect(outcome).toBe('none yet');
    vi.advanceTimersByTime(1000);
    await loading;
    expect(outcome).toMatchObject({ message: DOWNLOAD });
    // The house may be without internet.
    expect(loadFailureOf(outcome)).toBe('unanswered');
  } finally {
    vi.useRealTimers();
  }
});

test('a playlist that has lost its channels does not take them from the library', async () => {
  await load();
  const films = Array.from(
    { length: 50 },
    (_, id) => `#EXTINF:-1,Film ${id}\nhttp://tv.example/movie/${id}.mp4\n`,
  );
  servePlaylist(films.join(''));
  const result = await load({ forceUpdate: true });
  expect(result).toMatchObject({
    counts: { channels: 60, movies: 50, series: 12 },
    importedToDatabase: true,
  });
  expect(Object.keys(result.sectionErrors ?? {})).toEqual(['live', 'series']);
});

test('a playlist that breaks off takes nothing away, and its rest is asked for with the next load', async () => {
  const playlist = await (await fetch(server.accounts.m3u.url)).text();
  const firstEpisode = playlist.lastIndexOf('#EXTINF', playlist.indexOf('/series/'));
  const brokenOff = playlist.slice(0, firstEpisode + 20);
  servePlaylist(brokenOff);
  // Something is better than nothing.
  const part = await load();
  expect(part).toMatchObject({ counts: { channels: 60, movies: 40, series: 0 }, importedToDatabase: true });
  expect(Object.keys(part.sectionErrors ?? {})).toContain('movie');
  server.behave();
  expect(await load()).toMatchObject({ counts: SIZE, loadedFromCache: false, sectionErrors: {} });

  const body = playlist.slice(0, playlist.lastIndexOf('#EXTINF', playlist.length / 4) + 20);
  // A file that its server is just writing has a length as well.
  for (const headers of [undefined, { 'Content-Length': `${Buffer.byteLength(body)}` }]) {
    server.misbehave({ match: '/playlist.m3u', body, headers });
    const worse = await load({ forceUpdate: true });
    expect(worse).toMatchObject({ counts: SIZE });
    expect(Object.keys(worse.sectionErrors ?? {})).toEqual(['live', 'movie', 'series']);
    server.behave();
  }
  expect(await load()).toMatchObject({ counts: SIZE, loadedFromCache: false, sectionErrors: {} });
  expect(await load()).toMatchObject({ counts: SIZE, loadedFromCache: true });
});

test('a playlist whose last line is odd is whole when it ends so again', async () => {
  servePlaylist(`${entry('', 'One', 'ch/1')}#EXTINF:-1,The end`);
  expect(Object.keys((await load()).sectionErrors ?? {})).toEqual(['live']);
  expect(await load()).toMatchObject({ loadedFromCache: false, sectionErrors: {} });
  expect(await load()).toMatchObject({ loadedFromCache: true });
});

test('a load that is stopped leaves the library as it is', async () => {
  await load();
  const controller = new AbortController();
  server.misbehave({ match: '/playlist.m3u', silent: true });
  const loading = load({ forceUpdate: true, signal: controller.signal });
  await expect.poll(() => server.requests.length).toBe(2);
  controller.abort();
  expect(await loading).toMatchObject({ counts: SIZE, loadedFromCache: true, importedToDatabase: false });
});

const entry = (id: string, name: string, path: string) =>
  `#EXTINF:-1 tvg-id="${id}" group-title="News",${name}\nhttp://tv.example/${path}\n`;

test('favourites can follow channels whose name or address changed', async () => {
  const aliases: M3UIdentityAlias[] = [];
  const onIdentityMigration = async (found: M3UIdentityAlias[]) => aliases.push(...found);
  const ids = async () => {
    const channels = await queryChannels('list', { limit: 10 });
    return channels.map(({ id }) => id);
  };
  servePlaylist(entry('', 'One', 'ch/1') + entry('', 'Two', 'ch/2') + entry('', 'Three', 'ch/3'));
  await load({ onIdentityMigration });
  const before = await ids();
  expect(aliases).toEqual([]);

  server.behave();
  servePlaylist(entry('', 'One HD', 'ch/1') + entry('', 'Two', 'moved/2') + entry('', 'Three', 'ch/3'));
  await load({ forceUpdate: true, onIdentityMigration });
  const after = await ids();
  expect(after[2]).toBe(before[2]);
  const alias = (index: number) => ({
    providerId: 'list',
    section: 'live',
    oldItemId: before[index],
    newItemId: after[index],
  });
  expect(aliases).toEqual([alias(0), alias(1)]);
});

test('they can follow films, series and episodes, too', async () => {
  const aliases: M3UIdentityAlias[] = [];
  const onIdentityMigration = async (found: M3UIdentityAlias[]) => aliases.push(...found);
  const loadNamed = async (film: string, show: string) => {
    server.behave();
    servePlaylist(
      entry('', film, 'movie/a/b/1.mp4') +
        entry('', `${show} S01E01`, 'series/a/b/2.mp4') +
        entry('', `${show} S01E02`, 'series/a/b/3.mp4'),
    );
    await load({ forceUpdate: true, onIdentityMigration });
    const [movie] = await queryMovies('list', {});
    const [stored] = await querySeries('list', {});
    const series = await getSeriesById('list', stored!.id);
    const episodes = series!.seasons[0]!.episodes.map(({ id }) => id);
    return [['vod', movie!.id], ...[series!.id, ...episodes].map((id) => ['series', id])];
  };
  const before = await loadNamed('The Ferry', 'Harbour');
  const after = await loadNamed('The Ferry (2019)', 'The Harbour');
  const found = aliases.map(({ section, oldItemId, newItemId }) => [section, oldItemId, newItemId]);
  expect(found.sort()).toEqual(after.map(([section, id], index) => [section, before[index]![1], id]).sort());
});

test('they can follow from a library that was stored without an identity index, too', async () => {
  const session = await beginProviderLibraryImport('list', { section: 'live', sourceType: 'm3u' });
  const channel = (id: string, name: string, path: string) => ({
    id,
    name,
    url: `http://tv.example/${path}`,
    group: 'News',
    categoryId: 'News',
  });
  await session.insertChannelsBatch([
    channel('old-1', 'Other name', 'ch/1'),
    channel('old-2', 'Two', 'elsewhere'),
    channel('old-3', 'Twin', 'a'),
    channel('old-4', 'Twin', 'b'),
  ]);
  await session.commit();
  const aliases: M3UIdentityAlias[] = [];
  servePlaylist(entry('', 'One', 'ch/1') + entry('', 'Two', 'ch/2') + entry('', 'Twin', 'ch/3'));
  await load({
    forceUpdate: true,
    onIdentityMigration: async (found: M3UIdentityAlias[]) => aliases.push(...found),
  });
  const names = new Map((await queryChannels('list', {})).map(({ id, name }) => [id, name]));
  expect(aliases.map(({ oldItemId, newItemId }) => [oldItemId, names.get(newItemId)])).toEqual([
    ['old-1', 'One'],
    ['old-2', 'Two'],
  ]);
});

test('channels that share a "tvg-name" stand in the library by their own, and are the same as before', async () => {
  const named = (tvgName: string, name: string) =>
    `#EXTINF:-1 tvg-name="${tvgName}",${name}\nhttp://tv.example/${name}\n`;
  const onIdentityMigration = vi.fn();
  servePlaylist(named('TV1', 'Sport') + named('Two HD', 'Two'));
  await load({ onIdentityMigration });
  const before = await queryChannels('list', {});
  server.behave();
  servePlaylist(named('TV1', 'Sport') + named('Two HD', 'Two') + named('TV1', 'News'));
  await load({ forceUpdate: true, onIdentityMigration });
  const after = await queryChannels('list', {});
  expect(before.map(({ name }) => name)).toEqual(['TV1', 'Two HD']);
  expect(after.map(({ name }) => name)).toEqual(['Sport', 'Two HD', 'News']);
  expect(after.slice(0, 2).map(({ id }) => id)).toEqual(before.map(({ id }) => id));
  expect(onIdentityMigration).not.toHaveBeenCalled();
});

test('a load that was overtaken publishes nothing', async () => {
  expect(await load({ shouldPersist: () => false })).toMatchObject({ counts: SIZE, loadedFromCache: false });
  expect(await queryChannels('list', {})).toEqual([]);
});
