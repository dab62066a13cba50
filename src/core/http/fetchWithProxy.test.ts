import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { createHttpReply } from '../../native/createHttpReply';
import { httpClient } from '../../native/httpClient';
import { type FetchWithProxyOptions, fetchWithProxy } from './fetchWithProxy';

type Answer = number | [status: number, retryAfter: string] | 'refused' | 'silence';

beforeEach(() => {
  vi.useFakeTimers({ now: Date.parse('2025-01-01T20:00:00Z') });
  vi.spyOn(Math, 'random').mockReturnValue(0.5);
});

afterEach(() => {
  vi.useRealTimers();
  vi.restoreAllMocks();
});

/** A server that gives these answers; tells at which times it was asked. */
function serve(answers: Answer[]): number[] {
  const start = Date.now();
  const askedAt: number[] = [];
  vi.spyOn(httpClient, 'request').mockImplementation((url, { signal } = {}) => {
    const answer = answers[askedAt.push(Date.now() - start) - 1];
    if (answer === undefined) throw new Error('One request too many');
    if (answer === 'refused') return Promise.reject(new TypeError('refused'));
    if (answer === 'silence') {
      return new Promise((_, reject) => signal?.addEventListener('abort', () => reject(signal.reason)));
    }
    const [status, retryAfter] = typeof answer === 'number' ? [answer] : answer;
    return Promise.resolve(
      createHttpReply({ url, status, headers: retryAfter ? [['Retry-After', retryAfter]] : [] }, null),
    );
  });
  return askedAt;
}

async function outcome(options: FetchWithProxyOptions): Promise<number | string> {
  const asked = fetchWithProxy('http://tv.example/', options).then(
    (reply) => reply.status,
    (error) => `${error.name}: ${error.message}`,
  );
  await vi.runAllTimersAsync();
  return asked;
}

const TIMEOUT = 'FetchWithProxyTimeoutError: Network error: Timeout';
const FAILED = 'FetchWithProxyNetworkError: Network error: Failed';

test.each<[what: string, FetchWithProxyOptions, Answer[], result: number | string, askedAt: number[]]>([
  ['a passing fault is asked again', {}, [503, 200], 200, [0, 450]],
  ['so is a lost connection', {}, ['refused', 200], 200, [0, 450]],
  ['the last fault is handed on', {}, [500, 500], 500, [0, 450]],
  ['a lasting fault is not asked again', {}, [404], 404, [0]],
  [
    'the wait doubles up to its limit',
    { retries: 5 },
    [500, 500, 500, 500, 500, 200],
    200,
    [0, 450, 1300, 2950, 6200, 11250],
  ],
  ['the server chooses the wait', {}, [[503, '2'], 200], 200, [0, 2000]],
  ['as a date too', {}, [[429, 'Wed, 01 Jan 2025 20:00:03 GMT'], 200], 200, [0, 3000]],
  ['a date that is over means now', {}, [[429, 'Wed, 01 Jan 2025 19:00:00 GMT'], 200], 200, [0, 0]],
  ['a long wait is left to the caller', {}, [[503, '10']], 503, [0]],
  [
    'each attempt has its time',
    { operationName: 'guide' },
    ['silence', 'silence'],
    `${TIMEOUT} (guide)`,
    [0, 15450],
  ],
  ['a POST is sent once', { method: 'POST' }, ['refused'], FAILED, [0]],
  [
    'unless the caller allows more',
    { method: 'POST', retryNonIdempotent: true },
    ['refused', 200],
    200,
    [0, 450],
  ],
])('%s', async (_, options, answers, result, expectedTimes) => {
  const askedAt = serve(answers);
  expect(await outcome(options)).toBe(result);
  expect(askedAt).toEqual(expectedTimes);
});

test.each<[when: string, Answer[], atMs: number]>([
  ['before the first request', [], 0],
  ['during a request that has no limit of its own', ['silence'], 100_000],
  ['during the wait for the next one', [503], 200],
])('the caller can give up %s', async (_, answers, atMs) => {
  const askedAt = serve(answers);
  const caller = new AbortController();
  const reason = new Error('left the screen');
  if (atMs === 0) caller.abort(reason);
  else setTimeout(() => caller.abort(reason), atMs);
  const asked = fetchWithProxy('http://tv.example/', { signal: caller.signal, timeoutMs: 0 });
  const refusal = expect(asked).rejects.toMatchObject({ name: 'FetchWithProxyAbortError', cause: reason });
  await vi.runAllTimersAsync();
  await refusal;
  expect(askedAt).toHaveLength(answers.length);
});
