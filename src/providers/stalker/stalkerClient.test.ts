import { afterAll, beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { writeCommand } from '../../../tests/provider/stalker/PortalLists';
import { PORTAL_FACTS } from '../../../tests/provider/stalker/portalKinds';
import { startProviderServer } from '../../../tests/provider/startProviderServer';
import { clock } from '../../native/clock';
import { httpClient } from '../../native/httpClient';
import { isJsonObject } from '../jsonObject';
import { createStalkerClient, type StalkerClientOptions } from './createStalkerClient';
import { playbackCommandOf } from './playbackLink';
import { StalkerProviderError } from './StalkerProviderError';
import { parseStalkerPageResponse } from './stalkerPages';

const server = await startProviderServer();
const { kind } = server.portal;
const { endpoints, pageItems } = PORTAL_FACTS[kind];
const isOriginal = kind === 'original portal';
afterAll(() => server.close());
beforeEach(() => {
  server.behave();
  server.requests.length = 0;
  server.portal.forgetDevice();
});

const clientFor = (options: Partial<StalkerClientOptions> = {}) =>
  createStalkerClient({
    portalUrl: server.origin + endpoints[0],
    macAddress: server.accounts.stalker.macAddress,
    deviceId: 'd1',
    deviceId2: 'd2',
    serialNumber: 's1',
    timezone: 'Europe/Athens',
    ...options,
  });

const actions = () => server.requests.map(({ path }) => /action=(\w+)/.exec(path)?.[1]);
const failureOf = (work: Promise<unknown>) =>
  work.then(
    () => 'no failure',
    (error: StalkerProviderError) => `${error.code}: ${error.message}`,
  );
const js = (value: unknown) => JSON.stringify({ js: value });

test('the portal is asked at the first endpoint that knows the device, as a set-top box asks', async () => {
  const server = await startProviderServer({ portal: 'old panel' });
  onTestFinished(server.close);
  server.misbehave({ match: '/portal.php', status: 404 });
  const client = clientFor({ portalUrl: server.accounts.stalker.url });
  const { endpoint, token } = await client.authenticate();
  expect(endpoint).toBe(`${server.origin}/server/load.php`);
  const page = await client.getOrderedList('live', '3', 1);
  expect(page).toMatchObject({ page: undefined, maxPageItems: 14 });
  const { path, headers } = server.requests.at(-1)!;
  expect(path).toBe(
    '/server/load.php?type=itv&action=get_ordered_list&JsHttpRequest=1-xml&genre=3&p=1&page=1&sortby=number',
  );
  expect(headers).toMatchObject({
    // That of the portal: it would shift all times by the hours between the two.
    cookie: 'mac=00:1A:79:12:34:56; stb_lang=en; timezone=America/Bogota',
    authorization: `Bearer ${token}`,
    'user-agent': 'Mozilla/5.0',
  });
  expect(client.getRequestCount()).toBe(server.requests.length);
});

const NOBODY = { id: null, login: '', status: 1 };
test.each([
  ['refuses', 'Authorization failed.', 'Authorization failed.'],
  ['has no profile for', '', js(NOBODY)],
  ['has nothing at all for', '', ''],
])('a portal that %s a session it has forgotten is signed in to once', async (_, body, profile) => {
  const client = clientFor();
  await client.authenticate();
  server.requests.length = 0;
  server.misbehave({ match: 'get_ordered_list', body, times: 1 });
  server.misbehave({ match: 'get_profile', body: profile, times: 1 });
  expect(await client.getOrderedList('vod', '*', 2)).toMatchObject({ maxPageItems: pageItems });
  const signIn = ['get_profile', 'handshake', 'get_profile'];
  expect(actions()).toEqual(['get_ordered_list', ...signIn, 'get_ordered_list']);
});

test('a portal that knows the device means what it refuses, and what it does not answer', async () => {
  const client = clientFor();
  await client.authenticate();
  server.requests.length = 0;
  server.misbehave({ match: 'get_ordered_list', body: js({ error: 'AUTHORIZATION FAILED' }), times: 2 });
  expect(await failureOf(client.getOrderedList('vod', '*', 1))).toBe('refused: provider refused a request');
  server.misbehave({ match: 'get_ordered_list', body: '' });
  expect(await failureOf(client.getOrderedList('vod', '*', 1))).toBe('silent: provider gave no answer');
  const refused = ['get_ordered_list', 'get_profile', 'get_ordered_list'];
  expect(actions()).toEqual([...refused, 'get_ordered_list', 'get_profile']);
});

test.skipIf(isOriginal)(
  'two televisions that read at once take turns in place of signing in for every page',
  async () => {
    const { setTimer } = clock;
    const turns = vi.spyOn(clock, 'setTimer');
    onTestFinished(() => turns.mockRestore());
    turns.mockImplementation((run, ms) => setTimer(run, ms === 60_000 ? 500 : ms));
    const read = async (deviceId: string) => {
      const television = clientFor({ deviceId, renewal: 'inTurns' });
      for (let page = 1; page <= 25; page += 1) await television.getOrderedList('vod', '*', page);
    };
    await Promise.all([read('bedroom'), read('kitchen')]);
    expect(actions().filter((action) => action === 'handshake').length).toBeLessThan(8);
  },
);

test.each([
  ['gives no token to', { match: 'handshake', body: js({ token: null }) }],
  ['lets in, and then refuses,', { match: 'get_profile', body: js(NOBODY) }],
  ['wants a password of', { match: 'get_profile', body: js({ status: 2, template: 'default' }) }],
  [
    'refuses for a reason',
    {
      match: 'get_profile',
      body: js({ status: 1, msg: 'old', block_msg: 'Firmware &lt; 2.<br/>Please <b>update</b>\n it.' }),
    },
    'Firmware < 2. Please update it.',
  ],
])(
  'a device that the portal %s is refused, and asks at no other endpoint',
  async (_, rule, reason?: string) => {
    server.misbehave(rule);
    await expect(clientFor().authenticate()).rejects.toMatchObject({
      code: 'auth',
      ...(reason && { cause: reason }),
    });
    expect(new Set(server.requests.map(({ path }) => path.split('?')[0]))).toEqual(new Set([endpoints[0]]));
  },
);

test.skipIf(isOriginal)('a refusal of the device says more than endpoints that do not exist', async () => {
  await expect(clientFor({ macAddress: '00:1A:79:00:00:00' }).authenticate()).rejects.toMatchObject({
    code: 'auth',
  });
  server.requests.length = 0;
  server.misbehave({ match: '/portal.php', status: 401 });
  server.misbehave({ match: '/stalker_portal/', status: 500 }, { match: '/server/load.php', status: 404 });
  await expect(clientFor().authenticate()).rejects.toMatchObject({ code: 'auth', status: 401 });
  expect(server.requests).toHaveLength(4);
});

const ENDLESS = { headers: { 'Transfer-Encoding': 'chunked' }, body: 'x'.repeat(20_001) };
test.each([
  ['a forbidden page', { status: 403, body: '<html>' }, 'refused: provider refused a request'],
  ['a server error', { status: 500, body: '<html>' }, 'http: provider HTTP request failed'],
  ['a page in place of JSON', { body: '<html>' }, 'invalid-response: provider returned invalid JSON'],
  ['a connection that breaks', { hangUp: true }, 'network: provider network request failed'],
  ['a portal that keeps silent', { silent: true }, 'timeout: provider request timed out'],
  ['too long a reply', { body: 'x'.repeat(20_001) }, 'limit: provider response too large'],
  ['too long a reply of unknown length', ENDLESS, 'limit: provider response too large'],
])('%s', async (_, fault, expected) => {
  for (const fetchImpl of [undefined, httpClient.request]) {
    const client = clientFor({ maxResponseBytes: 20_000, requestTimeoutMs: 300, fetchImpl });
    await client.authenticate();
    server.misbehave({ match: 'get_ordered_list', ...fault });
    expect(await failureOf(client.getOrderedList('live', '*', 1))).toBe(expected);
    server.behave();
  }
});

test('a whole guide takes its time, other replies have less', async () => {
  const client = clientFor({ requestTimeoutMs: 300 });
  await client.authenticate();
  server.misbehave({ match: 'get_', delayMs: 600 });
  const [startMs, endMs] = [Date.now(), Date.now() + 3_600_000];
  expect(await client.getEpgInfo({ channelIds: ['1001'], startMs, endMs })).not.toBeUndefined();
  expect(await failureOf(client.getOrderedList('live', '*', 1))).toBe('timeout: provider request timed out');
});

test('an operation ends with its signal, its time and its number of requests', async () => {
  const client = clientFor({ maxRequests: 2 });
  const controller = new AbortController();
  await client.authenticate(controller.signal);
  server.misbehave({ match: 'get_ordered_list', silent: true, times: 1 });
  const listing = failureOf(client.getOrderedList('live', '*', 1, controller.signal));
  await expect.poll(() => actions()).toContain('get_ordered_list');
  controller.abort();
  expect(await listing).toBe('cancelled: provider request cancelled');

  expect(await failureOf(client.getOrderedList('live', '*', 1, undefined, clock.monotonicNow()))).toBe(
    'timeout: provider operation timed out',
  );
  await client.getOrderedList('live', '*', 1);
  expect(await failureOf(client.getOrderedList('live', '*', 2))).toBe(
    'limit: provider request budget exceeded',
  );
  await client.getOrderedList('vod', '*', 1);
});

test('who has given up a sign-in does not wait for a portal that keeps silent', async () => {
  const controller = new AbortController();
  server.misbehave({ match: 'handshake', silent: true });
  const signingIn = failureOf(clientFor({ deviceId: 'another' }).authenticate(controller.signal));
  await expect.poll(actions).toContain('handshake');
  controller.abort();
  expect(await signingIn).toBe('cancelled: provider request cancelled');
});

test('a message is one short line', () => {
  expect(new StalkerProviderError('http', 'first\r\nsecond').message).toBe('first');
  expect(new StalkerProviderError('http', 'x'.repeat(200)).message).toHaveLength(180);
});

test.each([
  [[{ id: 1 }], { items: [{ id: 1 }] }],
  [
    { items: [], cur_page: ' 2 ', total_pages: '3' },
    { page: 2, items: [], totalPages: 3 },
  ],
  [
    { data: [], total_pages: 0 },
    { items: [], totalPages: 0 },
  ],
  [{ data: {} }, 'invalid page data'],
  [{ data: [], total_pages: -1 }, 'invalid total pages'],
  [{ data: [], cur_page: '1.5' }, 'invalid page'],
  [{ data: [1], cur_page: 2, total_pages: 1 }, 'page exceeds total pages'],
  [{ data: [], total_pages: 0, total_items: 4 }, 'zero-page response contains catalog data'],
  [{ data: [1, 2], total_items: 1 }, 'page exceeds total items'],
  [{ data: [1, 2], max_page_items: 1 }, 'page exceeds page size'],
])('the page %j', (payload, expected) => {
  const read = () => parseStalkerPageResponse({ js: payload });
  if (typeof expected === 'string') expect(read).toThrow(expected);
  else expect(read()).toEqual(expected);
});

test.skipIf(isOriginal)('a series is listed by its seasons and played by their commands', async () => {
  const series = server.catalogue.series(0);
  const client = clientFor();
  const { episodes } = await client.getSeriesDetails(String(series.id));
  expect(episodes).toHaveLength(series.seasons.reduce((sum, count) => sum + count));
  const isSecond = (episode: unknown) =>
    isJsonObject(episode) && episode.season === 1 && episode.episode_num === 2;
  expect(episodes.find(isSecond)).toEqual({
    id: `stalker-season-${encodeURIComponent(`["${series.id}","${series.id}:1",2]`)}`,
    name: 'Episode 2',
    season: 1,
    episode_num: 2,
    cmd: writeCommand({ type: 'series', series_id: series.id, season_num: 1 }),
    stalkerSeasonId: `${series.id}:1`,
    stalkerEpisodeNumber: 2,
  });
});

const season = { id: 5, cmd: 'x', name: 'Part 4 of 9', series: [1] };
test.each([
  [[season], [{ season: 4 }]],
  [
    [{ id: 9 }, { ...season, name: '' }],
    [{ id: 9 }, { season: 2 }],
  ],
  [
    [season, { ...season, name: 'Specials' }],
    [{ season: 4 }, { season: 0 }],
  ],
  [[{ ...season, series: [] }], []],
  [[{ ...season, season_number: 'IV' }], 'invalid season number'],
  [[{ ...season, cmd: ' ' }], 'invalid series season'],
  [[{ ...season, series: [null] }], 'invalid series episode number'],
  [{ data: [season], total_items: 2, total_pages: 1 }, 'series detail totals are incomplete'],
  [{ data: [], total_items: 2, total_pages: 2 }, 'series details contain an empty page'],
  [{ data: [season], total_pages: 2 }, 'series detail page moved unexpectedly'],
])('the seasons %j', async (payload, expected) => {
  server.misbehave({ match: 'get_ordered_list', body: js(payload) });
  const details = clientFor().getSeriesDetails('12');
  if (typeof expected === 'string') await expect(details).rejects.toThrow(expected);
  else expect((await details).episodes).toMatchObject(expected);
});

test.each([
  [{ cmd: 'ffmpeg http://tv.example/1.ts', use_http_tmp_link: '0' }, 'http://tv.example/1.ts'],
  [{ cmd: 'ffmpeg http://localhost/ch/7_http://tv.example/a_b.ts' }, 'http://tv.example/a_b.ts'],
])('a channel that is listed as %j plays without a link', async (channel, expected) => {
  const command = playbackCommandOf(channel);
  server.requests.length = 0;
  expect(await clientFor().createLink({ section: 'live', mediaId: '7', command })).toBe(expected);
  expect(server.requests).toEqual([]);
});

test.each([
  [{ cmd: 'ffmpeg HTTP://TV.example/a b' }, 'http://tv.example/a'],
  [{ url: 'https://tv.example/x?a="b"' }, 'https://tv.example/x?a='],
  [{ cmd: null }, 'missing playback command'],
  [{ id: null, cmd: 'ffmpeg http://tv.example/nothing' }, 'missing playback command'],
  [{ cmd: 'ffrt rtp://1' }, 'invalid playback command'],
  [{ cmd: 'http://' }, 'invalid playback URL'],
])('the link %j', async (payload, expected) => {
  server.misbehave({ match: 'create_link', body: js(payload) });
  const link = clientFor().createLink({ section: 'live', mediaId: '7' });
  expect(await link.catch((error: Error) => error.message)).toBe(expected);
});
