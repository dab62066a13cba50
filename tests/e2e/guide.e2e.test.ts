import { type TestContext, test } from 'vitest';
import { furnishHomes } from './furnishHomes';
import { moveFinger } from './moveFinger';

const homes = furnishHomes();

/** For so long a press counts as the echo of the one that led here. */
const ECHO_MS = 1000;
const patiently = { timeout: 60_000 };

/** In the guide of "UK | General", on what runs on its second channel. */
async function openGuide(context: TestContext) {
  const { page, remote, viewer } = await homes.open(context);
  const { catalogue } = homes.provider;
  const names = Array.from({ length: catalogue.size.channels }, (_, index) => catalogue.channel(index))
    .filter(({ category }) => category.name === 'UK | General')
    .map(({ name }) => name) as [string, string, string];
  const focused = () => page.evaluate(() => document.activeElement?.ariaLabel ?? '');
  await remote.moveTo('Down', 'Live-TV');
  await remote.press('Enter');
  await remote.waitFor(names[0]);
  await remote.press('ArrowUp');
  await remote.moveTo('Right', 'EPG grid view');
  await remote.press('Enter');
  await remote.waitFor('EPG grid view');
  await page.getByRole('button', { name: names[1] }).waitFor();
  await remote.press('ArrowDown', 'ArrowDown', 'ArrowDown');
  await context.expect.poll(focused, patiently).toMatch(/live now$/);
  await page.waitForTimeout(ECHO_MS);
  return { page, remote, viewer, names, focused };
}

test.concurrent('a past programme plays from the guide, which is as it was afterwards', async (context) => {
  const { expect } = context;
  const { page, remote, viewer, names, focused } = await openGuide(context);
  const running = await focused();
  expect(running).toContain(`${names[1]}, `);
  await remote.press('ArrowLeft');
  await expect.poll(focused).not.toBe(running);
  const past = await focused();
  await remote.press('Enter');
  await page.getByText('Catch-up', { exact: true }).waitFor(patiently);
  await expect.poll(async () => (await viewer.look())?.title, patiently).toBe(names[1]);
  await remote.press('Escape');
  await expect.poll(focused, patiently).toBe(past);

  // Of a channel without recordings the past leads to the channel itself, and that to the categories.
  await remote.press('ArrowDown');
  await remote.moveTo('Left', `Channel: ${names[2]}`);
  await remote.press('ArrowLeft');
  await remote.waitFor('Select category UK | General');
});

test.concurrent('right leads from the guide to the small player, and left there does not move the guide', async (context) => {
  const { expect } = context;
  const { page, remote, focused } = await openGuide(context);
  await remote.press('Enter');
  await page.locator('video').waitFor(patiently);
  await remote.press('Enter');
  await remote.waitFor('Pause');
  await remote.moveTo('Right', 'Minimize');
  await remote.press('Enter');
  await expect.poll(focused, patiently).toMatch(/live now$/);
  await page.waitForTimeout(ECHO_MS);
  await remote.moveTo('Right', 'Pause');
  await remote.press('ArrowLeft');
  const program = await focused();
  expect(program).toMatch(/, from /);

  await remote.press('Escape');
  await remote.waitFor('Live-TV');
  await remote.press('ArrowLeft', 'ArrowRight');
  await remote.waitFor(program);
});

test.concurrent('on a phone the hours follow the finger all its way', async (context) => {
  const { page } = await homes.open(context, { device: 'phone' });
  await page.getByRole('tab', { name: 'EPG' }).tap();
  await page.getByText('UK | General', { exact: true }).filter({ visible: true }).first().tap();
  const running = page.getByRole('button', { name: /live now$/ }).first();
  const left = async () => (await running.boundingBox(patiently))?.x ?? 0;
  const before = await left();
  await moveFinger(page, { x: 380, y: 500 }, { x: 180, y: 500 });
  await context.expect.poll(left).toBeLessThan(before - 150);
});
