import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { MediaFailure, MediaRelay, RelayedMedia } from '../mediaRelay';
import { installNativeModules } from '../nativeModules';
import type { ConversionWish } from './ConvertedItem';
import { headOf } from './conversionParts';

/** The seconds at which the provider was asked, and what it answers. */
let asked: number[];
let answer: () => MediaFailure | null;
const relay: Partial<MediaRelay> = {
  async open(id) {
    asked.push(Math.round(performance.now() / 1000));
    const failure = answer();
    if (failure) throw Object.assign(new Error(), failure);
    return { id } as RelayedMedia;
  },
  lastFailure: async () => null,
  close: async () => {},
};
installNativeModules({ mediaRelay: relay as MediaRelay });
const { KitSource } = await import('./KitSource');

beforeEach(() => {
  vi.useFakeTimers({ now: 0 });
  asked = [];
});
afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

const WISH: ConversionWish = { from: 0, soundDelay: 0, usesGraphicsHardware: false, enlarges: false };
const NO_NEWS = { cue() {}, late() {} };
const unreachable: MediaFailure = { code: 'unreachable' };
const refused = (status: number): MediaFailure => ({ code: 'refused', status });

test.each<[string, boolean, () => MediaFailure, number[]]>([
  ['a live stream is given half a minute', true, () => unreachable, [0, 1, 3, 7, 12, 17, 22, 27, 32]],
  ['so is one whose server is overloaded', true, () => refused(503), [0, 1, 3, 7, 12, 17, 22, 27, 32]],
  ['a refusal is final', true, () => refused(401), [0]],
  ['also when it comes later', true, () => (asked.length < 3 ? unreachable : refused(403)), [0, 1, 3]],
  ['what is no channel will not become one', true, () => ({ code: 'noMedia' }), [0, 1, 3, 7]],
  ['neither will what is gone', true, () => refused(404), [0, 1, 3, 7]],
  ['a film is there or not', false, () => unreachable, [0]],
])('%s', async (_, isLive, provider, expected) => {
  answer = provider;
  const source = new KitSource({ url: 'http://tv.example/1', contentType: 'auto' }, isLive, NO_NEWS);
  const failed = source.open(WISH).catch((failure) => failure);
  await vi.advanceTimersByTimeAsync(60_000);
  expect(await failed).toMatchObject(provider());
  expect(asked).toEqual(expected);
});

/** What the converter says of a stream, and then no more. */
const conversion = (isOpen: boolean) => {
  const item = new TextEncoder().encode('{"isLive":true,"sounds":[],"subtitles":[]}');
  const start = (body: ReadableStreamDefaultController) => {
    body.enqueue(headOf('item', item.length));
    body.enqueue(item);
    if (!isOpen) body.close();
  };
  return new Response(new ReadableStream({ start }));
};

test.each<[string, () => Promise<Response>]>([
  ['of which nobody learns what it is', () => new Promise(() => {})],
  ['that never shows anything', async () => conversion(true)],
  ['that breaks off again and again before its first picture', async () => conversion(false)],
])('a live stream %s is given half a minute', async (_, convert) => {
  answer = () => null;
  vi.stubGlobal('fetch', convert);
  const source = new KitSource({ url: 'http://tv.example/1', contentType: 'auto' }, true, NO_NEWS);
  const play = async () => {
    await source.open(WISH);
    const pieces = source.read(WISH, () => 0, new AbortController().signal);
    while (!(await pieces.next()).done);
  };
  const failedAfter = play().catch(() => performance.now() / 1000);
  await vi.advanceTimersByTimeAsync(150_000);
  expect(await Promise.race([failedAfter, 'never'])).toSatisfy((seconds) => seconds >= 30 && seconds < 37);
});

test('nobody is asked any more after the end', async () => {
  answer = () => unreachable;
  const source = new KitSource({ url: 'http://tv.example/1', contentType: 'auto' }, true, NO_NEWS);
  const failed = source.open(WISH).catch(() => 'ended');
  await vi.advanceTimersByTimeAsync(2000);
  await source.close();
  expect(await failed).toBe('ended');
  await vi.advanceTimersByTimeAsync(60_000);
  expect(asked).toEqual([0, 1]);
});
