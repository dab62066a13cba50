import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { ReconnectPolicy, type WatchedPlayback } from './ReconnectPolicy';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

const playing: WatchedPlayback = {
  isFocused: true,
  isPaused: false,
  streamId: 'news',
  streamUrl: 'http://tv/news',
  nativeLiveReconnect: false,
};

function start(playback = playing) {
  const failures: unknown[] = [];
  const policy = new ReconnectPolicy((message) => failures.push(message));
  policy.follow(playback);
  const state = () => {
    const { playbackStatus, reconnectNonce } = policy.published.get();
    return `${playbackStatus} ${reconnectNonce}`;
  };
  return { policy, failures, state };
}

test('a stream that never shows a picture is started again three times, ever later, and then given up', () => {
  const { policy, failures, state } = start();
  for (const [attempt, delay] of [1200, 2500, 4500].entries()) {
    policy.scheduleReconnect('broken');
    policy.scheduleReconnect('again');
    expect(state()).toBe(`reconnecting ${attempt}`);
    vi.advanceTimersByTime(delay - 1);
    expect(state()).toBe(`reconnecting ${attempt}`);
    vi.advanceTimersByTime(1);
    expect(state()).toBe(`buffering ${attempt + 1}`);
  }
  policy.scheduleReconnect('broken for good');
  policy.reportProgress();
  policy.setPlaybackPlaying();
  expect([state(), failures]).toEqual(['failed 3', ['broken for good']]);
  policy.retryNow();
  expect(state()).toBe('buffering 4');
});

test('each first frame gives a stream all its attempts back', () => {
  const { policy, state } = start();
  for (let round = 1; round <= 5; round++) {
    policy.scheduleReconnect('broken');
    vi.advanceTimersByTime(1200);
    policy.setPlaybackPlaying();
    expect(state()).toBe(`playing ${round}`);
  }
});

test.each([
  ['HTTP 403', playing],
  ['Forbidden', playing],
  ['broken', { ...playing, nativeLiveReconnect: true }],
])('"%s" is final', (message, playback) => {
  const { policy, failures, state } = start(playback);
  policy.scheduleReconnect(message);
  expect([state(), failures]).toEqual(['failed 0', [message]]);
});

test('after a pause of any length, a stream has as long to go on as any other', () => {
  const { policy, state } = start();
  policy.setPlaybackPlaying();
  policy.follow({ ...playing, isPaused: true });
  vi.advanceTimersByTime(60_000);
  policy.follow(playing);
  expect(state()).toBe('playing 0');
  vi.advanceTimersByTime(3_000);
  policy.lookForStall();
  expect(state()).toBe('playing 0');
  vi.advanceTimersByTime(1_000);
  policy.lookForStall();
  expect(state()).toBe('buffering 0');
});

test('an error while paused, or a pause while a start waits, is made up for when playback goes on', () => {
  const { policy, state } = start();
  const paused = { ...playing, isPaused: true };
  policy.follow(paused);
  policy.scheduleReconnect('broken');
  vi.advanceTimersByTime(60_000);
  expect(state()).toBe('playing 0');
  policy.follow(playing);
  expect(state()).toBe('reconnecting 0');

  policy.follow(paused);
  vi.advanceTimersByTime(60_000);
  policy.follow(playing);
  vi.advanceTimersByTime(1200);
  expect(state()).toBe('buffering 1');
});

test('another stream begins without the troubles of the last', () => {
  const { policy, state } = start();
  policy.setPlaybackFailed();
  policy.follow({ ...playing, streamId: 'sport' });
  expect(state()).toBe('buffering 0');
});

test('silence shows as buffering, and a late first frame heals what was not final', () => {
  const { policy, state } = start();
  policy.reportProgress();
  vi.advanceTimersByTime(3501);
  policy.lookForStall();
  expect(state()).toBe('buffering 0');
  policy.setPlaybackFailed('firstFrameTimeout');
  policy.reportProgress();
  expect(state()).toBe('failed 0');
  policy.setPlaybackPlaying();
  expect(state()).toBe('playing 0');
});
