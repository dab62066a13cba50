import { afterAll, afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { type ProviderServer, startProviderServer } from '../../../tests/provider/startProviderServer';
import { requireRoom } from '../../core/database/requireRoom';
import type { ProviderProfile } from '../../core/providerProfile';
import { AsyncStorage } from '../../core/storage/asyncStorage';
import type { EpgRecord } from '../../library/epgTypes';
import { clearEpgDatabase } from '../../library/guide/deleteEpg';
import { getEpgDatabase } from '../../library/guide/epgDatabase';
import type { LibraryChannel } from '../../library/libraryTypes';
import type { SqlDatabase } from '../../native/sqlEngine';
import { IDLE_LIBRARY_LOAD_STATUS } from '../../providers/libraryLoadStatus';
import type { LibraryLoadProgress } from '../../providers/libraryLoadTypes';
import type { EpgLoadResult } from '../load/epgLoadTypes';
import { loadIptvEpg } from '../load/loadIptvEpg';
import { EpgController, type LoadEpgOptions } from './EpgController';

vi.mock('../../core/database/requireRoom', { spy: true });

const HOUR = 3_600_000;
const NOW = Date.parse('2026-03-01T20:00:00Z');

let server: ProviderServer;
let db: SqlDatabase;
let home: ProviderProfile;
let other: ProviderProfile;
let owner: ReturnType<typeof createOwner>;

beforeAll(async () => {
  server = await startProviderServer({ size: { channels: 1 } });
  db = await getEpgDatabase();
});
afterAll(() => server.close());
beforeEach(async () => {
  vi.useFakeTimers({ toFake: ['Date', 'setTimeout', 'clearTimeout', 'performance'], now: NOW });
  vi.spyOn(console, 'warn').mockImplementation(() => {});
  vi.spyOn(console, 'error').mockImplementation(() => {});
  server.behave();
  server.misbehave({ match: 'guide.xml', body: guide('News') });
  server.requests.length = 0;
  await clearEpgDatabase(db);
  await AsyncStorage.clear();
  home = { id: 'home', name: 'Home', type: 'm3u', epgUrl: `${server.origin}/guide.xml` };
  other = { ...home, id: 'other', name: 'Other' };
  owner = createOwner();
});
afterEach(() => {
  owner.controller.stop();
  vi.restoreAllMocks();
  vi.useRealTimers();
});

function guide(title: string): string {
  const time = (ms: number) => new Date(ms).toISOString().replace(/\D/g, '').slice(0, 14);
  return `<tv><programme start="${time(NOW - HOUR)}" stop="${time(NOW + HOUR)}" channel="one"><title>${title}</title></programme></tv>`;
}

/** What the controller works for, with the values that it writes. */
function createOwner() {
  const state = {
    profiles: [home, other],
    current: home as ProviderProfile | null,
    epg: {} as EpgRecord,
    epgs: new Map<string, EpgRecord>() as ReadonlyMap<string, EpgRecord>,
    urls: [] as string[],
    isLoading: false,
    hasToldDiskFull: false,
    panel: IDLE_LIBRARY_LOAD_STATUS,
    panelProgress: [] as number[],
  };
  const controller = new EpgController({
    loadIptvEpg,
    getProfiles: () => state.profiles,
    getCurrentProfile: () => state.current,
    getEpg: () => state.epg,
    setEpg: (epg) => {
      state.epg = epg;
    },
    getProfileEpgs: () => state.epgs,
    tellGuideHasGrown() {},
    setProfileEpgs: (epgs) => {
      state.epgs = epgs;
    },
    getGlobalAdditionalEpgUrls: () => state.urls,
    isLibraryLoading: () => state.isLoading,
    tellDiskFull: () => {
      state.hasToldDiskFull = true;
    },
    setLibraryLoadStatus: (update) => {
      state.panel = update(state.panel);
      state.panelProgress.push(state.panel.progress);
    },
  });
  return Object.assign(state, { controller });
}

const channels: LibraryChannel[] = [{ id: 'one', name: 'One', url: '' }];
const load = (forceUpdate = false, options: LoadEpgOptions = {}) =>
  owner.controller.loadEPG(forceUpdate, { channelsOverride: channels, ...options });
const titleOf = (epg: EpgRecord | undefined) => epg?.one?.[0]?.title;
const storedStatus = async (id = 'home') =>
  JSON.parse((await AsyncStorage.getItem(`epg_refresh_status_${id}`)) ?? 'null');

async function until(condition: () => unknown): Promise<void> {
  while (!condition()) await new Promise((resolve) => setImmediate(resolve));
}

test('equal requests share one load; the guide is kept, shown and put on record', async () => {
  const results: EpgLoadResult[] = [];
  const progress: LibraryLoadProgress[] = [];
  const onResult = (result: EpgLoadResult) => results.push(result);
  const first = load(false, { onResult });
  await until(() => server.requests.length > 0);
  const second = load(false, { onResult, onProgress: (each) => progress.push(each) });
  expect(progress).toHaveLength(1);
  await Promise.all([first, second]);

  expect(server.requests).toHaveLength(1);
  expect(results).toHaveLength(2);
  expect(results[1]).toBe(results[0]);
  expect(titleOf(owner.epg)).toBe('News');
  expect(owner.epgs.get('home')).toBe(owner.epg);
  expect(await storedStatus()).toMatchObject({ outcome: 'success', lastPublishedAt: NOW, retryAt: null });
  expect(owner.panelProgress).toEqual(
    [...owner.panelProgress]
      .sort((a, b) => a - b)
      .slice(1)
      .concat(0),
  );
  expect(owner.panel).toBe(IDLE_LIBRARY_LOAD_STATUS);
});

test('a provider without a guide is put on record as well', async () => {
  home.epgUrl = undefined;
  const onResult = vi.fn();
  await load(false, { onResult, channelsOverride: [] });
  expect(onResult).toHaveBeenCalledWith({ status: 'unchanged', reason: 'no-source' });
  expect(await storedStatus()).not.toBeNull();
  expect(owner.panel).toBe(IDLE_LIBRARY_LOAD_STATUS);
});

test('another request ends the running load without a trace', async () => {
  server.misbehave({ match: 'never', silent: true });
  home.epgUrl = `${server.origin}/never`;
  const onResult = vi.fn();
  const first = load(false, { onResult });
  await until(() => server.requests.length > 0);
  expect(owner.panel).toMatchObject({ isActive: true, phase: 'epg', profileName: 'Home' });
  await load(false, { profileOverride: other });
  await first;
  expect(onResult).not.toHaveBeenCalled();
  expect(await storedStatus()).toBeNull();
  expect(owner.panel).toBe(IDLE_LIBRARY_LOAD_STATUS);
  expect([owner.epg, titleOf(owner.epgs.get('other'))]).toEqual([{}, 'News']);
});

test('a load right after the last one is left out, as long as nothing has changed', async () => {
  const onResult = vi.fn();
  const isAnswered = async (forceUpdate?: boolean) => {
    onResult.mockClear();
    await load(forceUpdate, { onResult });
    return onResult.mock.calls.length === 1;
  };
  expect(await isAnswered()).toBe(true);
  vi.advanceTimersByTime(4_999);
  expect(await isAnswered()).toBe(false);
  vi.advanceTimersByTime(1);
  expect(await isAnswered()).toBe(true);
  expect(await isAnswered(true)).toBe(true);
  expect(await isAnswered()).toBe(false);
  owner.urls = [`${server.origin}/guide.xml?more`];
  expect(await isAnswered()).toBe(true);
  owner.controller.clearEpgRuntimeForProfile('home');
  expect(await isAnswered()).toBe(true);
});

test('a guide that finds no room says so, and waits for its usual time', async () => {
  const error = Object.assign(new Error('The disk is full'), { code: 'SQLITE_FULL' });
  vi.mocked(requireRoom).mockRejectedValueOnce(error);
  await load(false, { profileOverride: other });
  expect(owner.hasToldDiskFull).toBe(false);
  vi.mocked(requireRoom).mockRejectedValueOnce(error);
  await load(true);
  expect(owner.hasToldDiskFull).toBe(true);
  expect(await storedStatus()).toMatchObject({ outcome: 'no-room', retryAt: null });
  expect(vi.getTimerCount()).toBe(0);
});

test('a failed load is repeated when its time has come and no other one runs', async () => {
  server.behave();
  server.misbehave({ match: 'guide.xml', status: 404, times: 1 }, { match: 'never', silent: true });
  await load();
  expect(await storedStatus()).toMatchObject({ consecutiveFailures: 1, retryAt: NOW + 30_000 });

  const stop = new AbortController();
  const profileOverride = { ...other, epgUrl: `${server.origin}/never` };
  const running = load(false, { profileOverride, signal: stop.signal });
  await until(() => server.requests.length === 2);
  vi.advanceTimersByTime(30_500);
  expect(server.requests).toHaveLength(2);
  stop.abort();
  await running;
  server.misbehave({ match: 'guide.xml', body: guide('Repeated') });
  const edited = { ...home, name: 'Edited' };
  owner.profiles = [edited];
  vi.advanceTimersByTime(1_000);
  await until(() => owner.epgs.has('home'));
  expect(server.requests.at(-1)!.headers).toMatchObject({ 'cache-control': 'no-cache' });
  expect(await storedStatus()).toMatchObject({ outcome: 'success', consecutiveFailures: 0 });
});

test('a load that another one ended is made up for, and a repetition that was due stays due', async () => {
  server.behave();
  server.misbehave(
    { match: 'slow', silent: true, times: 1 },
    { match: 'broken', status: 404, times: 1 },
    { match: '.xml', body: guide('News') },
  );
  other.epgUrl = `${server.origin}/slow.xml`;
  const former: EpgRecord = {};
  owner.epgs = new Map([['other', former]]);
  const background = load(false, { profileOverride: other });
  await until(() => server.requests.length === 1);
  await Promise.all([background, load()]);
  expect(owner.epgs.get('other')).toBe(former);
  vi.advanceTimersByTime(1_000);
  await until(() => owner.epgs.get('other') !== former);

  home.epgUrl = `${server.origin}/broken.xml`;
  await load(true);
  const { retryAt } = await storedStatus();
  await load(true, { signal: AbortSignal.abort() });
  server.requests.length = 0;
  vi.advanceTimersByTime(retryAt - Date.now() - 1);
  expect(server.requests).toHaveLength(0);
  vi.advanceTimersByTime(1);
  await until(() => server.requests.length === 1);
});

test('a load is made up for, too, when its provider was asked once more by somebody who has left', async () => {
  server.behave();
  server.misbehave(
    { match: 'guide.xml', silent: true, times: 2 },
    { match: 'guide.xml', body: guide('News') },
  );
  const first = load();
  await until(() => server.requests.length === 1);
  const visit = new AbortController();
  const second = load(true, { signal: visit.signal });
  await until(() => server.requests.length === 2);
  visit.abort();
  await Promise.all([first, second]);
  vi.advanceTimersByTime(1_000);
  await until(() => owner.epgs.has('home'));
});

test('a removed provider is not asked again', async () => {
  server.behave();
  server.misbehave({ match: 'guide.xml', status: 404 });
  await load();
  owner.profiles = [other];
  vi.advanceTimersByTime(60_000);
  expect(server.requests).toHaveLength(1);
  expect(vi.getTimerCount()).toBe(0);
});

test('a published guide that cannot be read back blanks nothing', async () => {
  await load();
  const shown = owner.epg;
  server.behave();
  server.misbehave({ match: 'guide.xml', body: guide('Film') });
  const all = db.all.bind(db);
  let reads = 0;
  vi.spyOn(db, 'all').mockImplementation((...query) => {
    reads += 1;
    return reads === 1 ? all(...query) : Promise.reject(new Error('disk'));
  });
  const onResult = vi.fn();
  await load(true, { onResult });
  expect(onResult).toHaveBeenCalledWith(expect.objectContaining({ hydrationFailed: true, data: {} }));
  expect(await storedStatus()).toMatchObject({ outcome: 'success' });
  expect(owner.epg).toEqual(shown);
  // What reads the database anew does so for a new record.
  expect(owner.epg).not.toBe(shown);
  expect(owner.epgs.get('home')).toBe(owner.epg);
});

test('a load that was stopped is not the answer to a new request', async () => {
  server.behave();
  server.misbehave(
    { match: 'guide.xml', silent: true, times: 1 },
    { match: 'guide.xml', body: guide('News') },
  );
  const stopped = load();
  await until(() => server.requests.length > 0);
  owner.controller.clearEpgRuntimeForProfile('home');
  await Promise.all([stopped, load()]);
  expect(titleOf(owner.epg)).toBe('News');
});

test('while a library loads, the panel is left alone', async () => {
  owner.isLoading = true;
  await load();
  expect(owner.panelProgress).toEqual([]);
});

test("a caller's failure reaches all who wait, and nothing is shown", async () => {
  const onResult = () => Promise.reject(new Error('caller'));
  const both = await Promise.allSettled([load(false, { onResult }), load()]);
  expect(both.map(({ status }) => status)).toEqual(['rejected', 'rejected']);
  expect(await storedStatus()).toMatchObject({ outcome: 'success' });
  expect([owner.epg, owner.epgs.size]).toEqual([{}, 0]);
});
