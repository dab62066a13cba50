/*
 * Checks in a real browser that prefetching requests the encoded picture address, polling because
 * the request starts after the call returns.
 */
import { expect, test } from 'vitest';
import { prefetchImage } from './imagePrefetch';

test('a picture is fetched ahead where it will be shown from', async () => {
  prefetchImage('http://tv.example/logo.png');
  const asked = () => performance.getEntriesByType('resource').map(({ name }) => name);
  await expect.poll(asked).toContainEqual(expect.stringContaining('/picture?of=http%3A%2F%2Ftv.example'));
});
