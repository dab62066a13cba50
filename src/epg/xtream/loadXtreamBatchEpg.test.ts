import { afterAll, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { type ProviderServer, startProviderServer } from '../../../tests/provider/startProviderServer';
import type { ProviderProfile } from '../../core/providerProfile';
import type { EpgProgram } from '../../library/epgTypes';
import { clearEpgDatabase } from '../../library/guide/deleteEpg';
import { getEpgDatabase, getEpgWriteDatabase } from '../../library/guide/epgDatabase';
import { getEpgSourceCache, getProviderEpgUpdatedAt } from '../../library/guide/epgFreshness';
import { replaceProviderEpgSlice } from '../../library/guide/replaceProviderEpgSlice';
import type { LibraryChannel } from '../../library/libraryTypes';
import type { SqlDatabase } from '../../native/sqlEngine';
import { loadXtreamBatchEpg, type XtreamBatchOptions } from './loadXtreamBatchEpg';

const DAY = 86_400_000;
const today = Math.floor(Date.now() / DAY) * DAY;

let server: ProviderServer;
let profile: ProviderProfile;
let reader: SqlDatabase;
let db: SqlDatabase;
const unsupported = new Set<string>();
beforeAll(async () => {
  server = await startProviderServer({ size: { channels: 12 }, hasBatchGuide: true });
  profile = { id: 'home', name: 'Home', type: 'xtream', ...server.accounts.xtream };
  reader = await getEpgDatabase();
  db = await getEpgWriteDatabase();
});
afterAll(async () => {
  await db.close();
  await server.close();
});
beforeEach(async () => {
  vi.spyOn(console, 'warn').mockImplementation(() => {});
  server.behave();
  server.requests.length = 0;
  unsupported.clear();
  await clearEpgDatabase(reader);
});

function channel(id: number, more: Partial<LibraryChannel> = {}): LibraryChannel {
  return { id: String(id), streamId: id, name: `Channel ${id}`, url: '', ...more };
}

const load = (channels: LibraryChannel[], more: Partial<XtreamBatchOptions> = {}) =>
  loadXtreamBatchEpg({
    profile,
    channels,
    signal: new AbortController().signal,
    shouldContinue: () => true,
    batchInflightRequests: new Map(),
    isXtreamBatchUnsupportedProfile: (id) => unsupported.has(id),
    markXtreamBatchUnsupportedProfile: (id) => unsupported.add(id),
    db,
    queryInitialWindow: async () => ({ read: [] }),
    onPublished: () => {},
    cacheIdentity: 'batch-1',
    ...more,
  });

const storedTitles = async (key: string) => {
  const rows = await reader.all<{ title: string; start: number }>(
    "SELECT title, start FROM epg_programs WHERE provider_id = 'home' AND channel_key = ? ORDER BY start",
    [key],
  );
  return rows.map(({ title, start }) => [title, start]);
};
const stagingTables = () =>
  reader.all("SELECT name FROM sqlite_master WHERE type = 'table' AND name GLOB 'epg_import_*'");
const expectedTitles = (id: number, fromMs: number, toMs: number) =>
  [...server.catalogue.programmes(id, fromMs, toMs)].map(({ title, startMs }) => [title, startMs]);

test('the guide of all days joins what the profile has, under each key of its channel', async () => {
  const old: EpgProgram = {
    id: 'old',
    channelId: 'one.tv',
    title: 'Old',
    start: today - 20 * DAY,
    end: today - 19 * DAY,
  };
  const window = { windowStartMs: old.start, windowEndMs: old.end };
  await replaceProviderEpgSlice(db, {
    providerId: 'home',
    programs: [old],
    updateFreshness: false,
    ...window,
  });

  const result = await load([
    channel(1001, { tvgId: 'one.tv', catchupDays: 2.2 }),
    channel(1001, { id: 'twin', epgChannelId: '__proto__' }),
    channel(Number.NaN, { id: 'radio' }),
  ]);
  expect(result).toEqual({
    data: { read: [] },
    published: true,
    skipXmltvFallbackAfterBatchRateLimit: false,
  });
  const titles = expectedTitles(1001, today - 3 * DAY, today + 6 * DAY);
  expect(await storedTitles('one.tv')).toEqual([['Old', old.start], ...titles]);
  for (const key of ['1001', 'twin', '__proto__']) expect(await storedTitles(key)).toEqual(titles);

  expect(server.requests).toHaveLength(9);
  expect(server.requests[0]!.path).toMatch(
    /action=get_epg_batch&stream_ids=1001%2C1001&date=\d{4}-\d\d-\d\d$/,
  );
  expect(await getProviderEpgUpdatedAt(reader, 'home')).toBeNull();
  expect(await getEpgSourceCache(reader, 'home')).toMatchObject({ etag: 'batch-1', usable: true });
});

test('thousands of channels are asked for in groups, and a server without any programme changes nothing', async () => {
  server.misbehave({ match: 'get_epg_batch', body: '{"1001":{"epg_listings":[]},"constructor":{}}' });
  const completed: unknown[] = [];
  const result = await load(
    Array.from({ length: 10_000 }, (_, index) => channel(index + 1, { catchupDays: 7 })),
    { onProgress: ({ detailParams }) => completed.push(detailParams?.completed) },
  );
  expect(result.data).toBeNull();
  expect(server.requests).toHaveLength(91);
  expect(completed).toEqual([0, 1, 8, 15, 22, 29, 36, 43, 50, 57, 64, 71, 78, 80, 87, 91]);
  expect(await getEpgSourceCache(reader, 'home')).toBeNull();
  expect(await stagingTables()).toEqual([]);
});

test('a server that refuses long addresses is asked for fewer channels at once, and nobody for a whole year', async () => {
  const longest = 300;
  server.misbehave({ match: 'get_epg_batch', longerThan: longest, status: 414 });
  const channels = Array.from({ length: 40 }, (_, index) => channel(1001 + index, { catchupDays: 365 }));
  expect((await load(channels)).published).toBe(true);
  for (const id of [1001, 1040]) {
    expect(await storedTitles(String(id))).toEqual(expectedTitles(id, today - 30 * DAY, today + 6 * DAY));
  }
  const refused = server.requests.filter(({ path }) => path.length > longest);
  expect([refused.length, server.requests.length - refused.length]).toEqual([1, 2 * 36]);
});

test.each([
  [{ status: 404 }, { unsupported: true, rateLimited: false }],
  [
    { status: 429, headers: { 'Retry-After': '60' } },
    { unsupported: false, rateLimited: true },
  ],
  [{ status: 403 }, { unsupported: false, rateLimited: false }],
  [{ body: '<html>busy</html>' }, { unsupported: false, rateLimited: false }],
  [{ truncateAfter: 3_000 }, { unsupported: false, rateLimited: false }],
])('%j on the last day leaves the guide as it was', async (fault, expected) => {
  const lastDay = new Date(today + 5 * DAY).toISOString().slice(0, 10);
  server.misbehave({ match: `date=${lastDay}`, ...fault });
  const result = await load([channel(1001)]);
  expect(result.data).toBeNull();
  expect({
    unsupported: unsupported.has('home'),
    rateLimited: result.skipXmltvFallbackAfterBatchRateLimit,
  }).toEqual(expected);
  expect(await storedTitles('1001')).toEqual([]);
  expect(await stagingTables()).toEqual([]);

  server.behave();
  expect((await load([channel(1001)])).data === null).toBe(expected.unsupported);
});

test.each([
  ['the account', JSON.stringify({ user_info: { auth: 1, status: 'Active' }, server_info: {} })],
  ['nothing', ''],
])(
  'a server that answers what it does not know with %s is left in peace after the first answer',
  async (_, body) => {
    server.misbehave({ match: 'get_epg_batch', body });
    const channels = Array.from({ length: 6000 }, (_, index) =>
      channel(1001 + index, { tvArchiveDuration: 7 }),
    );
    expect((await load(channels)).data).toBeNull();
    expect(server.requests).toHaveLength(1);
    expect([...unsupported]).toEqual(['home']);
  },
);

test('a load stops at whichever step it is no longer wanted', async () => {
  let steps = 0;
  for (; steps < 200; steps += 1) {
    let left = steps;
    const failure = await load([channel(1001)], { shouldContinue: () => left-- > 0 }).then(
      () => null,
      (error: Error) => error.name,
    );
    expect(await stagingTables()).toEqual([]);
    if (failure === null) break;
    expect(failure).toBe('XmltvImportCancelledError');
  }
  expect(steps).toBeGreaterThan(20);
});

test('the guide counts as published even if it cannot be read back', async () => {
  const onPublished = vi.fn();
  const queryInitialWindow = () => Promise.reject(new Error('disk'));
  const result = await load([channel(1001)], { onPublished, queryInitialWindow });
  expect(result).toMatchObject({ data: {}, published: true, hydrationFailed: true });
  expect(onPublished).toHaveBeenCalledOnce();
});

test('a share link leads to the same guide', async () => {
  const linkvane: ProviderProfile = {
    id: 'home',
    name: 'Link',
    type: 'linkvane',
    ...server.accounts.linkvane,
  };
  expect((await load([channel(1001)], { profile: linkvane })).published).toBe(true);
});
