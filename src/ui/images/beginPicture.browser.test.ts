import { expect, test } from 'vitest';
import { beginPicture } from './beginPicture';

test('while the screen moves few pictures begin, the newest first; once it rests, all that are left', async () => {
  const begun: number[] = [];
  const begin = (number: number) => beginPicture(() => begun.push(number));
  begin(0);
  expect(begun).toEqual([0]);
  const moving = setInterval(() => document.dispatchEvent(new Event('scroll')), 10);
  document.dispatchEvent(new Event('scroll'));
  const stops = [1, 2, 3, 4, 5, 6, 7, 8, 9, 10].map(begin);
  await expect.poll(() => begun.length).toBeGreaterThan(1);
  clearInterval(moving);
  expect(begun.slice(0, 2)).toEqual([0, 10]);
  expect(begun.length).toBeLessThan(10);
  stops[0]?.();
  await expect.poll(() => begun.length).toBe(10);
  expect(begun).not.toContain(1);
});
