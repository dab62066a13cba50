import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { MediaFailure, MediaRelay } from '../mediaRelay';
import { installNativeModules } from '../nativeModules';
import type { ConversionWish } from './ConvertedItem';

/** The seconds at which the provider was asked, and what it answers. */
let asked: number[];
let answer: () => MediaFailure;
const relay: Partial<MediaRelay> = {
  async open() {
    asked.push(Math.round(performance.now() / 1000));
    throw Object.assign(new Error(), answer());
  },
};
installNativeModules({ mediaRelay: relay as MediaRelay });
const { KitSource } = await import('./KitSource');

beforeEach(() => {
  vi.useFakeTimers({ now: 0 });
  asked = [];
});
afterEach(() => {
  vi.useRealTimers();
});

const WISH: ConversionWish = { from: 0, soundDelay: 0, usesGraphicsHardware: false, enlarges: false };
const unreachable: MediaFailure = { code: 'unreachable' };
const refused = (status: number): MediaFailure => ({ code: 'refused', status });

test.each<[string, boolean, () => MediaFailure, number[]]>([
  ['a live stream is given half a minute', true, () => unreachable, [0, 1, 3, 7, 12, 17, 22, 27, 32]],
  ['so is one whose server is overloaded', true, () => refused(503), [0, 1, 3, 7, 12, 17, 22, 27, 32]],
  ['a refusal is final', true, () => refused(401), [0]],
  ['also when it comes later', true, () => (asked.length < 3 ? unreachable : refused(403)), [0, 1, 3]],
  ['what is no channel will not become one', true, () => ({ code: 'noMedia' }), [0, 1, 3, 7]],
  ['a film is there or not', false, () => unreachable, [0]],
])('%s', async (_, isLive, provider, expected) => {
  answer = provider;
  const source = new KitSource({ url: 'http://tv.example/1', contentType: 'auto' }, isLive, () => {});
  const failed = source.open(WISH).catch((failure) => failure);
  await vi.advanceTimersByTimeAsync(60_000);
  expect(await failed).toMatchObject(provider());
  expect(asked).toEqual(expected);
});

test('nobody is asked any more after the end', async () => {
  answer = () => unreachable;
  const source = new KitSource({ url: 'http://tv.example/1', contentType: 'auto' }, true, () => {});
  const failed = source.open(WISH).catch(() => 'ended');
  await vi.advanceTimersByTimeAsync(2000);
  await source.close();
  expect(await failed).toBe('ended');
  await vi.advanceTimersByTimeAsync(60_000);
  expect(asked).toEqual([0, 1]);
});
