import { statSync } from 'node:fs';
import { afterAll, afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { type ProviderServer, startProviderServer } from '../../../tests/provider/startProviderServer';
import type { ProviderProfile } from '../../core/providerProfile';
import { getEpgProgramsForChannel } from '../../library/epgLookup/epgLookupKeys';
import { clearEpgDatabase } from '../../library/guide/deleteEpg';
import { getEpgDatabase, getEpgWriteDatabase } from '../../library/guide/epgDatabase';
import { getProviderEpgUpdatedAt } from '../../library/guide/epgFreshness';
import { replaceProviderEpgSlice } from '../../library/guide/replaceProviderEpgSlice';
import type { LibraryChannel } from '../../library/libraryTypes';
import { scopeProviderLibraryItem } from '../../library/scoping/scopeProviderLibraryItem';
import { type SqlDatabase, sqlEngine } from '../../native/sqlEngine';
import { createXtreamArchiveEpgLoader } from '../archive/createXtreamArchiveEpgLoader';
import { EpgWindowRetryError } from '../archive/EpgWindowRetryError';
import { isArchiveEpgWindowCovered } from '../archive/isArchiveEpgWindowCovered';
import type { ChannelGuideLoader } from '../channels/ChannelGuideLoader';
import { ChannelPrograms } from '../channels/ChannelPrograms';
import { createPortalEpgLoader } from '../portal/createPortalEpgLoader';
import { createEpgReads } from './createEpgReads';
import { EpgController, type EpgControllerServices } from './EpgController';

const HOUR = 3_600_000;
const NOW = Math.floor(Date.now() / HOUR) * HOUR + 900_000;

let server: ProviderServer;
let db: SqlDatabase;
let home: ProviderProfile;
let profiles: ProviderProfile[];
let archive: ChannelGuideLoader;
let reads: ReturnType<typeof createEpgReads>;
beforeAll(async () => {
  server = await startProviderServer({ size: { channels: 20 }, now: () => NOW });
  db = await getEpgDatabase();
});
afterAll(() => server.close());
beforeEach(async () => {
  vi.useFakeTimers({ toFake: ['Date', 'setTimeout', 'clearTimeout'], now: NOW });
  vi.spyOn(console, 'warn').mockImplementation(() => {});
  server.behave();
  server.requests.length = 0;
  await clearEpgDatabase(db);
  home = { id: 'home', name: 'Home', type: 'xtream', ...server.accounts.xtream };
  profiles = [home, { id: 'list', name: 'List', type: 'm3u' }];
  const channelPrograms = new ChannelPrograms();
  archive = createXtreamArchiveEpgLoader((profile) => profiles.includes(profile), channelPrograms);
  const portals = createPortalEpgLoader(
    () => false,
    () => {},
    channelPrograms,
  );
  reads = createEpgReads({
    getProfiles: () => profiles,
    getCurrentProfile: () => home,
    archive,
    portals,
    channelPrograms,
  });
});
afterEach(() => {
  archive.clear();
  vi.restoreAllMocks();
  vi.useRealTimers();
});

function channel(id: number, more: Partial<LibraryChannel> = {}): LibraryChannel {
  return {
    id: String(id),
    streamId: id,
    name: `Channel ${id}`,
    url: '',
    tvArchive: 1,
    catchupDays: 3,
    ...more,
  };
}

const yesterday = [NOW - 30 * HOUR, NOW - 20 * HOUR] as const;
const titles = (id: number, [from, to]: readonly [number, number]) =>
  [...server.catalogue.programmes(id, from, to)].map(({ title }) => title);

async function incomplete(
  channels: LibraryChannel[],
  from: number,
  to: number,
): Promise<EpgWindowRetryError> {
  const error = await reads.loadEpgWindowForChannels(channels, from, to).catch((failure) => failure);
  expect(error).toBeInstanceOf(EpgWindowRetryError);
  return error;
}

async function requested(count: number): Promise<void> {
  while (server.requests.length < count) await new Promise((resolve) => setImmediate(resolve));
}

test('the archive of a channel is loaded once, for each key of the channel', async () => {
  const one = channel(1001, { tvgId: 'one.tv' });
  const [epg, again] = await Promise.all([
    reads.loadEpgWindowForChannels([one], ...yesterday),
    reads.loadEpgWindowForChannels([one], ...yesterday),
  ]);
  expect(again).toEqual(epg);
  expect(Object.keys(epg)).toEqual(['1001', 'one.tv']);
  expect(epg['one.tv']!.map(({ title }) => title)).toEqual(titles(1001, yesterday));
  expect(await reads.loadEpgWindowForChannels([one], ...yesterday)).toEqual(epg);
  expect(server.requests).toHaveLength(1);
  expect(await getProviderEpgUpdatedAt(db, 'home')).toBeNull();
  expect(await reads.getEpgBoundsForChannels([one, channel(7, { providerId: 'list' })])).toMatchObject({
    maxEnd: expect.any(Number),
  });
});

test('what has come of some channels is shown while the provider lets others wait', async () => {
  let answer = () => {};
  const until = () => new Promise<void>((resolve) => (answer = resolve));
  server.misbehave({ match: 'stream_id=1002', until, times: 1 });
  const both = [channel(1001), channel(1002)];
  const loading = incomplete(both, ...yesterday);
  await reads.loadEpgWindowForChannels([channel(1001)], ...yesterday);
  vi.advanceTimersByTime(1000);
  const { records, retryAt } = await loading;
  expect([Object.keys(records), retryAt - NOW < 10_000]).toEqual([['1001'], true]);
  answer();
  expect(Object.keys(await reads.loadEpgWindowForChannels(both, ...yesterday))).toEqual(['1001', '1002']);
});

test('an archive whose times are hours off is put right by the guide document', async () => {
  const writer = await getEpgWriteDatabase();
  const [from, to] = [NOW, NOW + 12 * HOUR];
  const programs = [...server.catalogue.programmes(1001, from, to)].map(({ title, startMs, endMs }) => ({
    id: `${startMs}`,
    channelId: '1001',
    title,
    start: startMs,
    end: endMs,
  }));
  await replaceProviderEpgSlice(writer, {
    providerId: 'home',
    programs,
    windowStartMs: from,
    windowEndMs: to,
  });
  await writer.close();
  server.misbehave({
    match: 'get_simple_data_table',
    change({ epg_listings: listings }) {
      for (const listing of listings) {
        listing.start_timestamp = String(Number(listing.start_timestamp) + 7200);
        listing.stop_timestamp = String(Number(listing.stop_timestamp) + 7200);
      }
    },
  });
  const epg = await reads.loadEpgWindowForChannels([channel(1001)], ...yesterday);
  const expected = [...server.catalogue.programmes(1001, ...yesterday)];
  expect(epg['1001']?.map(({ title, start }) => [title, start])).toEqual(
    expected.map(({ title, startMs }) => [title, startMs]),
  );
});

test('an archive that finds no room on the disk is there all the same', async () => {
  const full = Object.assign(new Error('The disk is full'), { code: 'SQLITE_FULL' });
  const { open } = sqlEngine;
  vi.spyOn(sqlEngine, 'open').mockImplementation(async (...file) => {
    const writer = await open(...file);
    vi.spyOn(writer, 'exclusive').mockRejectedValue(full);
    return writer;
  });
  const one = channel(1001, { tvgId: 'one.tv' });
  const epg = await reads.loadEpgWindowForChannels([one], ...yesterday);
  expect(epg['one.tv']!.map(({ title }) => title)).toEqual(titles(1001, yesterday));
  expect(await reads.loadEpgWindowForChannels([one], ...yesterday)).toEqual(epg);
  expect(server.requests).toHaveLength(1);
});

test('an archive leaves nothing in the log of the database', async () => {
  const database = await db.first<{ file: string }>('PRAGMA database_list');
  await reads.loadEpgWindowForChannels([channel(1001)], ...yesterday);
  await vi.waitFor(() => expect(statSync(`${database?.file}-wal`).size).toBe(0));
});

test('a gap shows what is there and is asked for again ever more rarely', async () => {
  const window = [NOW - 5 * HOUR, NOW + HOUR] as const;
  const { records, retryAt } = await incomplete([channel(1001)], ...window);
  const past = titles(1001, [window[0], NOW]).slice(0, -1);
  expect(records['1001']!.map(({ title }) => title)).toEqual(past);
  expect(retryAt).toBe(NOW + 30_000);

  expect((await incomplete([channel(1001)], ...window)).retryAt).toBe(retryAt);
  expect(server.requests).toHaveLength(1);
  vi.setSystemTime(retryAt);
  expect((await incomplete([channel(1001)], ...window)).retryAt).toBe(retryAt + 60_000);
  expect(server.requests).toHaveLength(2);
});

test('a server that wants a pause gets it from all channels', async () => {
  server.misbehave({ match: 'get_simple_data_table', status: 429, headers: { 'Retry-After': '120' } });
  expect((await incomplete([channel(1001)], ...yesterday)).retryAt).toBe(NOW + 120_000);
  expect((await incomplete([channel(1002)], ...yesterday)).retryAt).toBe(NOW + 120_000);
  expect(server.requests).toHaveLength(1);
});

test('of many rows that somebody passes, the provider is asked for those that stay in view', async () => {
  let answer = () => {};
  const answered = new Promise<void>((resolve) => (answer = resolve));
  server.misbehave({ match: 'get_simple_data_table', until: () => answered });
  const ids = Array.from({ length: 18 }, (_, index) => 1001 + index);
  const look = (from: number, signal: AbortSignal) =>
    reads.loadEpgWindowForChannels(
      ids.slice(from, from + 6).map((id) => channel(id)),
      ...yesterday,
      {
        signal,
      },
    );
  const passing = new AbortController();
  const passed = [0, 3, 9].map((from) => look(from, passing.signal));
  await requested(4);
  passing.abort();
  const seen = look(12, new AbortController().signal);
  answer();
  const epg = await seen;
  expect(Object.keys(epg)).toEqual(ids.slice(12).map(String));
  await Promise.all(passed);
  const asked = server.requests.map(({ path }) => Number(/stream_id=(\d+)/.exec(path)?.[1]));
  expect(asked.sort()).toEqual([...ids.slice(0, 4), ...ids.slice(12)]);
});

test('four archives load at once, and what is cleared ends without a word', async () => {
  server.misbehave({ match: 'get_simple_data_table', silent: true });
  const channels = Array.from({ length: 9 }, (_, index) => channel(1001 + index));
  const loading = reads.loadEpgWindowForChannels(channels, ...yesterday);
  await requested(4);
  archive.clear('home');
  expect(await loading).toEqual({});
  expect(server.requests).toHaveLength(4);
  expect(console.warn).not.toHaveBeenCalled();
});

test('a server that never answers is given up after 30 seconds', async () => {
  server.misbehave({ match: 'get_simple_data_table', silent: true });
  const loading = incomplete([channel(1001)], ...yesterday);
  await requested(1);
  vi.advanceTimersByTime(30_000);
  await loading;
  expect((await incomplete([channel(1001)], ...yesterday)).retryAt).toBe(NOW + 60_000);
});

test('a provider that was edited meanwhile gives nothing', async () => {
  server.misbehave({ match: 'get_simple_data_table', silent: true });
  const loading = reads.loadEpgWindowForChannels([channel(1001)], ...yesterday);
  await requested(1);
  profiles = [{ ...home, password: 'new' }];
  vi.advanceTimersByTime(30_000);
  expect(await loading).toEqual({});
});

test('a provider whose account facts are new keeps its guide', async () => {
  server.misbehave({ match: 'get_simple_data_table', silent: true });
  const writer = await getEpgWriteDatabase();
  const program = { id: 'x', channelId: '1001', title: 'Kept', start: yesterday[0], end: yesterday[1] - 1 };
  const window = { windowStartMs: program.start, windowEndMs: program.end };
  await replaceProviderEpgSlice(writer, { providerId: 'home', programs: [program], ...window });
  await writer.close();
  const loading = incomplete([channel(1001)], ...yesterday);
  await requested(1);
  profiles = [{ ...home, providerInfo: { activeConnections: 2 } }];
  vi.advanceTimersByTime(30_000);
  expect((await loading).records).toMatchObject({ '1001': [{ title: 'Kept' }] });
});

test('an archive that was asked for before new account facts came is shown', async () => {
  const { loadEpgWindowForChannels } = new EpgController({
    getProfiles: () => [server.requests.length === 0 ? home : { ...home, providerInfo: { moviesCount: 2 } }],
    getCurrentProfile: () => home,
  } as Partial<EpgControllerServices> as EpgControllerServices);
  const epg = await loadEpgWindowForChannels([channel(1001)], ...yesterday);
  expect(epg['1001']?.map(({ title }) => title)).toEqual(titles(1001, yesterday));
});

test.each([
  ['no catch-up', channel(1001, { tvArchive: 0, catchupDays: 0 }), yesterday],
  ['another provider', channel(1001, { providerId: 'list' }), yesterday],
  ['no stream number', channel(1001, { streamId: 'one' }), yesterday],
  ['the future', channel(1001), [NOW + HOUR, NOW + 2 * HOUR] as const],
  ['no time at all', channel(1001), [NOW, NOW] as const],
])('no archive is asked for: %s', async (_, one, [from, to]) => {
  expect(await reads.loadEpgWindowForChannels([one], from, to)).toEqual({});
  expect(server.requests).toHaveLength(0);
});

test('a guide that cannot be read is asked for again', async () => {
  vi.spyOn(db, 'all').mockRejectedValueOnce(new Error('disk'));
  expect(await incomplete([channel(1001)], ...yesterday)).toMatchObject({
    records: {},
    retryAt: NOW + 30_000,
  });
  vi.spyOn(db, 'first').mockRejectedValueOnce(new Error('disk'));
  expect(await reads.getEpgBoundsForChannels([channel(1001)])).toBeNull();
});

test('bounds span the providers', async () => {
  const writer = await getEpgWriteDatabase();
  for (const [providerId, start] of [
    ['home', 0],
    ['list', 5 * HOUR],
  ] as const) {
    const program = { id: 'x', channelId: '7', title: 'x', start: NOW + start, end: NOW + start + HOUR };
    const window = { windowStartMs: program.start, windowEndMs: program.end };
    await replaceProviderEpgSlice(writer, { providerId, programs: [program], ...window });
  }
  await writer.close();
  const channels = [channel(7), channel(7, { providerId: 'list' }), channel(8, { providerId: 'gone' })];
  expect(await reads.getEpgBoundsForChannels(channels)).toEqual({ minStart: NOW, maxEnd: NOW + 6 * HOUR });
  expect(await reads.getEpgBoundsForChannels([channel(8)])).toBeNull();
});

test('channels of the whole library show the guide of their own provider, past and present', async () => {
  const writer = await getEpgWriteDatabase();
  const store = (providerId: string, channelId: string) => {
    const program = { id: 'x', channelId, title: `On ${providerId}`, start: NOW - HOUR, end: NOW + HOUR };
    const window = { windowStartMs: program.start, windowEndMs: program.end };
    return replaceProviderEpgSlice(writer, { providerId, programs: [program], ...window });
  };
  await store('home', 'one.tv');
  await store('list', 'one.tv');
  await store('list', '1002');
  await writer.close();

  const ofHome = (id: number, tvgId?: string) =>
    scopeProviderLibraryItem(channel(id, { tvgId, catchupDays: 1 }), home);
  const ofList = scopeProviderLibraryItem(channel(5, { tvgId: 'one.tv' }), { id: 'list', name: 'List' });
  const shown = [ofHome(1001, 'one.tv'), ofList, ofHome(1002)];
  server.misbehave({ match: 'stream_id=1002', body: '{}' });
  const { records } = await incomplete(shown, NOW - 5 * HOUR, NOW + HOUR);
  const [ofArchive, plain, none] = shown.map((one) =>
    getEpgProgramsForChannel(records, one).map(({ title }) => title),
  );
  expect(ofArchive).toEqual(expect.arrayContaining([titles(1001, [NOW - 5 * HOUR, NOW])[0], 'On home']));
  expect([plain, none]).toEqual([['On list'], []]);
});

test('past programmes have an address where the provider keeps them', () => {
  const url = (one: LibraryChannel) => reads.getCatchupUrl(one, NOW - 2 * HOUR, NOW - HOUR);
  expect(url(channel(1001))).toMatch(`${server.origin}/timeshift/anna/blue%20kettle/60/`);
  const { url: serverUrl, ...login } = server.accounts.xtream;
  profiles[0] = { id: 'home', name: 'Home', type: 'xtream', serverUrl, ...login };
  expect(url(channel(1001))).toMatch(`${server.origin}/timeshift/`);
  const ofList = { providerId: 'list', url: 'http://tv/1', streamId: undefined };
  const unaddressed = channel(1, ofList);
  const shifted = channel(1, { ...ofList, catchupId: 'shift' });
  expect(url(unaddressed)).toBeNull();
  expect(url(shifted)).toMatch(/^http:\/\/tv\/1\?utc=/);
  const offered = [channel(1001), unaddressed, shifted].map(reads.hasCatchup);
  profiles[0] = { id: 'home', name: 'Portal', type: 'stalker' };
  expect(url(channel(1001))).toBeNull();
  expect([...offered, reads.hasCatchup(channel(1001))], 'what has no address is not offered').toEqual([
    true,
    false,
    true,
    false,
  ]);
});

test.each([
  [
    [
      [10, 11],
      [11, 12],
    ],
    true,
  ],
  [
    [
      [11, 12],
      [9, 11],
    ],
    true,
  ],
  [
    [
      [10, 11],
      [11.1, 12],
    ],
    false,
  ],
  [[[10, 11.9]], false],
  [[], false],
])('%j covers 10:30 to 12:00: %s', (spans, isCovered) => {
  const programs = spans.map(([start, end]) => ({ start: start!, end: end! }));
  expect(isArchiveEpgWindowCovered(programs, 10.5, 12)).toBe(isCovered);
});
