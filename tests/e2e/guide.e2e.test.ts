import { type Browser, chromium } from 'playwright';
import { afterAll, beforeAll, test } from 'vitest';
import { findChromium } from '../../host/findChromium.mjs';
import { type ProviderServer, startProviderServer } from '../provider/startProviderServer';
import { FurnishedHomes } from './FurnishedHomes';

let browser: Browser;
let provider: ProviderServer;
let homes: FurnishedHomes;

beforeAll(async () => {
  [browser, provider] = await Promise.all([
    chromium.launch({ executablePath: findChromium() ?? undefined }),
    startProviderServer(),
  ]);
  homes = new FurnishedHomes(browser, provider);
});
afterAll(async () => {
  await Promise.all([browser.close(), provider.close()]);
  homes.remove();
});

/** For so long the guide takes a press for the echo of the one that led to it. */
const ECHO_MS = 1000;
const patiently = { timeout: 30_000 };
test.concurrent('a past programme plays from the guide, which is as it was afterwards', async (context) => {
  const { expect } = context;
  const { page, remote } = await homes.open(context);
  const { catalogue } = provider;
  const channels = Array.from({ length: catalogue.size.channels }, (_, index) =>
    catalogue.channel(index),
  ).filter(({ category }) => category.name === 'UK | General');
  const row = (name: string) => page.getByRole('button', { name });
  const focused = () => page.evaluate(() => document.activeElement?.ariaLabel ?? '');
  await remote.moveTo('Down', 'Live-TV');
  await remote.press('Enter');
  await remote.waitFor(channels[0]?.name as string);
  await remote.press('ArrowUp');
  await remote.moveTo('Left', 'EPG grid view');
  await remote.press('Enter');
  await remote.waitFor('EPG grid view');
  await row(channels[1]?.name as string).waitFor();
  await remote.press('ArrowDown', 'ArrowDown', 'ArrowDown');
  await expect.poll(focused, patiently).toContain(`${channels[1]?.name}, `);
  await page.waitForTimeout(ECHO_MS);
  const running = await focused();
  await remote.press('ArrowLeft');
  await expect.poll(focused).not.toBe(running);
  const past = await focused();
  await remote.press('Enter');
  await page.getByText('Catch-up', { exact: true }).waitFor(patiently);
  await remote.press('Escape');
  await expect.poll(focused, patiently).toBe(past);

  // Of a channel without recordings the past leads to the channel itself, and that to the categories.
  await remote.press('ArrowDown');
  await remote.moveTo('Left', `Channel: ${channels[2]?.name}`);
  await remote.press('ArrowLeft');
  await remote.waitFor('Select category UK | General');
});
