import { type Browser, chromium } from 'playwright';
import { afterAll, beforeAll, test } from 'vitest';
import { findChromium } from '../../host/findChromium.mjs';
import { type ProviderServer, startProviderServer } from '../provider/startProviderServer';
import { FurnishedHomes } from './FurnishedHomes';
import { prepareStreams } from './prepareStreams';

let browser: Browser;
let provider: ProviderServer;
let homes: FurnishedHomes;

/** The keyboard has no letters for the others. */
const TYPED = /[a-z]{5,}/;

/** Far from the first row. */
function film() {
  const films = Array.from({ length: 40 }, (_, index) => provider.catalogue.movie(index));
  const found = films.findLast(({ name }) => TYPED.test(name));
  if (!found) throw new Error('No film can be typed');
  return found;
}

beforeAll(async () => {
  [browser, provider] = await Promise.all([
    chromium.launch({ executablePath: findChromium() ?? undefined }),
    startProviderServer({ size: { channels: 12, movies: 40, series: 3 } }),
  ]);
  homes = new FurnishedHomes(browser, provider);
  await prepareStreams(provider, 'movie', [film()]);
});
afterAll(async () => {
  await Promise.all([browser.close(), provider.close()]);
  homes.remove();
});

test('a film is found with nothing but the remote, and plays', async (context) => {
  const { expect } = context;
  const { page, remote, viewer } = await homes.open(context);
  await remote.moveTo('Down', 'Search');
  await remote.press('Enter');
  await remote.waitFor('Search query');
  const { name } = film();
  await remote.fill(name.match(TYPED)?.[0] ?? '', 'on screen');
  await page.getByRole('button', { name, exact: true }).first().waitFor();
  await remote.moveTo('Down', name);
  await remote.press('Enter');
  await remote.waitFor('Play');
  await remote.press('Enter');
  await expect.poll(() => viewer.look(), { timeout: 30_000 }).not.toBeNull();
  await remote.press('Escape');
  await remote.waitFor('Play');
  await remote.press('Escape');
  await remote.waitFor(name);
});
