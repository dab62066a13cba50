import { expect, onTestFinished, test, vi } from 'vitest';
import { ClosedConnections } from './ClosedConnections';

const HOME = new URL('http://tv.example:8080/live/1.ts');

/** The seconds after a closing at which a server that always answers the same is asked. */
function tries(answer: (second: number) => [status: number, retryAfter?: string], first = 0): number[] {
  vi.useFakeTimers({ now: 0 });
  onTestFinished(() => void vi.useRealTimers());
  const closed = new ClosedConnections();
  closed.note(new URL('http://tv.example/movie/7.mkv'));
  const seconds: number[] = [];
  for (let pause: number | null = first * 1000; pause !== null; ) {
    vi.advanceTimersByTime(pause);
    const second = performance.now() / 1000;
    // Each try comes a little late, so that the server has heard of the closing.
    seconds.push(Math.floor(second * 10) / 10);
    pause = closed.pauseAfter(HOME, ...answer(second));
  }
  return seconds;
}

test.each<[string, number[], number[]]>([
  ['asked at once', [403], [0, 0.5, 1, 1.5, 2, 3, 5]],
  ['asked between two tries', [401, 0.7], [0.7, 1, 1.5, 2, 3, 5]],
  ['asked much later', [429, 5.1], [5.1]],
  ['without the stream', [404], [0]],
])('a server that refuses after a closing, %s', (_, [status = 0, first], expected) => {
  expect(tries(() => [status], first)).toEqual(expected);
});

test('a server is not asked before the time that it names', () => {
  expect(tries((second) => (second === 0 ? [429, '1.2'] : [429]))).toEqual([0, 1.5, 2, 3, 5]);
  const date = new Date(3000).toUTCString();
  expect(tries((second) => (second < 1 ? [458, date] : [403]))).toEqual([0, 3, 5]);
  expect(tries(() => [509, '60'])).toEqual([0]);
});

test('another server knows nothing of it', () => {
  const closed = new ClosedConnections();
  closed.note(new URL('http://other.example/1.ts'));
  expect(closed.pauseAfter(HOME, 403)).toBeNull();
});
