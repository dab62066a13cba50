/*
 * Runs the import loaders against a local provider server, with real script threads and the page's
 * own databases, and checks what is stored after loads that finish, are stopped or lose their
 * thread. The server, the threads and three profiles are set up once and shared; before each test
 * the server is told to behave and both databases are cleared. Closing the scripts plays the part
 * of a killed thread, after which the next load has to start another. Tests that need a fresh
 * thread or another idle time wrap the same threads in an ImportThread of their own.
 */
import { mkdtempSync, readdirSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { afterAll, beforeAll, beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { buildPageScripts } from '../../host/bundleForNode.mjs';
import { describeDevice } from '../../host/device/describeDevice';
import { Pace } from '../../host/http/Pace';
import { createScriptThreads } from '../../host/scripts/createScriptThreads';
import { commandOf } from '../../tests/provider/stalker/PortalLists';
import { type ProviderServer, startProviderServer } from '../../tests/provider/startProviderServer';
import type { ProviderProfile } from '../core/providerProfile';
import { listCategoryReadings } from '../library/catalogue/catalogueReads';
import {
  beginProviderLibraryImport,
  clearProviderLibraryDatabase,
  deleteProviderLibrary,
  getProviderLibraryCounts,
  initializeProviderLibraryDatabase,
  listCategories,
  queryChannels,
} from '../library/catalogue/providerLibrary';
import { clearEpgDatabase, deleteProviderEpg } from '../library/guide/deleteEpg';
import { getEpgDatabase } from '../library/guide/epgDatabase';
import { listImportTables, listSourceTables } from '../library/guide/epgSourceTables';
import { hasProviderEpgAfter } from '../library/guide/hasProviderEpgAfter';
import { clock } from '../native/clock';
import { fileStore } from '../native/fileStore';
import type { ScriptThreads } from '../native/scriptThreads';
import type { SqlDatabase } from '../native/sqlEngine';
import { resolveProviderPlaybackStream } from '../providers/stalker/resolveProviderPlaybackStream';
import { ImportThread } from './ImportThread';
import { type ImportLoaders, loadersOf } from './loaders';

// With spy, the module keeps its real functions and merely wraps them, so the tests use the real
// database until one of them makes a single opening fail.
vi.mock('../library/catalogue/providerLibraryDatabase', { spy: true });

const SIZE = { channels: 600, movies: 200, series: 12 };
const pageDirectory = mkdtempSync(join(tmpdir(), 'velmora-scripts-'));
const pace = new Pace();
/**
 * The spy still calls the real method, so requests keep their pace while they are counted.
 */
const awaitTurn = vi.spyOn(pace, 'awaitTurn');
let server: ProviderServer;
let scripts: ReturnType<typeof createScriptThreads>;
let threads: ScriptThreads;
let loaders: ImportLoaders;
let profiles: Record<'m3u' | 'xtream' | 'stalker', ProviderProfile>;

beforeAll(async () => {
  server = await startProviderServer({ size: SIZE });
  const { m3u, xtream, stalker } = server.accounts;
  const identity = { deviceId: 'a', deviceId2: 'b', serialNumber: 'c' };
  profiles = {
    m3u: { id: 'list', name: 'List', type: 'm3u', ...m3u },
    xtream: { id: 'codes', name: 'Codes', type: 'xtream', ...xtream },
    stalker: { id: 'portal', name: 'Portal', type: 'stalker', ...stalker, ...identity },
  };
  await buildPageScripts(pageDirectory);
  // The threads get the parent of the page's cache directory as their data directory. Both sides
  // must work on the same files, or the page would not find what a thread has written.
  const cache = (await fileStore.cacheDirectory()) ?? '';
  scripts = createScriptThreads({
    dataDirectory: dirname(fileURLToPath(cache)),
    device: describeDevice('tv', 'en', { views: {} }),
    scriptDirectory: () => join(pageDirectory, 'scripts'),
    databases: { reportDamage: async () => {} },
    turns: pace,
  });
  threads = { start: async (name) => (await scripts.start(name)).client() };
  loaders = loadersOf(new ImportThread(threads));
});
// Threads go first, since they may still be talking to the server and were started from the
// scripts in the directory that is removed last.
afterAll(async () => {
  await scripts.close();
  await server.close();
  rmSync(pageDirectory, { recursive: true });
});
beforeEach(async () => {
  server.behave();
  await clearProviderLibraryDatabase();
  await clearEpgDatabase(await getEpgDatabase());
});

test('every kind of library, and its guide, comes in through the thread', async () => {
  const onProgress = vi.fn();
  const aliases = vi.fn();
  const loaded = { counts: SIZE, importedToDatabase: true, loadedFromCache: false };
  const { m3u, xtream, stalker } = profiles;
  expect(await loaders.loadM3ULibrary(m3u, { onIdentityMigration: aliases })).toMatchObject(loaded);
  expect(await loaders.loadXtreamLibrary({ profile: xtream, onProgress })).toMatchObject(loaded);
  expect(await loaders.loadStalkerLibrary(stalker, { onProgress })).toMatchObject(loaded);
  expect(onProgress).toHaveBeenCalledWith(expect.objectContaining({ progress: expect.any(Number) }));
  // Servers count what all threads ask.
  const questions = server.requests.filter(
    ({ method, path }) => method === 'GET' && path.startsWith('/player_api.php'),
  );
  // One turn for each question to the player API: the pace is handed to the threads from here, so
  // the number holds across them.
  expect(awaitTurn).toHaveBeenCalledTimes(questions.length);
  for (const { id } of Object.values(profiles)) expect(await getProviderLibraryCounts(id)).toEqual(SIZE);

  const guide = await loaders.loadIptvEpg({ profile: xtream, channels: [] });
  expect(guide).toMatchObject({ status: 'loaded', published: true });
  expect(await hasProviderEpgAfter(await getEpgDatabase(), 'codes', Date.now())).toBe(true);
});

// The address stays the same while the name changes from One to One HD, which gives the channel a
// new id. The alias from the old id to the new one has to reach the page although the load itself
// ends with an error.
test('favourites follow channels that were published before the rest of the load was stopped', async () => {
  const onIdentityMigration = vi.fn(async () => {});
  const load = async (name: string, signal?: AbortSignal) => {
    server.behave();
    server.misbehave({ match: '/playlist.m3u', body: `#EXTINF:-1,${name}\nhttp://tv.example/1\n` });
    const options = { forceUpdate: true, signal, onIdentityMigration };
    // A failed load resolves to its message, so the stopped one can be awaited later without an
    // unhandled rejection in between.
    return loaders.loadM3ULibrary(profiles.m3u, options).catch((error: Error) => error.message);
  };
  await load('One');
  const [before] = await queryChannels('list', {});
  const stop = new AbortController();
  const stopped = load('One HD', stop.signal);
  const db = await initializeProviderLibraryDatabase();
  // An alias row shows that the new channels are published. Stopping at that moment, while the
  // page holds the database, lands between this write and the thread's next one.
  const stopOncePublished = async (alone: SqlDatabase) => {
    if (await alone.first('SELECT 1 FROM provider_identity_aliases')) stop.abort(new Error('Somebody left'));
  };
  // It gets its turn after each write of the thread.
  while (!stop.signal.aborted) await db.exclusive(stopOncePublished);
  expect(await stopped).toBe('Somebody left');
  const [after] = await queryChannels('list', {});
  const alias = { providerId: 'list', section: 'live', oldItemId: before?.id, newItemId: after?.id };
  // Polled, because the news may arrive after the load has already been rejected. The brackets
  // read: one call, with one argument, a list of one alias.
  await expect.poll(() => onIdentityMigration.mock.calls).toEqual([[[alias]]]);
});

// The names stay and the host changes, so both entries get new ids on the second load. The first
// load has nothing older to compare with and must report nothing: two calls in total, one for each
// section.
test('favourites follow each section of a playlist once, also while the next ones are written', async () => {
  const onIdentityMigration = vi.fn(async (_changes: { section: string }[]) => {});
  const load = async (host: string) => {
    server.behave();
    const body = `#EXTINF:-1,One\nhttp://${host}/1\n#EXTINF:-1,Ferry\nhttp://${host}/movie/a/b/2.mkv\n`;
    server.misbehave({ match: '/playlist.m3u', body });
    return loaders.loadM3ULibrary(profiles.m3u, { forceUpdate: true, onIdentityMigration });
  };
  await load('a.example');
  await load('b.example');
  const sections = onIdentityMigration.mock.calls.map(([changes]) => changes.map(({ section }) => section));
  expect(sections).toEqual([['live'], ['vod']]);
});

async function stagedRows(): Promise<number> {
  const db = await initializeProviderLibraryDatabase();
  const tables = ['provider_staged_channels', 'provider_staged_movies', 'provider_import_categories'];
  const counts = tables.map((table) => `(SELECT count(*) FROM ${table})`).join(' + ');
  // A single query reads the three counts at the same moment. The -1 for no row at all keeps a
  // missing answer from passing as the 0 that the tests expect.
  return (await db.first<{ rows: number }>(`SELECT ${counts} AS rows`))?.rows ?? -1;
}

test('refreshes come to their end while somebody zaps and the portal forgets the device now and then', async () => {
  const { stalker } = profiles;
  server.misbehave({ match: '.php', delayMs: 5 });
  const forgetting = setInterval(() => server.portal.signInElsewhere(), 400);
  onTestFinished(() => clearInterval(forgetting));
  let isLoading = true;
  // Asks for one stream after another, from 1001 upwards, while the refreshes run in the thread.
  // It ends only when the flag falls, so the flag must be lowered before this promise is awaited.
  const zap = async () => {
    const { signal } = new AbortController();
    for (let id = 1001; isLoading; id += 1) {
      const command = commandOf(server.portal.kind, id);
      const locator = { source: 'stalker-api', section: 'live', remoteId: String(id), command } as const;
      const stream = { id: String(id), type: 'live', url: '', playbackLocator: locator };
      const { url } = await resolveProviderPlaybackStream({ stream, profile: stalker, signal });
      // It may have ended by now.
      expect(server.portal.streamAt(url) ?? id).toBe(id);
    }
  };
  const zapping = zap();
  for (let refresh = 0; refresh < 2; refresh += 1) {
    const loaded = await loaders.loadStalkerLibrary(stalker, { forceUpdate: true });
    expect([loaded?.importedToDatabase, loaded?.sectionErrors]).toEqual([true, {}]);
  }
  isLoading = false;
  await zapping;
  // A channel starts with the session that is there.
  const signIns = server.requests.filter(({ path }) => path.includes('action=handshake')).length;
  const links = server.requests.filter(({ path }) => path.includes('action=create_link')).length;
  // If each link needed its own sign-in, the two numbers would be about equal. With 100 links, 49
  // sign-ins pass and 50 do not.
  expect(signIns).toBeLessThan(links / 2);
});

test('a load that is stopped, or no longer wanted, leaves the old library and nothing else', async () => {
  const profile = profiles.xtream;
  await loaders.loadXtreamLibrary({ profile });
  const stop = new AbortController();
  const stopped = loaders.loadXtreamLibrary({
    profile,
    forceUpdate: true,
    signal: stop.signal,
    // Later progress calls abort again, which has no effect: a signal keeps its first reason.
    onProgress: ({ progress }) => progress > 0.1 && stop.abort(new Error('Somebody left')),
  });
  await expect(stopped).rejects.toThrow('Somebody left');
  // No signal is given here, so the refusal to write is all that can end this load.
  const unwanted = loaders.loadXtreamLibrary({ profile, forceUpdate: true, shouldWriteCache: () => false });
  await expect(unwanted).rejects.toThrow();
  // Polled, because staged rows may be cleared after the page has heard of the rejection.
  await expect.poll(stagedRows).toBe(0);
  expect(await getProviderLibraryCounts('codes')).toEqual(SIZE);
});

test('a provider that is removed while its library comes in stays away', async () => {
  const stop = new AbortController();
  let removal: Promise<unknown> | undefined;
  const load = loaders.loadXtreamLibrary({
    profile: profiles.xtream,
    signal: stop.signal,
    onProgress({ progress }) {
      // The first progress above 0.1 starts the removal; later calls find it set and return, so
      // the provider is deleted once.
      if (progress <= 0.1 || removal) return;
      stop.abort();
      removal = deleteProviderLibrary('codes');
    },
  });
  await load.catch(() => {});
  await removal;
  // The load's error is swallowed above. Had it failed before 0.1, the empty counts below would
  // pass without any removal having taken place.
  expect(removal).toBeDefined();
  expect(await stagedRows()).toBe(0);
  expect(await getProviderLibraryCounts('codes')).toEqual({ channels: 0, movies: 0, series: 0 });
});

test('a guide that is no longer wanted is not stored after the load either', async () => {
  const { stalker } = profiles;
  await loaders.loadStalkerLibrary(stalker);
  let isWanted = true;
  // The function reads the variable at each call, so lowering it after the load still reaches the
  // step that follows in afterApply.
  const guide = await loaders.loadIptvEpg({ profile: stalker, channels: [], shouldContinue: () => isWanted });
  // Today's panel has none as a whole.
  const loaded = { status: 'loaded', source: 'stalker-api', afterApply: expect.any(Function) };
  expect(guide).toMatchObject(server.portal.kind === 'new panel' ? { status: 'unchanged' } : loaded);
  isWanted = false;
  if (guide.status === 'loaded') await guide.afterApply?.().catch(() => {});
  const db = await getEpgDatabase();
  // None of the profiles has this id, so the missing guide below cannot be the result of this
  // deletion.
  await deleteProviderEpg(db, 'nobody');
  expect(await hasProviderEpgAfter(db, 'portal', 0)).toBe(false);
});

test('whoever writes on the page waits for the thread, however little patience the database has', async () => {
  const db = await initializeProviderLibraryDatabase();
  // SQLite now gives up on a locked database after one millisecond. Writes of the page and the
  // thread that overlapped would fail, so they pass only if they queue: the page runs each write
  // of the thread inside its own exclusive turn.
  await db.exec('PRAGMA busy_timeout = 1');
  let isLoading = true;
  const load = loaders.loadM3ULibrary(profiles.m3u).finally(() => {
    isLoading = false;
  });
  // Deletes for a provider that does not exist, again and again until the load is over: writes
  // that compete with the thread but leave its rows alone.
  while (isLoading) await deleteProviderLibrary('nobody');
  expect(await load).toMatchObject({ counts: SIZE });
  // The connection outlives this test, so later ones would otherwise inherit the short patience.
  await db.exec('PRAGMA busy_timeout = 5000');
});

test('the thread ends when there is nothing to load, and one that has failed is replaced', async () => {
  const { loadXtreamLibrary } = loadersOf(new ImportThread(threads, 10));
  const profile = profiles.xtream;
  await scripts.close();
  // Just the first such request stays unanswered. It holds the load in the middle until the thread
  // is closed, and the second load gets its reply.
  server.misbehave({ match: 'get_live_streams', silent: true, times: 1 });
  const asked = () => server.requests.filter(({ path }) => path.includes('get_live_streams')).length;
  const askedBefore = asked();
  const broken = loadXtreamLibrary({ profile });
  // The rejection comes while the test is still awaiting the close. Without a handler by then,
  // Node would report it as unhandled.
  broken.catch(() => {});
  await expect.poll(asked).toBeGreaterThan(askedBefore);
  await scripts.close();
  await expect(broken).rejects.toThrow('The connection is closed');
  expect(await loadXtreamLibrary({ profile })).toMatchObject({ counts: SIZE });
  // Resolves only if the idle time of 10 ms has ended the replacement too; otherwise the test runs
  // into its time limit.
  await scripts.whenEnded();
});

test('where the library cannot be opened, each try leaves no thread behind', async () => {
  await scripts.close();
  vi.mocked(initializeProviderLibraryDatabase).mockRejectedValueOnce(new Error('The disk has failed'));
  // A new ImportThread has no script yet, so its first load prepares the databases and meets the
  // failure; the thread started alongside must then be closed.
  const { loadXtreamLibrary } = loadersOf(new ImportThread(threads));
  await expect(loadXtreamLibrary({ profile: profiles.xtream })).rejects.toThrow('The disk has failed');
  await scripts.whenEnded();
});

test('what a killed thread has left half there is removed at once, and the old library stays', async () => {
  const { loadXtreamLibrary, loadIptvEpg } = loadersOf(new ImportThread(threads));
  const profile = profiles.xtream;
  const guide = await getEpgDatabase();
  const guideTables = async () => [await listImportTables(guide), await listSourceTables(guide)];
  await loadXtreamLibrary({ profile });
  await loadIptvEpg({ profile, channels: [] });

  // So many are written before the list is whole.
  server.setCatalogue({ ...SIZE, channels: 45_000 });
  // The films never arrive, so the load hangs with its channels staged but not published, and the
  // close below hits it there.
  server.misbehave({ match: 'get_vod_streams', silent: true });
  const library = loadXtreamLibrary({ profile, forceUpdate: true });
  library.catch(() => {});
  await expect.poll(stagedRows).toBeGreaterThan(20_000);
  await scripts.close();
  await expect(library).rejects.toThrow('The connection is closed');
  await expect.poll(stagedRows).toBe(0);
  expect(await getProviderLibraryCounts('codes')).toEqual(SIZE);

  server.setCatalogue(SIZE);
  // Closes the thread as soon as the guide import reports itself. A progress call without a key
  // counts as an empty one and is passed over.
  const onProgress = ({ detailKey = '' }) => {
    if (detailKey.startsWith('libraryLoad.epgImport')) void scripts.close();
  };
  const half = await loadIptvEpg({ profile, channels: [], forceUpdate: true, onProgress });
  // Unlike the library load above, which rejects, a guide load that loses its thread resolves and
  // states the failure as its reason.
  expect(half).toMatchObject({ status: 'unchanged', reason: 'failed' });
  // The copy of the document before had to make room for the new one; what people see of it stays.
  await expect.poll(guideTables).toEqual([[], []]);
  expect(await hasProviderEpgAfter(guide, 'codes', Date.now())).toBe(true);
});

test('whenever the load of a large portal is killed, the categories that have come are whole', async () => {
  const large = await startProviderServer({ largePortal: { movies: 4_000, isQuiet: true } });
  onTestFinished(() => large.close());
  const films = large.largePortal!.catalogue;
  const portal = { ...profiles.stalker, ...large.accounts.largePortal };
  // Counts the categories noted as read and checks that each holds as many films as the server
  // lists for it. A category without a read count is left out, since it may be incomplete.
  const countFilms = async () => {
    const stored = await listCategories(portal.id, 'movie');
    const notes = await listCategoryReadings(portal.id, 'movie');
    const read = notes.filter(({ readCount }) => readCount !== null).map(({ categoryId }) => categoryId);
    // The first one lists films of the others.
    const whole = stored.filter(({ categoryId }) => categoryId !== '1' && read.includes(categoryId));
    for (const { categoryId, count } of whole) expect(count).toBe(films.listMovies(categoryId).length);
    return whole.length;
  };
  const found: number[] = [];
  // Kills the load after 60 requests, then after 130, 200 and so on, until a round leaves 59 whole
  // categories.
  for (let requests = 60; found.at(-1) !== 59; requests += 70) {
    // Emptied so that the limit counts the requests of this round alone.
    large.requests.length = 0;
    const loading = loaders.loadStalkerLibrary(portal).catch(() => {});
    const isOver = loading.then(() => true);
    // Waits with an empty body until enough requests have come. A load that ends sooner settles
    // the race with true, so the loop cannot hang on a limit that is never reached.
    while (large.requests.length < requests && !(await Promise.race([isOver, clock.yieldToUi()])));
    await scripts.close();
    await loading;
    found.push(await countFilms());
  }
  // Shows that the kills struck at different stages: counts of 0 and 59 alone would not do, 0, 20
  // and 59 would.
  expect(new Set(found).size).toBeGreaterThan(2);
});

test('what was half there when the whole app was killed is gone with the next load', async () => {
  // Begun on the page and never finished, this import stands for one whose app has died.
  const killed = await beginProviderLibraryImport('codes');
  await killed.insertCategoriesBatch('live', [{ categoryId: '1', name: 'News', isAdult: false }]);
  // Writes what is staged.
  await killed.getM3UIdentityAliases();
  expect(await stagedRows()).toBe(1);
  // The load belongs to another provider, yet it clears the rows of this one: a new ImportThread
  // removes remains when it starts its script.
  await loadersOf(new ImportThread(threads)).loadM3ULibrary(profiles.m3u);
  expect(await stagedRows()).toBe(0);
});

test('the thread of a load that was stopped ends when the playlist is deleted: it holds a login', async () => {
  await scripts.close();
  const downloads = async () =>
    readdirSync(new URL('m3u-imports/', (await fileStore.cacheDirectory()) ?? ''));
  const { loadM3ULibrary } = loadersOf(new ImportThread(threads, 0));
  const stop = new AbortController();
  const db = await initializeProviderLibraryDatabase();
  // Holding the library's turn keeps the thread from writing, so the load stays where its playlist
  // has been downloaded but not stored.
  const load = await db.exclusive(async () => {
    const stopped = loadM3ULibrary(profiles.m3u, { forceUpdate: true, signal: stop.signal }).catch(
      () => 'stopped',
    );
    await expect.poll(downloads).toHaveLength(1);
    // Wrapped in an object, because an async function waits for a promise it returns. The turn
    // would then last until the load ends, while the load waits for the turn.
    return { stopped };
  });
  stop.abort();
  expect(await load.stopped).toBe('stopped');
  // With an idle time of 0 the thread is told to end once the stopped load has settled. The
  // downloaded playlist has to be gone by then as well.
  await scripts.whenEnded();
  expect(await downloads()).toEqual([]);
});
