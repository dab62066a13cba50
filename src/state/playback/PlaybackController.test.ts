import { expect, test, vi } from 'vitest';
import type { PlaybackStream } from '../../library/playback/PlaybackStream';
import { PlaybackController } from './PlaybackController';

const stream = (id: string): PlaybackStream => ({ id, name: id, type: 'live', url: '' });

interface Request {
  signal: AbortSignal;
  resolve(stream: PlaybackStream): void;
  reject(error: unknown): void;
}

/** Each request is answered by hand, in any order. */
function createPlayback() {
  vi.spyOn(console, 'warn').mockImplementation(() => {});
  const requests: Request[] = [];
  const controller = new PlaybackController(
    (_, signal) =>
      new Promise((resolve, reject) => {
        requests.push({ signal, resolve, reject });
      }),
  );
  return { controller, requests, state: controller.published.get };
}

/** Answers that nobody waits for are through by then. */
const settle = () => new Promise(setImmediate);

test('only the latest request is answered', async () => {
  const { controller, requests, state } = createPlayback();
  controller.retryStream();
  expect(requests).toHaveLength(0);

  controller.playStream(stream('a'));
  const generation = controller.getPlaybackSessionGeneration();
  controller.playStream(stream('b'));
  expect(controller.getPlaybackSessionGeneration()).toBe(generation + 1);
  expect(state()).toMatchObject({ currentStream: stream('b'), isResolving: true });
  expect(requests.map(({ signal }) => signal.aborted)).toEqual([true, false]);

  const resolved = { ...stream('b'), url: 'http://tv.example/b?once' };
  requests[1]!.resolve(resolved);
  requests[0]!.resolve(stream('late'));
  await settle();
  expect(state()).toMatchObject({ currentStream: resolved, isResolving: false });
});

test('a failure keeps the item on screen, and a retry asks for a fresh address', async () => {
  const { controller, requests, state } = createPlayback();
  controller.playStream(stream('a'));
  requests[0]!.reject(new Error('no answer from http://anna:secret@tv.example/'));
  await settle();
  expect(state()).toMatchObject({ currentStream: stream('a'), isResolving: false });
  expect(state().playbackError).toMatch(/^no answer from/);
  expect(state().playbackError).not.toMatch(/secret|tv\.example/);

  controller.retryStream();
  expect(state()).toMatchObject({ currentStream: stream('a'), playbackError: null, isResolving: true });
  requests[1]!.reject({});
  await settle();
  expect(state().playbackError).toBe('provider-playback-resolution-failed');

  controller.playStream(stream('b'));
  controller.stopStream();
  expect(requests[2]!.signal.aborted).toBe(true);
  requests[2]!.reject(new Error('aborted'));
  await settle();
  expect(state()).toMatchObject({ currentStream: null, playbackError: null, isResolving: false });
  controller.retryStream();
  expect(requests).toHaveLength(3);
});
