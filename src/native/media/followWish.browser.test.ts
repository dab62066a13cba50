import { expect, onTestFinished, test, vi } from 'vitest';
import { followWish, whenWishMatters } from './followWish';

test('a film goes on when people close its small window, and rests when they pause it afterwards', async () => {
  const canvas = document.createElement('canvas');
  canvas.getContext('2d');
  const element = document.createElement('video');
  element.srcObject = canvas.captureStream();
  element.muted = true;
  const end = new AbortController();
  vi.useFakeTimers({ toFake: ['setTimeout'] });
  onTestFinished(() => {
    vi.useRealTimers();
    end.abort();
  });
  let plays = true;
  const follow = () => followWish(element, plays);
  whenWishMatters(element, follow, end.signal);
  const leaveSmallWindow = () => element.dispatchEvent(new Event('leavepictureinpicture'));
  const pauseIsHeard = () =>
    new Promise((resolve) => element.addEventListener('pause', resolve, { once: true }));
  follow();

  // The browser does both, now in this order and now in that.
  element.pause();
  await pauseIsHeard();
  leaveSmallWindow();
  expect(element.paused).toBe(false);
  leaveSmallWindow();
  element.pause();
  await pauseIsHeard();
  expect(element.paused).toBe(false);

  // The way back to the page pauses nothing.
  leaveSmallWindow();
  plays = false;
  follow();
  await pauseIsHeard();
  expect(element.paused).toBe(true);

  plays = true;
  follow();
  leaveSmallWindow();
  vi.advanceTimersByTime(2_000);
  element.pause();
  await pauseIsHeard();
  expect(element.paused, 'a later pause is meant').toBe(true);
});
