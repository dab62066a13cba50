import { afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import type { EpgProgram, EpgRecord } from '../../library/epgTypes';
import { clearEpgDatabase } from '../../library/guide/deleteEpg';
import { getEpgDatabase, getEpgWriteDatabase } from '../../library/guide/epgDatabase';
import { replaceProviderEpgSlice } from '../../library/guide/replaceProviderEpgSlice';
import { ALL_PROVIDERS_SCOPE } from '../../library/scoping/libraryScope';
import { appLifecycle } from '../../native/appLifecycle';
import type { Off } from '../../native/off';
import type { SqlDatabase } from '../../native/sqlEngine';
import { ChannelPrograms } from '../channels/ChannelPrograms';
import { findCurrentAndNextPrograms } from './currentProgram';
import { type NowNextInput, NowNextPublisher } from './NowNextPublisher';

const MINUTE = 60_000;
const EIGHT = Date.parse('2026-03-01T20:00:00Z');

function program(title: string, from: number, to: number, channelId = 'a'): EpgProgram {
  const start = EIGHT + from * MINUTE;
  return { id: title, channelId, title, description: '', start, end: EIGHT + to * MINUTE };
}

let db: SqlDatabase;
let publisher: NowNextPublisher;
let stopFollowing: Off | undefined;

beforeAll(async () => {
  db = await getEpgDatabase();
});
beforeEach(async () => {
  vi.useFakeTimers({ toFake: ['Date', 'setTimeout', 'clearTimeout'], now: EIGHT });
  await clearEpgDatabase(db);
  publisher = new NowNextPublisher();
});
afterEach(() => {
  stopFollowing?.();
  vi.restoreAllMocks();
  vi.useRealTimers();
});

async function store(providerId: string, programs: EpgProgram[]): Promise<void> {
  const writer = await getEpgWriteDatabase();
  const window = { windowStartMs: EIGHT - 60 * MINUTE, windowEndMs: EIGHT + 600 * MINUTE };
  await replaceProviderEpgSlice(writer, { providerId, programs, ...window });
  await writer.close();
}

const titles = () =>
  Object.fromEntries(
    Object.entries(publisher.published.get().epg).map(([key, list]) => [key, list.map(({ title }) => title)]),
  );

/** A refresh has ended when the next one is planned. */
async function refreshed(): Promise<void> {
  while (vi.getTimerCount() === 0) await new Promise((resolve) => setImmediate(resolve));
}

async function follow(
  more: Partial<NowNextInput> = {},
  fallbackEpg?: EpgRecord,
  followNews?: ChannelPrograms['subscribe'],
): Promise<void> {
  stopFollowing?.();
  const input = { profiles: [{ id: 'p' }, { id: 'q' }], scope: ALL_PROVIDERS_SCOPE, sourceRevision: 0 };
  stopFollowing = publisher.follow({ ...input, isResetting: false, ...more }, fallbackEpg, followNews);
  await refreshed();
}

async function passTime(ms: number): Promise<void> {
  vi.advanceTimersByTime(ms);
  await refreshed();
}

test('a channel is read again when its programme ends, and no other one', async () => {
  await store('p', [program('News', 0, 60), program('Film', 60, 150), program('Night', 150, 200)]);
  await store('q', [program('Match', -30, 90, 'b'), program('Later', 300, 330, 'b')]);
  vi.setSystemTime(EIGHT + 59.5 * MINUTE);
  await follow();
  expect(titles()).toEqual({ 'p:live:a': ['News', 'Film'], 'q:live:b': ['Match', 'Later'] });

  const read = vi.spyOn(db, 'all');
  await passTime(29_999);
  expect(read).not.toHaveBeenCalled();
  await passTime(1);
  expect(titles()).toEqual({ 'p:live:a': ['Film', 'Night'], 'q:live:b': ['Match', 'Later'] });
  expect(read.mock.calls.map(([, values]) => values?.[0])).toEqual(['a']);

  const published = publisher.published.get();
  await passTime(29 * MINUTE);
  expect(publisher.published.get()).toBe(published);
  await follow({ scope: { type: 'profile', profileId: 'q' } });
  expect(titles()).toEqual({ 'q:live:b': ['Match', 'Later'] });
});

test('channels that a provider has just told of are read soon, and nobody waits for the others meanwhile', async () => {
  await store('p', [program('News', 0, 60), program('Later', 20, 90, 'b')]);
  const channelPrograms = new ChannelPrograms();
  await follow({}, undefined, channelPrograms.subscribe);
  expect(titles()).toEqual({ 'p:live:a': ['News'], 'p:live:b': ['Later'] });

  const read = vi.spyOn(db, 'all');
  const shown: number[] = [];
  publisher.published.subscribe(() => shown.push(Object.keys(titles()).length));
  const told = { startMs: EIGHT - 60 * MINUTE, endMs: EIGHT + 600 * MINUTE, shouldContinue: () => true };
  for (const [key, title] of [
    ['b', 'Match'],
    ['c', 'Film'],
  ] as const) {
    const programs = [program(title, -10, 20, key)];
    await channelPrograms.add({ profileId: 'p', channelKeys: [key], programs, ...told });
  }
  await passTime(300);
  await vi.waitFor(() => expect(titles()).toMatchObject({ 'p:live:c': ['Film'] }));
  expect(titles()).toEqual({
    ...{ 'p:live:a': ['News'], 'p:live:b': ['Match', 'Later'] },
    'p:live:c': ['Film'],
  });
  expect(shown).toEqual([3]);
  expect(read.mock.calls.map(([, values]) => values?.slice(0, 2))).toEqual([['b', 'c']]);
});

test('a device that wakes up shows what is on now', async () => {
  await store('p', [program('News', 0, 60), program('Film', 60, 150)]);
  const lifecycle = vi.spyOn(appLifecycle, 'subscribe');
  await follow();
  vi.setSystemTime(EIGHT + 100 * MINUTE);
  lifecycle.mock.lastCall?.[0]('active');
  await refreshed();
  expect(titles()).toEqual({ 'p:live:a': ['Film'] });
});

test('a clock that is put back takes the programmes along', async () => {
  await store('p', [program('News', 0, 60), program('Film', 60, 150), program('Night', 150, 400)]);
  vi.setSystemTime(EIGHT + 160 * MINUTE);
  await follow();
  expect(titles()).toEqual({ 'p:live:a': ['Night'] });
  vi.setSystemTime(EIGHT);
  await passTime(MINUTE);
  expect(titles()).toEqual({ 'p:live:a': ['News', 'Film'] });
});

test('without its database the guide in memory is the answer', async () => {
  await store('p', [program('News', 0, 60), program('Film', 60, 150)]);
  const read = vi.spyOn(db, 'all').mockRejectedValue(new Error('disk'));
  const warn = vi.spyOn(console, 'warn').mockImplementation(() => {});
  await follow({}, { x: [program('Old', -60, 0), program('Memory', 0, 30), program('Next', 40, 50)] });
  expect(titles()).toEqual({ x: ['Memory', 'Next'] });
  expect(warn).toHaveBeenCalledOnce();

  read.mockRestore();
  await passTime(MINUTE);
  expect(titles()).toEqual({ 'p:live:a': ['News', 'Film'] });

  const disk = new Error('disk');
  vi.spyOn(db, 'all').mockRejectedValueOnce(disk).mockRejectedValueOnce(disk);
  for (const minutes of [59, 1]) {
    await passTime(minutes * MINUTE);
    expect(titles()).toEqual({ 'p:live:a': ['News', 'Film'] });
  }
  await passTime(MINUTE);
  expect(titles()).toEqual({ 'p:live:a': ['Film'] });
});

test('an input that was replaced publishes nothing more', async () => {
  await store('p', [program('News', 0, 60)]);
  const input = {
    profiles: [{ id: 'p' }],
    scope: ALL_PROVIDERS_SCOPE,
    sourceRevision: 0,
    isResetting: false,
  };
  publisher.follow(input)();
  await follow({ profiles: [] });
  expect(publisher.published.get().input).not.toBe(input);
  expect(titles()).toEqual({});
});

test.each([
  [[], 0, null, null],
  [[[0, 60]], -1, null, 0],
  [
    [
      [0, 60],
      [90, 120],
    ],
    30,
    0,
    1,
  ],
  [
    [
      [0, 60],
      [90, 120],
    ],
    60,
    null,
    1,
  ],
  [
    [
      [0, 60],
      [60, 120],
      [120, 180],
    ],
    60,
    1,
    2,
  ],
  [
    [
      [0, 60],
      [60, 120],
      [120, 180],
    ],
    179,
    2,
    null,
  ],
])('of %j at %d the current one is %s and the next one %s', (spans, at, current, next) => {
  const programs = spans.map(([from, to]) => program('x', from!, to!));
  expect(findCurrentAndNextPrograms(programs, new Date(EIGHT + at * MINUTE))).toEqual({
    currentProgram: programs[current ?? -1] ?? null,
    nextProgram: programs[next ?? -1] ?? null,
    currentIndex: current ?? -1,
    nextIndex: next ?? -1,
  });
});
