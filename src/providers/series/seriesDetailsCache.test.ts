import { beforeEach, expect, test, vi } from 'vitest';
import type { SeriesDetails } from './seriesDetails';
import {
  clearProviderSeriesMetadataCache,
  loadProviderSeriesDetails,
  migrateProviderSeriesMetadataCache,
  type SeriesDetailsRequest,
} from './seriesDetailsCache';
import { getProviderSeriesMetadataDatabase } from './seriesMetadataDatabase';

const HOUR = 3_600_000;

function details(name: string, change: Partial<SeriesDetails> = {}): SeriesDetails {
  return {
    seriesMetadata: { name, trailerUrl: null },
    seasons: [],
    source: 'xtream-api',
    completeness: 'partial',
    fetchedAt: 0,
    stale: false,
    ...change,
  };
}

/** A provider that answers when the test says so. */
function provider() {
  const answers: { resolve(value: unknown): void; reject(error: Error): void }[] = [];
  const fetchRemote = vi.fn(() => new Promise((resolve, reject) => answers.push({ resolve, reject })));
  return { fetchRemote, answer: async () => vi.waitUntil(() => answers.shift()) };
}

const load = (request: Partial<SeriesDetailsRequest>) =>
  loadProviderSeriesDetails({
    sourceId: 'p1',
    sourceItemId: '7',
    now: 0,
    fetchRemote: async () => null,
    ...request,
  });
const store = (record: SeriesDetails, request: Partial<SeriesDetailsRequest> = {}) =>
  load({ forceRefresh: true, fetchRemote: async () => record, ...request });
const answerOf = async (request: Partial<SeriesDetailsRequest>) => {
  const answer = await load(request);
  return answer && [answer.seriesMetadata.name, answer.stale];
};

beforeEach(() => clearProviderSeriesMetadataCache());

test('two screens that ask at once share one request', async () => {
  const { fetchRemote, answer } = provider();
  const both = [load({ fetchRemote }), load({ fetchRemote })];
  (await answer()).resolve(details('new'));
  expect((await Promise.all(both)).map((each) => each?.seriesMetadata.name)).toEqual(['new', 'new']);
  expect(fetchRemote).toHaveBeenCalledOnce();
});

test.each([
  ['a running series', details('old'), 24 * HOUR],
  [
    'an ended one',
    details('old', { seriesMetadata: { name: 'old', trailerUrl: null, status: 'Ended' } }),
    336 * HOUR,
  ],
  ['one without episodes', details('old', { completeness: 'empty' }), HOUR / 2],
])('%s is asked for again after its time, and not before', async (_, record, time) => {
  await store(record);
  const { fetchRemote } = provider();
  expect(await answerOf({ fetchRemote, now: time - 1 })).toEqual(['old', false]);
  expect(fetchRemote).not.toHaveBeenCalled();
  expect(await answerOf({ fetchRemote, now: time })).toEqual(['old', true]);
  await vi.waitUntil(() => fetchRemote.mock.calls.length === 1);
});

test('an old record answers at once, the fresh one follows once', async () => {
  await store(details('old'));
  const { fetchRemote, answer } = provider();
  const onRevalidated = vi.fn();
  expect(await answerOf({ fetchRemote, onRevalidated, now: 25 * HOUR })).toEqual(['old', true]);
  (await answer()).resolve(details('new'));
  await vi.waitUntil(() => onRevalidated.mock.calls.length > 0);
  expect(onRevalidated.mock.calls.map(([record]) => record.seriesMetadata.name)).toEqual(['new']);
  expect(await answerOf({ now: 26 * HOUR })).toEqual(['new', false]);
});

test('a provider that fails or answers nonsense leaves the stored record in place', async () => {
  await store(details('old'));
  const failing = { forceRefresh: true, fetchRemote: () => Promise.reject(new Error('down')) };
  expect(await answerOf(failing)).toEqual(['old', true]);
  expect(await answerOf({ forceRefresh: true, fetchRemote: async () => ({ episodes: 5 }) })).toEqual([
    'old',
    true,
  ]);
  expect(await answerOf({})).toEqual(['old', false]);
  await expect(load({ ...failing, sourceItemId: '8' })).rejects.toThrow('down');
});

test('what arrives after the cache was cleared is dropped', async () => {
  const { fetchRemote, answer } = provider();
  const early = load({ fetchRemote });
  const late = await answer();
  await clearProviderSeriesMetadataCache('p1');
  late.resolve(details('of the old account'));
  expect(await early).toBeNull();
  expect(await answerOf({ fetchRemote: async () => details('of the new account') })).toEqual([
    'of the new account',
    false,
  ]);
});

test('details move along with changed playlist ids, and never over newer ones', async () => {
  await store(details('a'), { sourceItemId: 'a' });
  await store(details('b'), { sourceItemId: 'b' });
  await store(details('b2'), { sourceItemId: 'b2' });
  const alias = (oldItemId: string, newItemId: string) =>
    ({ providerId: 'p1', section: 'series', oldItemId, newItemId }) as const;
  await migrateProviderSeriesMetadataCache('p1', [alias('a', 'x'), alias('x', 'a2'), alias('b', 'b2')]);
  const names = ['a', 'a2', 'b', 'b2'].map((sourceItemId) => answerOf({ sourceItemId }));
  expect(await Promise.all(names)).toEqual([null, ['a', false], null, ['b2', false]]);
});

test('a full disk has no place for what the provider answers, and people see it all the same', async () => {
  await store(details('old'));
  const full = Object.assign(new Error('The disk is full'), { code: 'SQLITE_FULL' });
  const run = vi.spyOn(await getProviderSeriesMetadataDatabase(), 'run').mockRejectedValue(full);
  const fetchRemote = async () => details('new');
  expect(await answerOf({ sourceItemId: '8', fetchRemote })).toEqual(['new', false]);
  const onRevalidated = vi.fn();
  expect(await answerOf({ fetchRemote, onRevalidated, now: 25 * HOUR })).toEqual(['old', true]);
  await vi.waitUntil(() => onRevalidated.mock.calls.length > 0);
  run.mockRestore();
});

test('details that nobody has looked at for two months go', async () => {
  const stored = async () => {
    const ids = 'SELECT source_item_id AS id FROM provider_series_metadata ORDER BY id';
    return (await (await getProviderSeriesMetadataDatabase()).all<{ id: string }>(ids)).map(({ id }) => id);
  };
  for (const [day, sourceItemId] of ['a', 'b', 'c'].entries())
    await store(details('old'), { sourceItemId, now: day * 24 * HOUR });
  await store(details('new'), { sourceItemId: 'd', now: 60 * 24 * HOUR });
  expect(await stored()).toEqual(['a', 'b', 'c', 'd']);
  await store(details('new'), { sourceItemId: 'a', now: 76 * 24 * HOUR });
  expect(await stored()).toEqual(['a', 'c', 'd']);
});
