import { test } from 'vitest';
import { furnishHomes } from './furnishHomes';
import { prepareStreams } from './prepareStreams';

// The one film is the pick of the day.
const homes = furnishHomes({ size: { channels: 6, movies: 1, series: 0 } }, (provider) =>
  prepareStreams(provider, 'movie', [provider.catalogue.movie(0)]),
);

const patiently = { timeout: 60_000 };
test.concurrent('a film, from where it was left, and back to its tile', async (context) => {
  const { expect } = context;
  const { remote, viewer, restart, complaints } = await homes.open(context);
  const film = homes.provider.catalogue.movie(0).name;
  await remote.moveTo('Right', 'Play');
  await remote.press('Enter');
  // The length of a film is known soon after its first picture.
  await expect.poll(async () => (await viewer.look())?.second, patiently).toBeGreaterThanOrEqual(1);
  await remote.press('Enter');
  await remote.waitFor('Pause');
  await remote.press('ArrowDown', ...Array(6).fill('ArrowRight'), 'Enter');
  await expect.poll(async () => (await viewer.look())?.second, patiently).toBeGreaterThanOrEqual(60);
  // The first press leaves the seek bar, the second one the player.
  await remote.press('Escape', 'Escape');
  await remote.waitFor('Play');
  expect([await viewer.look(), complaints]).toEqual([null, []]);

  const next = await restart();
  await next.remote.moveTo('Right', 'Play');
  const tile = next.page.getByRole('button', { name: film }).first();
  const label = (await tile.getAttribute('aria-label')) ?? '';
  await next.remote.moveTo('Down', label);
  await next.remote.press('Enter');
  await expect.poll(async () => (await next.viewer.look())?.second, patiently).toBeGreaterThanOrEqual(60);
  await next.remote.press('Escape');
  await next.remote.waitFor(label);
});

test.concurrent('a film to its end, where the screen may go dark', async (context) => {
  const { expect } = context;
  const { page, remote, viewer } = await homes.open(context);
  await page.evaluate(() => {
    const lock = {
      released: true,
      async release() {
        lock.released = true;
      },
    };
    navigator.wakeLock.request = async () => Object.assign(lock, { released: false }) as never;
    Object.assign(window, { lock });
  });
  const mayGoDark = () => page.evaluate('lock.released');
  await remote.moveTo('Right', 'Play');
  await remote.press('Enter');
  await expect.poll(() => viewer.look(), patiently).not.toBeNull();
  await remote.press('Enter');
  await remote.waitFor('Pause');
  expect(await mayGoDark()).toBe(false);
  await remote.press('ArrowDown', ...Array(12).fill('ArrowRight'), 'Enter');
  await expect.poll(async () => (await viewer.look())?.second, patiently).toBeGreaterThanOrEqual(118);
  await expect.poll(() => viewer.isMoving(), patiently).toBe(false);
  await expect.poll(mayGoDark).toBe(true);
  // Played again, it begins anew.
  await remote.press('MediaPlayPause', 'MediaPlayPause');
  await expect.poll(mayGoDark).toBe(false);
  await remote.press('Escape', 'Escape');
  await remote.waitFor('Play');
});

test.concurrent('the film goes on in a corner, and comes back from there', async (context) => {
  const { expect } = context;
  const { page, remote, viewer } = await homes.open(context);
  await remote.moveTo('Right', 'Play');
  await remote.press('Enter');
  await expect.poll(() => viewer.look(), patiently).not.toBeNull();
  await remote.press('Enter');
  await remote.waitFor('Pause');
  await remote.moveTo('Right', 'Minimize');
  await remote.press('Enter');
  await remote.waitFor('Play');
  const width = () => page.locator('video').evaluate((video) => video.clientWidth);
  await expect.poll(width).toBe(240);
  expect(await viewer.isMoving()).toBe(true);

  await remote.moveTo('Right', 'Pause');
  await remote.press('ArrowRight');
  await remote.select('Restore player');
  await expect.poll(width).toBe(960);
  await remote.waitFor('Pause');
  await remote.press('Escape');
  await remote.waitFor('Play');
  expect(await page.locator('video').count()).toBe(0);
});

test.concurrent('on a phone, another player takes over where the film is', async (context) => {
  const { expect } = context;
  const { page, viewer } = await homes.open(context, { device: 'phone' });
  const button = (name: string) => page.getByRole('button', { name, exact: true });
  await button('Play').tap();
  await expect.poll(() => viewer.look(), patiently).not.toBeNull();
  const seekBar = page.getByTestId('player-seek-bar');
  /** The controls go by themselves; a tap on the picture brings them back. */
  const bringBack = async (control: typeof seekBar) => {
    if (!(await control.isVisible())) await page.touchscreen.tap(200, 150);
  };
  const choose = async (action: string, option?: string) => {
    await bringBack(button(action));
    await button(action).tap();
    if (option) await page.getByText(option).tap();
  };
  const second = async () => (await viewer.look())?.second;
  await expect.poll(second, patiently).toBeGreaterThanOrEqual(1);
  await bringBack(seekBar);
  const bar = await seekBar.boundingBox();
  if (!bar) throw new Error('There is no seek bar');
  await page.touchscreen.tap(bar.x + bar.width / 2, bar.y + bar.height / 2);
  await expect.poll(second, patiently).toBeGreaterThanOrEqual(59);
  const hasSmallWindow = () => page.evaluate(() => document.pictureInPictureElement !== null);

  // A pin would win over the setting, yet the player that was chosen last plays.
  await choose('Picture in Picture');
  await expect.poll(hasSmallWindow).toBe(true);
  await choose('Pin VLPlayerKit');
  await page.getByText('This stream is pinned to VLPlayerKit.').waitFor();
  await expect.poll(hasSmallWindow).toBe(false);
  await expect.poll(second, patiently).toBeGreaterThanOrEqual(59);
  await choose('Picture in Picture');
  await expect.poll(hasSmallWindow).toBe(true);
  await choose('Video Player Engine', 'ExoPlayer (Media3)');
  await expect.poll(hasSmallWindow).toBe(false);
  await expect.poll(second, patiently).toBeGreaterThanOrEqual(59);
  await choose('Video Player Engine');
  const chosen = page.getByRole('button', { name: 'ExoPlayer (Media3)' }).getByText('check');
  await chosen.waitFor();
});
