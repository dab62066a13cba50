/*
 * Exercises the limits per call and of the memory, with a fetcher that records each address and
 * then fails.
 */
import { beforeEach, expect, test } from 'vitest';
import {
  clearPrefetchCache,
  getPrefetchCacheSize,
  prefetchChannelImages,
  prefetchImage,
  prefetchImages,
  setNativePrefetchForTests,
} from './imagePrefetch';

const asked: string[] = [];

// The remembered addresses belong to the module, so they would leak from one test into the next.
beforeEach(() => {
  clearPrefetchCache();
  asked.length = 0;
  setNativePrefetchForTests((url) => {
    asked.push(url);
    return Promise.reject(new Error('offline'));
  });
});

/**
 * The fetcher is called in a promise callback, and those run before `setImmediate`.
 */
const settled = () => new Promise((done) => setImmediate(done));

test('a call asks for twenty new pictures, the next one for the rest', async () => {
  const urls = Array.from({ length: 30 }, (_, index) => `u${index}`);
  prefetchImages(['', undefined, ...urls]);
  await settled();
  expect(asked).toEqual(urls.slice(0, 20));
  prefetchImages(urls);
  await settled();
  expect(asked).toEqual(urls);
});

test('remembers five hundred and asks again for one it has forgotten', async () => {
  // These are 501 addresses, so `u500` pushes out `u0` while `u1` stays remembered.
  for (let index = 0; index <= 500; index++) prefetchImage(`u${index}`);
  expect(getPrefetchCacheSize()).toBe(500);
  prefetchImage('u1');
  prefetchChannelImages([{ stream_icon: '', cover: 'u0', icon: 'unused' }]);
  await settled();
  expect(asked.slice(501)).toEqual(['u0']);
});
