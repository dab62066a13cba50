import { expect, test } from 'vitest';
import {
  type EpgRefreshResult,
  type EpgRefreshStatus,
  getEpgRetryDelayMs,
  getMissingEpgSources,
  parseEpgRefreshStatus,
  updateEpgRefreshStatus,
} from './epgRefreshStatus';

const FAILED_THRICE: EpgRefreshStatus = {
  outcome: 'error',
  lastAttemptAt: 10,
  lastSuccessfulCheckAt: 1,
  lastContentChangedAt: 2,
  lastPublishedAt: 3,
  consecutiveFailures: 3,
  retryAt: 120_010,
};
const NOW = 1_000_000;
const settled = { consecutiveFailures: 0, retryAt: null };
const failed = { consecutiveFailures: 4, retryAt: NOW + 240_000 };

const results: [EpgRefreshResult, Partial<EpgRefreshStatus>][] = [
  [{ status: 'stale' }, { lastAttemptAt: 10 }],
  [{ status: 'loaded', source: 'db-cache-hit' }, { outcome: 'cache-hit' }],
  [
    { status: 'loaded', source: 'xmltv-sqlite-stream' },
    {
      outcome: 'success',
      ...settled,
      lastSuccessfulCheckAt: NOW,
      lastContentChangedAt: NOW,
      lastPublishedAt: NOW,
    },
  ],
  [
    { status: 'loaded', published: true, contentChanged: false },
    { outcome: 'success', ...settled, lastSuccessfulCheckAt: NOW, lastPublishedAt: NOW },
  ],
  [
    { status: 'loaded', published: false },
    { outcome: 'success', ...settled, lastSuccessfulCheckAt: NOW },
  ],
  [
    { status: 'unchanged', reason: 'not-modified', successfulCheck: true },
    { outcome: 'unchanged', ...settled, lastSuccessfulCheckAt: NOW },
  ],
  [
    { status: 'unchanged', reason: 'no-source', sourceFailures: 2 },
    { outcome: 'no-source', ...settled },
  ],
  [{ status: 'aborted' }, { outcome: 'aborted', ...settled }],
  [
    { status: 'loaded', source: 'db-cache-fallback', successfulCheck: false, foundNoRoom: true },
    { outcome: 'no-room', ...settled },
  ],
  [
    { status: 'loaded', successfulCheck: false },
    { outcome: 'error', ...failed },
  ],
  [{ status: 'unchanged' }, { outcome: 'error', ...failed }],
  [{ status: 'error' }, { outcome: 'error', ...failed }],
  [
    { status: 'unchanged', successfulCheck: true, sourceFailures: 1 },
    { outcome: 'partial', ...failed },
  ],
  [
    { status: 'loaded', source: 'db-cache-fallback' },
    { outcome: 'cache-fallback', ...failed },
  ],
  [
    { status: 'unchanged', reason: 'rate-limited', retryAfterMs: 500_000 },
    { outcome: 'rate-limited', ...failed, retryAt: NOW + 500_000 },
  ],
];

test.each(results)('after %o', (result, changes) => {
  const status = updateEpgRefreshStatus(FAILED_THRICE, result, NOW);
  expect(status).toEqual({ ...FAILED_THRICE, lastAttemptAt: NOW, ...changes });
  expect(parseEpgRefreshStatus(JSON.stringify(status))).toEqual(status);
});

test('retries come later with each failure, or when the server says', () => {
  const delays = [1, 2, 6, 7, 50, Number.NaN].map((failures) => getEpgRetryDelayMs(failures));
  expect(delays).toEqual([30_000, 60_000, 960_000, 1_800_000, 1_800_000, 30_000]);
  const asked = [120_000, 90_000_000, -5, Number.NaN].map((wait) => getEpgRetryDelayMs(1, wait));
  expect(asked).toEqual([120_000, 86_400_000, 30_000, 30_000]);
});

test('an address that is dead for good has the whole guide loaded once a day, not every half an hour', () => {
  const often = { ...FAILED_THRICE, consecutiveFailures: 20 };
  const retryAfter = (successfulCheck: boolean) =>
    updateEpgRefreshStatus(often, { status: 'loaded', sourceFailures: 1, successfulCheck }, NOW).retryAt! -
    NOW;
  expect([retryAfter(true), retryAfter(false)]).toEqual([86_400_000, 1_800_000]);
});

test.each([
  ['its time has come', -1, true],
  ['it has time', 60_000, false],
  ['the clock was ahead', 172_800_000, true],
])('a source that is missing is asked again when %s', (_, waitMs, areDue) => {
  const result = { status: 'loaded', sourceFailures: 1, missingSourceIds: ['a'] } as const;
  const status = { ...updateEpgRefreshStatus(undefined, result, NOW), retryAt: NOW + waitMs };
  expect(getMissingEpgSources(status, NOW)).toEqual({ ids: ['a'], areDue });
  const settled = updateEpgRefreshStatus(status, { status: 'loaded' }, NOW);
  expect(getMissingEpgSources(settled, NOW)).toBeUndefined();
});

test.each([
  ['no text', ''],
  ['no JSON', '{'],
  ['no record', 'null'],
  ['a missing time', JSON.stringify({ ...FAILED_THRICE, retryAt: undefined })],
  ['half a failure', JSON.stringify({ ...FAILED_THRICE, consecutiveFailures: 1.5 })],
  ['a time before all time', JSON.stringify({ ...FAILED_THRICE, lastAttemptAt: -1 })],
  ['an unknown outcome', JSON.stringify({ ...FAILED_THRICE, outcome: 'fine' })],
])('a stored status with %s counts as none', (_, text) => {
  expect(parseEpgRefreshStatus(text)).toBeUndefined();
});
