import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { EpgWindowRetryError } from '../../epg/archive/EpgWindowRetryError';
import type { EpgProgram, EpgRecord } from '../../library/epgTypes';
import type { LibraryChannel } from '../../library/libraryTypes';
import { EpgWindowLoader } from './EpgWindowLoader';
import { mergeEpgVisibleWindow } from './epgWindowRecords';

const program = (id: string, start: number, end: number, title = id): EpgProgram => ({
  id,
  channelId: 'a',
  title,
  start,
  end,
});
const channel = (tvgId: string) => ({ id: tvgId, tvgId }) as LibraryChannel;

type Answer = EpgRecord | Error | Promise<EpgRecord>;
let answers: Answer[] = [];
const calls: [number, number][] = [];
const load = async (_: unknown, startMs: number, endMs: number) => {
  calls.push([startMs, endMs]);
  const answer = answers.shift() ?? {};
  if (answer instanceof Error) throw answer;
  return answer;
};
const request = (startMs: number, endMs: number, name = 'a', revision = 1) => ({
  channels: [channel(name)],
  channelSignature: name,
  window: { startMs, endMs },
  revision,
  load,
});
const settle = () => vi.advanceTimersByTimeAsync(0);
const titles = (loader: EpgWindowLoader, key = 'a') =>
  loader.loaded.get().records[key]?.map(({ title }) => title);

beforeEach(() => {
  vi.useFakeTimers();
  answers = [];
  calls.length = 0;
});
afterEach(() => void vi.useRealTimers());

test('only the hours that are not there yet are loaded', async () => {
  const loader = new EpgWindowLoader();
  const show = async (startMs: number, endMs: number) => {
    calls.length = 0;
    loader.show(request(startMs, endMs));
    await settle();
    return [...calls];
  };
  answers = [{ a: [program('one', 100, 150), program('two', 150, 250)] }];
  expect(await show(100, 200)).toEqual([[100, 200]]);
  expect(await show(120, 180)).toEqual([]);
  expect(await show(120, 220)).toEqual([[180, 220]]);
  expect(titles(loader)).toEqual(['one', 'two']);
  expect(await show(110, 230)).toEqual([
    [110, 120],
    [220, 230],
  ]);
  expect(await show(500, 600)).toEqual([[500, 600]]);
  expect(titles(loader)).toBeUndefined();
  expect(await show(600, 600)).toEqual([]);
});

test('what arrives after people have moved on is ignored', async () => {
  const loader = new EpgWindowLoader();
  let arrive = (_: EpgRecord) => {};
  answers = [new Promise((resolve) => (arrive = resolve)), { b: [program('late show', 0, 9)] }];
  loader.show(request(0, 10));
  loader.show(request(0, 10, 'b'));
  await settle();
  arrive({ a: [program('old', 0, 9)] });
  await settle();
  expect([titles(loader), titles(loader, 'b')]).toEqual([undefined, ['late show']]);
});

test('a part that fails keeps what is there, and all is asked for again at the earliest time', async () => {
  const loader = new EpgWindowLoader();
  answers = [{ a: [program('one', 100, 200)] }];
  loader.show(request(100, 200));
  await settle();
  const later = Date.now() + 5000;
  answers = [new Error('offline'), new EpgWindowRetryError({ a: [program('two', 200, 300)] }, later)];
  loader.show(request(50, 300));
  await settle();
  expect(titles(loader)).toEqual(['one', 'two']);
  expect(loader.loaded.get().answered).toEqual({ startMs: 50, endMs: 300 });
  calls.length = 0;
  await vi.advanceTimersByTimeAsync(4999);
  expect(calls).toEqual([]);
  await vi.advanceTimersByTimeAsync(1);
  expect(calls).toEqual([[50, 300]]);

  answers = [new EpgWindowRetryError({}, 0)];
  loader.show(request(0, 10, 'b'));
  await settle();
  expect(loader.loaded.get().answered).toBeNull();
  calls.length = 0;
  await vi.advanceTimersByTimeAsync(999);
  expect(calls).toEqual([]);
  loader.close();
  await vi.advanceTimersByTimeAsync(60_000);
  expect(calls).toEqual([]);
});

test('a refreshed guide is loaded again', async () => {
  const loader = new EpgWindowLoader();
  answers = [{ a: [program('old', 0, 9)] }, { a: [program('new', 0, 8)] }];
  loader.show(request(0, 10));
  await settle();
  loader.show(request(0, 10, 'a', 2));
  await settle();
  expect(calls).toHaveLength(2);
  expect(titles(loader)).toEqual(['new']);
});

test('a merged window holds each programme once, in order, and nothing broken', () => {
  const base = {
    a: [program('x', 10, 20, 'old'), program('y', 20, 30), program('gone', 0, 5)],
    other: [program('z', 10, 20)],
  };
  const incoming = {
    a: [
      program('x', 10, 20, 'new'),
      program('w', 5, 10),
      program('bad', 9, 9),
      program('nan', Number.NaN, 9),
    ],
    empty: [program('far', 90, 99)],
  };
  const merged = mergeEpgVisibleWindow(base, incoming, new Set(['a', 'empty']), { startMs: 5, endMs: 25 });
  expect(Object.keys(merged)).toEqual(['a']);
  expect(merged.a?.map(({ title }) => title)).toEqual(['w', 'new', 'y']);
});
