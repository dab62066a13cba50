import { expect, test, vi } from 'vitest';
import { keepAwake } from './keepAwake';

test('the screen stays on while any tag is active, also after the page was hidden', async () => {
  const locks: { released: boolean; release(): Promise<void> }[] = [];
  vi.spyOn(navigator.wakeLock, 'request').mockImplementation(async () => {
    const lock = {
      released: false,
      async release() {
        lock.released = true;
      },
    };
    locks.push(lock);
    return lock as unknown as WakeLockSentinel;
  });
  const held = () => locks.filter(({ released }) => !released).length;

  await Promise.all([keepAwake?.activate('film'), keepAwake?.activate('radio')]);
  expect(held()).toBe(1);
  await keepAwake?.deactivate('film');
  expect(held()).toBe(1);

  // The browser releases the lock when it hides the page.
  for (const lock of locks) lock.released = true;
  document.dispatchEvent(new Event('visibilitychange'));
  await expect.poll(held).toBe(1);
  await keepAwake?.deactivate('radio');
  expect(held()).toBe(0);
});
