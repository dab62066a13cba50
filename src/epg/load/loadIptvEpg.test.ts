import { afterAll, afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { type ProviderServer, startProviderServer } from '../../../tests/provider/startProviderServer';
import { requireRoom } from '../../core/database/requireRoom';
import type { ProviderProfile } from '../../core/providerProfile';
import { getProviderLibraryReader } from '../../library/catalogue/providerLibraryDatabase';
import { getEpgProgramsForChannel } from '../../library/epgLookup/epgLookupKeys';
import { clearEpgDatabase } from '../../library/guide/deleteEpg';
import { getEpgDatabase } from '../../library/guide/epgDatabase';
import { listImportTables, listSourceTables } from '../../library/guide/epgSourceTables';
import type { LibraryChannel } from '../../library/libraryTypes';
import type { SqlDatabase } from '../../native/sqlEngine';
import type { LibraryLoadProgress } from '../../providers/libraryLoadTypes';
import { loadStalkerLibrary } from '../../providers/stalker/loadStalkerLibrary';
import { loadXtreamLibrary } from '../../providers/xtream/loadXtreamLibrary';
import type { EpgLoadOptions } from './epgLoadTypes';
import { loadIptvEpg } from './loadIptvEpg';

vi.mock('../../core/database/requireRoom', { spy: true });

const HOUR = 3_600_000;
const DAY = 24 * HOUR;
const NOW = Math.floor(Date.now() / DAY) * DAY + 12 * HOUR;
/** The first channel beyond those that a load hands over. */
const LATER_CHANNEL = 1051;

let server: ProviderServer;
let db: SqlDatabase;
let xtream: ProviderProfile;
let stalker: ProviderProfile;
let m3u: ProviderProfile;
/** With a document that says whether it has changed. */
let withGuide: ProviderProfile;
/** The server's documents are about these days. */
let serverNow = NOW;

beforeAll(async () => {
  server = await startProviderServer({
    size: { channels: 60, movies: 0, series: 0 },
    now: () => serverNow,
    hasBatchGuide: true,
  });
  server.portal.offersGuideOfChannels = true;
  db = await getEpgDatabase();
  xtream = { id: 'home', name: 'Home', type: 'xtream', ...server.accounts.xtream };
  const identity = { deviceId: 'a', deviceId2: 'b', serialNumber: 'c' };
  stalker = { id: 'portal', name: 'Portal', type: 'stalker', ...server.accounts.stalker, ...identity };
  m3u = { id: 'list', name: 'List', type: 'm3u', ...server.accounts.m3u };
  withGuide = { ...xtream, epgUrl: server.accounts.m3u.epgUrl };
  await loadXtreamLibrary({ profile: xtream });
  await loadStalkerLibrary(stalker);
});
afterAll(() => server.close());
beforeEach(async () => {
  vi.useFakeTimers({ toFake: ['Date'], now: NOW });
  vi.spyOn(console, 'warn').mockImplementation(() => {});
  vi.spyOn(console, 'error').mockImplementation(() => {});
  serverNow = NOW;
  server.behave();
  server.requests.length = 0;
  await clearEpgDatabase(db);
});
afterEach(() => {
  vi.restoreAllMocks();
  vi.useRealTimers();
});

const load = (profile: ProviderProfile, more: Partial<EpgLoadOptions> = {}) =>
  loadIptvEpg({ profile, channels: [], ...more });

/** Loads a guide and does what its caller does with it. */
async function publish(profile: ProviderProfile, more: Partial<EpgLoadOptions> = {}): Promise<void> {
  const result = await load(profile, more);
  expect(result.status).toBe('loaded');
  if (result.status === 'loaded') await result.afterApply?.();
  server.requests.length = 0;
}

const asked = () =>
  server.requests.map(
    ({ path }) => /action=\w+|type=\w+&action=\w+|^[^?]+/.exec(path.replace(/.*player_api/, ''))?.[0],
  );
const tvgId = (id: number) => server.catalogue.channel(id - 1001).tvgId;
const titles = (id: number, from = NOW - 4 * HOUR, to = NOW + 25 * HOUR) =>
  [...server.catalogue.programmes(id, from, to)].map(({ title }) => title);

async function storedTitles(profileId: string, channelKey: string): Promise<string[]> {
  const rows = await db.all<{ title: string }>(
    'SELECT title FROM epg_programs WHERE provider_id = ? AND channel_key = ? ORDER BY start',
    [profileId, channelKey],
  );
  return rows.map(({ title }) => title);
}

const PUBLISHED = { status: 'loaded', source: 'xmltv-sqlite-stream', published: true, successfulCheck: true };
const FAILED = { successfulCheck: false, contentChanged: false, published: false };

test('the server of an account is asked for more than the day until the next load', async () => {
  await load(xtream);
  await load(m3u);
  expect(server.requests.map(({ path }) => path.replace(/username.*&/, ''))).toEqual([
    '/xmltv.php?next_days=2',
    '/guide.xml',
  ]);
});

test('a guide document is loaded once a day, and again only when it has changed', async () => {
  const progress: LibraryLoadProgress[] = [];
  const first = await load(withGuide, { onProgress: (each) => progress.push(each) });
  expect(first).toMatchObject({ ...PUBLISHED, contentChanged: true, sourceFailures: 0 });
  const data = first.status === 'loaded' ? first.data : {};
  expect(Object.keys(data)).toHaveLength(50);
  expect(data[tvgId(1001)]!.map(({ title }) => title)).toEqual(titles(1001));
  // On a busy machine the import tells of itself in between.
  const steps = progress.map((each) => each.progress).filter((each) => each <= 0.48 || each >= 0.88);
  expect(steps).toEqual([0.36, 0.48, 0.42, 0.42, 0.88, 0.88, 0.9]);

  server.requests.length = 0;
  expect(await load(withGuide)).toMatchObject({ status: 'loaded', source: 'db-cache-hit', data });
  expect(asked()).toEqual([]);

  vi.setSystemTime(NOW + DAY);
  expect(await load(withGuide, { preferCache: true })).toMatchObject({ source: 'db-cache-hit' });
  const unchanged = { status: 'unchanged', reason: 'not-modified', successfulCheck: true, published: false };
  expect(await load(withGuide)).toMatchObject(unchanged);
  expect(server.requests.map(({ headers }) => headers['if-none-match'])).toEqual([expect.any(String)]);

  expect(await load(withGuide, { forceUpdate: true })).toMatchObject(PUBLISHED);
  expect(server.requests.at(-1)!.headers).toMatchObject({ 'cache-control': 'no-cache', pragma: 'no-cache' });
  expect(server.requests.at(-1)!.headers).not.toHaveProperty('if-none-match');
});

test('the channels beyond those on screen are not read for a guide document', async () => {
  const reads = vi.spyOn(await getProviderLibraryReader(), 'all');
  expect(await load(xtream)).toMatchObject(PUBLISHED);
  expect(await load(xtream)).toMatchObject({ source: 'db-cache-hit' });
  const rows = await Promise.all(reads.mock.results.map(({ value }) => value));
  expect(rows.map(({ length }) => length)).toEqual([50, 50]);
});

test('the guide of a playlist is kept like any other, though its load knows no channels', async () => {
  await publish(m3u);
  expect(await load(m3u)).toMatchObject({ status: 'loaded', source: 'db-cache-hit', data: {} });
  expect(asked()).toEqual([]);
  expect(await load(m3u, { forceUpdate: true })).toMatchObject(PUBLISHED);
  const another = { additionalEpgUrls: [`${server.origin}/guide.xml?2`] };
  expect(await load(m3u, another)).toMatchObject(PUBLISHED);
  expect(await load(m3u)).toMatchObject(PUBLISHED);

  vi.setSystemTime(NOW + DAY);
  expect(await load(m3u)).toMatchObject({ reason: 'not-modified', published: false });
  vi.setSystemTime(NOW + 9 * DAY);
  expect(await load(m3u, { preferCache: true })).not.toMatchObject({ source: 'db-cache-hit' });
});

test('a guide that was stored while the clock was ahead is loaded anew', async () => {
  vi.setSystemTime(NOW + 20 * DAY);
  await publish(withGuide);
  vi.setSystemTime(NOW);
  expect(await load(withGuide, { preferCache: true })).toMatchObject({ source: 'db-cache-hit' });
  expect(await load(withGuide)).toMatchObject({ reason: 'not-modified' });
});

test('a guide whose programmes are all over does not count as fresh', async () => {
  serverNow = NOW - 9 * DAY;
  await publish(xtream);
  serverNow = NOW;
  expect(await load(xtream, { preferCache: true })).toMatchObject(PUBLISHED);
  expect(await load(xtream)).toMatchObject({ source: 'db-cache-hit' });
});

test.each([
  ['breaks off', { breakAfter: 200_000 }],
  ['ends early', { truncateAfter: 200_000 }],
  ['is a web page', { body: '<html><body>Busy</body></html>' }],
  ['has no programme', { body: '<tv></tv>' }],
  ['is too large', { headers: { 'Content-Length': '314572801' }, body: '' }],
  ['is gone', { status: 404 }],
])('a document that %s leaves the guide that was there', async (_, fault) => {
  await publish(xtream);
  const before = await storedTitles('home', tvgId(LATER_CHANNEL));
  server.misbehave({ match: 'xmltv.php', ...fault });
  const result = await load(xtream, { forceUpdate: true });
  expect(result).toMatchObject({
    ...FAILED,
    status: 'loaded',
    source: 'db-cache-fallback',
    sourceFailures: 1,
  });
  expect(result.status === 'loaded' && Object.keys(result.data)).toHaveLength(50);
  expect(await storedTitles('home', tvgId(LATER_CHANNEL))).toEqual(before);
});

test.each([
  ['nothing is stored', () => {}],
  [
    'what is stored has run out',
    async () => {
      serverNow = NOW - 9 * DAY;
      await publish(xtream);
      serverNow = NOW;
    },
  ],
])('without its document a guide comes from the player API when %s', async (_, prepare) => {
  await prepare();
  server.misbehave({ match: 'xmltv.php', status: 404 });
  const result = await load(xtream, { forceUpdate: true });
  expect(result).toMatchObject({
    status: 'loaded',
    source: 'xtream-batch',
    successfulCheck: false,
    published: true,
  });
  expect(await storedTitles('home', tvgId(LATER_CHANNEL))).toEqual(
    expect.arrayContaining(titles(LATER_CHANNEL)),
  );

  // What the player API gave stands in for the next failure.
  expect(await load(xtream, { forceUpdate: true })).toMatchObject({ source: 'db-cache-fallback' });
});

test('a server that wants a pause is not asked for another guide', async () => {
  server.misbehave({ match: 'xmltv.php', status: 429, headers: { 'Retry-After': '120' } });
  const limited = {
    status: 'unchanged',
    reason: 'rate-limited',
    successfulCheck: false,
    retryAfterMs: 120_000,
  };
  expect(await load(xtream)).toEqual(limited);
  expect(server.requests).toHaveLength(1);

  server.behave();
  server.misbehave(
    { match: 'xmltv.php', status: 404 },
    { match: 'get_epg_batch', status: 429, headers: { 'Retry-After': '60' } },
  );
  expect(await load(xtream)).toEqual({ status: 'unchanged' });
});

test('an empty guide stays the answer when nothing else is there', async () => {
  serverNow = NOW - 9 * DAY;
  await publish(xtream);
  server.misbehave({ match: 'xmltv.php', status: 404 }, { match: 'get_epg_batch', status: 404 });
  const marked: string[] = [];
  const markXtreamBatchUnsupportedProfile = (id: string) => marked.push(id);
  expect(await load(xtream, { forceUpdate: true, markXtreamBatchUnsupportedProfile })).toMatchObject({
    source: 'db-cache-fallback',
    data: {},
    sourceFailures: 1,
  });
  expect(marked).toEqual(['home']);
});

test('a source that fails keeps no other one from the guide, which loses nothing by it', async () => {
  const time = (ms: number) => new Date(ms).toISOString().replace(/\D/g, '').slice(0, 14);
  const guideOf = (title: string, start: number) =>
    `<tv><programme start="${time(start)}" stop="${time(start + HOUR)}" channel="one"><title>${title}</title></programme>`;
  const whole = (title: string, start: number) => ({ body: `${guideOf(title, start)}</tv>` });
  const gone = { status: 404 };
  type Answer = typeof gone | ReturnType<typeof whole>;
  async function refresh(own: Answer, other: Answer, forceUpdate = false) {
    server.behave();
    server.misbehave({ match: 'xml?2', ...other }, { match: 'guide.xml', ...own });
    const additionalEpgUrls = [`${server.origin}/guide.xml?2`];
    const { sourceFailures } = await load(m3u, { additionalEpgUrls, forceUpdate });
    return [sourceFailures, ...(await storedTitles('list', 'one'))];
  }
  // Many add an address because that of their provider has none.
  expect(await refresh(gone, whole('Other 1', NOW + HOUR))).toEqual([1, 'Other 1']);
  expect(await refresh(whole('Own 1', NOW), whole('Other 1', NOW + HOUR))).toEqual([0, 'Own 1', 'Other 1']);
  expect(await refresh(whole('Own 2', NOW), gone, true)).toEqual([1, 'Own 2', 'Other 1']);

  // The copy of the document before had to make room for this one, which breaks off.
  const broken = { body: guideOf('Other 2', NOW + HOUR) };
  expect(await refresh(whole('Own 3', NOW), broken, true)).toEqual([1, 'Own 2', 'Other 1']);
  vi.setSystemTime(NOW + DAY);
  expect(await refresh(whole('Own 4', NOW + DAY), broken)).toEqual([1, 'Own 4']);
  expect(await refresh(whole('Own 5', NOW + DAY), gone, true)).toEqual([1, 'Own 5']);
});

test('a source that is missing is asked when its time has come, a new one at once, and no other one for them', async () => {
  server.misbehave({ match: 'xml?', status: 404 });
  const [missing, added] = ['missing', 'new'].map((name) => `${server.origin}/guide.xml?${name}`);
  const { missingSourceIds: ids = [] } = await load(m3u, { additionalEpgUrls: [missing!] });
  expect(ids).toHaveLength(1);
  const askedBy = async (areDue: boolean, ...additionalEpgUrls: string[]) => {
    server.requests.length = 0;
    const result = await load(m3u, { additionalEpgUrls, missing: { ids, areDue } });
    expect(result.status).toBe('loaded');
    return server.requests.map(({ path }) => path);
  };
  expect(await askedBy(false, missing!)).toEqual([]);
  expect(await askedBy(true, missing!)).toEqual(['/guide.xml?missing']);
  expect(await askedBy(false, added!)).toEqual(['/guide.xml?new']);

  // A portal's own guide is as good as a document.
  const portal = { additionalEpgUrls: [missing!] };
  const first = await load(stalker, portal);
  if (first.status === 'loaded') await first.afterApply?.();
  const ofPortal = first.missingSourceIds!;
  server.requests.length = 0;
  await load(stalker, { ...portal, missing: { ids: ofPortal, areDue: false } });
  expect(asked()).toEqual([]);
  await load(stalker, { ...portal, missing: { ids: ofPortal, areDue: true } });
  expect(asked()).toEqual(['/guide.xml']);
});

/** What a document of the day covers. */
function documentDays(now: number): [number, number] {
  const today = Math.floor(now / DAY) * DAY;
  return [today - DAY, today + 3 * DAY];
}

test('a guide that finds no room leaves the one before and gives back what it took', async () => {
  await publish(xtream);
  const before = await storedTitles('home', tvgId(1001));
  serverNow = NOW + DAY;
  vi.mocked(requireRoom).mockRejectedValueOnce(
    Object.assign(new Error('The disk is full'), { code: 'SQLITE_FULL' }),
  );
  const result = await load(xtream, { forceUpdate: true });
  expect(result).toMatchObject({ status: 'loaded', source: 'db-cache-fallback', foundNoRoom: true });
  expect(await storedTitles('home', tvgId(1001))).toEqual(before);
  expect([await listImportTables(db), await listSourceTables(db)]).toEqual([[], []]);
  expect(await db.first('PRAGMA freelist_count')).toEqual({ freelist_count: 0 });

  // With room the next one is loaded as if nothing had been.
  await publish(xtream, { forceUpdate: true });
  expect(await storedTitles('home', tvgId(1001))).not.toEqual(before);
});

test('a channel finds its guide, whether the playlist writes its name as the guide does or as it reads', async () => {
  const time = (ms: number) => new Date(ms).toISOString().replace(/\D/g, '').slice(0, 14);
  const times = `start="${time(NOW)}" stop="${time(NOW + HOUR)}"`;
  const body = `<tv><programme ${times} channel=" A&amp;E "><title>News</title></programme></tv>`;
  server.misbehave({ match: 'guide.xml', body });
  for (const tvgId of ['A&E', 'A&amp;E']) {
    const channel: LibraryChannel = { id: 'one', name: 'One', url: '', tvgId };
    const result = await load(m3u, { channels: [channel], forceUpdate: true });
    const programmes = result.status === 'loaded' ? getEpgProgramsForChannel(result.data, channel) : [];
    expect(programmes.map(({ title }) => title)).toEqual(['News']);
  }
});

test('a playlist without a guide address has none', async () => {
  const noGuide = { status: 'unchanged', reason: 'no-source' };
  const without = { ...m3u, epgUrl: 'ftp://tv/guide' };
  expect(await load(without)).toEqual(noGuide);
  expect(server.requests).toHaveLength(0);

  // People have removed the one that it had.
  await publish(m3u);
  expect(await load(without)).toMatchObject({ status: 'loaded', data: {} });
  expect(await storedTitles('list', tvgId(1001))).toEqual([]);
  expect(await load(without)).toEqual(noGuide);
});

test("a portal's own guide is stored and serves the next load", async () => {
  const result = await load(stalker);
  expect(result).toMatchObject({ status: 'loaded', source: 'stalker-api' });
  expect(await storedTitles('portal', '1001')).toEqual([]);
  if (result.status === 'loaded') {
    expect(result.data[1001]?.map(({ title }) => title)).toEqual(titles(1001));
    expect(Object.keys(result.data).filter(Number)).toHaveLength(50);
    await result.afterApply?.();
  }
  expect(await storedTitles('portal', String(LATER_CHANNEL))).toEqual(titles(LATER_CHANNEL));
  server.requests.length = 0;
  expect(await load(stalker)).toMatchObject({ status: 'loaded', source: 'db-cache-hit' });
  expect(server.requests).toHaveLength(0);

  server.misbehave({ match: 'get_epg_info', status: 500 });
  expect(await load(stalker, { forceUpdate: true })).toMatchObject({
    source: 'db-cache-fallback',
    ...FAILED,
  });
});

test('a portal that suddenly knows no programme leaves the guide that was there', async () => {
  const data = Object.fromEntries(Array.from({ length: 60 }, (_, index) => [1001 + index, []]));
  const empty = { match: 'get_epg_info', body: JSON.stringify({ js: { data } }) };
  await publish(stalker);
  server.misbehave(empty);
  expect(await load(stalker, { forceUpdate: true })).toMatchObject({
    source: 'db-cache-fallback',
    ...FAILED,
  });
  expect(await storedTitles('portal', '1001')).toEqual(titles(1001));
  await clearEpgDatabase(db);
  expect(await load(stalker)).toMatchObject({ source: 'stalker-api', data: {} });
});

test('a portal and a guide document complement each other', async () => {
  const start = NOW / 1000 + 30 * 3600;
  const special = { id: 1, name: 'Special', start_timestamp: NOW / 1000 + 60, stop_timestamp: start };
  const ids = Array.from({ length: 60 }, (_, index) => 1001 + index);
  const data = Object.fromEntries(ids.map((id) => [id, id === 1001 ? [special] : []]));
  server.misbehave({ match: 'get_epg_info', body: JSON.stringify({ js: { data } }) });
  const additionalEpgUrls = [`${server.origin}/guide.xml`];
  const result = await load(stalker, { additionalEpgUrls });
  expect(result).toMatchObject(PUBLISHED);
  const shown = result.status === 'loaded' ? result.data[tvgId(1001)] : [];
  expect(shown?.map(({ title }) => title)).toEqual(expect.arrayContaining(['Special', ...titles(1001)]));
  if (result.status === 'loaded') await result.afterApply?.();

  const days = documentDays(NOW);
  expect((await storedTitles('portal', tvgId(1001))).length).toBe(titles(1001, ...days).length + 1);
  expect(await storedTitles('portal', tvgId(LATER_CHANNEL))).toEqual(titles(LATER_CHANNEL, ...days));

  // What the portal has just told goes before the stored guide, and takes nothing from it.
  special.name = 'Changed';
  server.behave();
  server.misbehave(
    { match: 'get_epg_info', body: JSON.stringify({ js: { data } }) },
    { match: 'guide.xml', status: 404 },
  );
  const portalAlone = await load(stalker, { additionalEpgUrls, forceUpdate: true });
  expect(portalAlone).toMatchObject({ source: 'stalker-api', sourceFailures: 1 });
  if (portalAlone.status === 'loaded') {
    const names = portalAlone.data[tvgId(1001)]?.map(({ title }) => title);
    expect(names).toEqual(expect.arrayContaining(['Changed', ...titles(1001)]));
    await portalAlone.afterApply?.();
  }
  expect(await storedTitles('portal', tvgId(LATER_CHANNEL))).toEqual(titles(LATER_CHANNEL, ...days));

  await clearEpgDatabase(db);
  expect(await load(stalker, { additionalEpgUrls })).toMatchObject({ source: 'stalker-api' });
});

test('a load that nobody wants any more is stale at whichever step it stops', async () => {
  const time = (ms: number) => new Date(ms).toISOString().replace(/\D/g, '').slice(0, 14);
  const programme = `<programme start="${time(NOW)}" stop="${time(NOW + HOUR)}" channel="${tvgId(1001)}"/>`;
  server.misbehave({ match: 'xmltv.php', body: `<tv>${programme}</tv>` });
  let steps = 0;
  for (; steps < 400; steps += 1) {
    let left = steps;
    const result = await load(xtream, { forceUpdate: true, shouldContinue: () => left-- > 0 });
    if (result.status === 'loaded') break;
    expect(result.status).toBe('stale');
    // Whatever was published was told.
    expect((await storedTitles('home', tvgId(1001))).length > 0).toBe(result.published === true);
    await clearEpgDatabase(db);
  }
  expect(steps).toBeGreaterThan(20);
  expect(await listImportTables(db)).toEqual(await listSourceTables(db));
});

test('an abort ends the load at once', async () => {
  server.misbehave({ match: 'xmltv.php', silent: true });
  const stop = new AbortController();
  const loading = load(xtream, { signal: stop.signal });
  while (server.requests.length === 0) await new Promise((resolve) => setImmediate(resolve));
  stop.abort();
  expect(await loading).toEqual({ status: 'stale' });
  server.requests.length = 0;
  expect(await load(xtream, { signal: stop.signal })).toEqual({ status: 'stale' });
  expect(server.requests).toHaveLength(0);
});

test('a load that takes ten minutes is given up', async () => {
  vi.useFakeTimers({ toFake: ['Date', 'setTimeout', 'clearTimeout', 'performance'], now: NOW });
  server.misbehave({ match: 'xmltv.php', silent: true });
  const loading = load(xtream);
  while (server.requests.length === 0) await new Promise((resolve) => setImmediate(resolve));
  vi.advanceTimersByTime(600_000);
  expect(await loading).toEqual({
    status: 'unchanged',
    reason: 'failed',
    failureReason: 'deadline',
    ...FAILED,
  });
  expect(vi.getTimerCount()).toBe(0);
});

test('a guide that was published in time counts, even if it could not be read back', async () => {
  vi.useFakeTimers({ toFake: ['Date', 'setTimeout', 'clearTimeout', 'performance'], now: NOW });
  let reads = 0;
  const all = db.all.bind(db);
  vi.spyOn(db, 'all').mockImplementation((...query) => {
    reads += 1;
    return reads === 1 ? all(...query) : new Promise(() => {});
  });
  const loading = load(xtream);
  while (reads < 2) await new Promise((resolve) => setImmediate(resolve));
  vi.advanceTimersByTime(600_000);
  expect(await loading).toMatchObject({
    ...PUBLISHED,
    data: {},
    hydrationFailed: true,
    failureReason: 'deadline',
  });
});
