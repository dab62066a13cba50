import { BufferTarget, CanvasSource, Mp4OutputFormat, Output } from 'mediabunny';
import { expect, test, vi } from 'vitest';
import type { ComesOnce } from '../mediaRelay';
import { MediaFeed } from './MediaFeed';

test('whoever zaps away before a feed opens leaves nothing of it', () => {
  const revoked = vi.spyOn(URL, 'revokeObjectURL');
  const element = document.createElement('video');
  const feed = new MediaFeed(element, {
    mimeType: 'video/mp4',
    duration: 60,
    async *read() {},
    onFailure: () => {},
  });
  const { src } = element;
  feed.end();
  expect(revoked).toHaveBeenCalledWith(src);
});

const FILM = { mimeType: 'video/mp4; codecs="vp09.00.10.08"', duration: 600 };

/** Some seconds of a film, from the second on. */
async function encodeFrom(second: number): Promise<Uint8Array<ArrayBuffer>> {
  const canvas = new OffscreenCanvas(64, 36);
  canvas.getContext('2d');
  const target = new BufferTarget();
  const output = new Output({ format: new Mp4OutputFormat({ fastStart: 'fragmented' }), target });
  const picture = new CanvasSource(canvas, { codec: 'vp9', bitrate: 50_000 });
  output.addVideoTrack(picture);
  await output.start();
  for (let frame = 0; frame < 10; frame++) await picture.add(second + frame, 1);
  await output.finalize();
  return new Uint8Array(target.buffer!);
}

test('whoever seeks away and at once back again stays there', async () => {
  const readFrom: number[] = [];
  const element = document.createElement('video');
  let tellBack = () => {};
  const isBack = new Promise<void>((resolve) => {
    tellBack = resolve;
  });
  const feed = new MediaFeed(element, {
    ...FILM,
    async *read(from) {
      readFrom.push(from);
      yield await encodeFrom(from);
      // More comes, and an answer ends a little after it was given up.
      await isBack;
    },
    onFailure: () => {},
  });
  await expect.poll(() => element.readyState).toBeGreaterThanOrEqual(HTMLMediaElement.HAVE_FUTURE_DATA);
  const nextSeek = () =>
    new Promise((resolve) => element.addEventListener('seeking', resolve, { once: true }));
  element.currentTime = 300;
  await nextSeek();
  element.currentTime = 5;
  await nextSeek();
  tellBack();
  await expect.poll(() => readFrom.at(-1)).toBe(5);
  await expect.poll(() => element.readyState).toBeGreaterThanOrEqual(HTMLMediaElement.HAVE_FUTURE_DATA);
  expect(element.currentTime).toBe(5);
  feed.end();
});

test('whoever seeks on while a film is on its way to a place is not led back to that one', async () => {
  const readFrom: number[] = [];
  const element = document.createElement('video');
  const isOnItsWay = vi.fn();
  const feed = new MediaFeed(element, {
    ...FILM,
    async *read(from, signal) {
      readFrom.push(from);
      // The key frame before this place is far away.
      yield await encodeFrom(from === 25 ? 10 : from);
      if (from === 25) isOnItsWay();
      // An answer ends a little after it was given up.
      await new Promise((resolve) => signal.addEventListener('abort', () => setTimeout(resolve, 1000)));
    },
    onFailure: () => {},
  });
  await expect.poll(() => element.readyState).toBeGreaterThanOrEqual(HTMLMediaElement.HAVE_FUTURE_DATA);
  element.currentTime = 25;
  await expect.poll(() => isOnItsWay).toHaveBeenCalled();
  element.currentTime = 300;
  await expect.poll(() => readFrom).toHaveLength(3);
  expect([readFrom, element.currentTime]).toEqual([[0, 25, 300], 300]);
  feed.end();
});

test('a film is asked for once, also where it begins between two places that the element knows', async () => {
  const readFrom: number[] = [];
  const element = document.createElement('video');
  const feed = new MediaFeed(element, {
    ...FILM,
    async *read(from) {
      readFrom.push(from);
      yield await encodeFrom(0.0639926);
    },
    onFailure: () => {},
  });
  element.muted = true;
  await element.play();
  await expect.poll(() => element.currentTime).toBeGreaterThan(0.2);
  expect(readFrom).toEqual([0]);
  feed.end();
});

/** Of a programme of ten minutes that is sent from one end to the other, so many times ten seconds arrive. */
function playOnce(
  pieces: number,
  { duration = FILM.duration, breaks = false, pauseMs = 0, comesOnce = true as ComesOnce } = {},
) {
  const element = document.createElement('video');
  element.muted = true;
  element.defaultPlaybackRate = 16;
  const seen = { arrived: 0, readings: 0, failedAt: Number.NaN, missing: [] as number[] };
  const feed = new MediaFeed(element, {
    ...FILM,
    duration,
    comesOnce,
    async *read() {
      for (seen.readings++; seen.arrived < pieces; seen.arrived++) {
        // The first minute comes at once.
        if (seen.arrived > 5) await new Promise((resolve) => setTimeout(resolve, pauseMs));
        yield await encodeFrom(seen.arrived * 10);
      }
      if (breaks) throw new Error('Broken off');
    },
    onMissing: ({ wanted }) => void seen.missing.push(wanted),
    onFailure() {
      seen.failedAt = element.currentTime;
    },
  });
  return { element, feed, seen };
}

test.each<[string, Parameters<typeof playOnce>[1], string]>([
  ['breaks off is played as far as it came', { breaks: true }, 'failed'],
  ['ends too early as well', { breaks: false }, 'failed'],
  ['breaks off in its last minute is over', { breaks: true, duration: 65 }, 'over'],
  ['ends in its last minute, too', { breaks: false, duration: 65 }, 'over'],
  ['has come as a whole is over', { comesOnce: 'whole' }, 'over'],
  ['has not come as a whole is played as far as it came', { comesOnce: 'whole', breaks: true }, 'failed'],
])('a recording that comes once and %s', async (_, options, outcome) => {
  const { element, feed, seen } = playOnce(1, options);
  await element.play();
  await expect.poll(() => element.ended || !Number.isNaN(seen.failedAt)).toBe(true);
  expect(element.ended ? 'over' : 'failed').toBe(outcome);
  expect(element.currentTime).toBeGreaterThan(9);
  feed.end();
});

test('of a recording that comes once a minute is read ahead, and its last second is as far as one can go', async () => {
  const { element, feed, seen } = playOnce(60);
  await expect.poll(() => seen.arrived).toBe(6);
  element.currentTime = 300;
  await expect.poll(() => element.seeking).toBe(false);
  expect(element.currentTime).toBeGreaterThan(55);
  expect(element.currentTime).toBeLessThan(80);
  expect([seen.readings, seen.missing]).toEqual([1, [300]]);
  feed.end();
});

test.each([
  ['in a moment', 0],
  ['much faster than it plays', 1000],
])('a place that what comes once brings %s is waited for', async (_, pauseMs) => {
  const { element, feed, seen } = playOnce(60, { pauseMs });
  await expect.poll(() => seen.arrived).toBe(6);
  element.currentTime = 105;
  await expect.poll(() => element.seeking).toBe(false);
  expect([element.currentTime, seen.readings, seen.missing]).toEqual([105, 1, []]);
  feed.end();
});
