import { type Browser, chromium } from 'playwright';
import { afterAll, beforeAll, test } from 'vitest';
import { findChromium } from '../../host/findChromium.mjs';
import { type ProviderServer, startProviderServer } from '../provider/startProviderServer';
import { FurnishedHomes } from './FurnishedHomes';
import { prepareStreams } from './prepareStreams';

let browser: Browser;
let provider: ProviderServer;
let homes: FurnishedHomes;

beforeAll(async () => {
  [browser, provider] = await Promise.all([
    chromium.launch({ executablePath: findChromium() ?? undefined }),
    startProviderServer({ size: { channels: 6, movies: 3, series: 3 } }),
  ]);
  homes = new FurnishedHomes(browser, provider);
  await prepareStreams(provider, 'movie', [provider.catalogue.movie(0)]);
});
afterAll(async () => {
  await Promise.all([browser.close(), provider.close()]);
  homes.remove();
});

test('a film becomes a favourite, plays from there, and is there to go on with', async (context) => {
  const { expect } = context;
  const { remote, viewer, complaints } = await homes.open(context);
  const { name } = provider.catalogue.movie(0);
  await remote.moveTo('Right', 'Play');
  await remote.moveTo('Down', name);
  await remote.press('Enter');
  await remote.waitFor('Play');
  await remote.moveTo('Right', 'Add to favorites');
  await remote.press('Enter');
  await remote.waitFor('Remove from favorites');
  await remote.press('Escape');
  await remote.waitFor(name);

  await remote.press('Escape');
  await remote.waitFor('Home');
  await remote.moveTo('Down', 'Favorites');
  await remote.press('Enter');
  await remote.select(`VOD: ${name}`);
  await remote.select('Play');
  await expect.poll(() => viewer.look(), { timeout: 30_000 }).not.toBeNull();
  await remote.press('Escape');
  await remote.waitFor('Play');
  await remote.press('Escape');
  await remote.waitFor(`VOD: ${name}`);

  await remote.press('Escape');
  await remote.waitFor('Favorites');
  await remote.press('ArrowDown', 'Enter');
  await remote.select(`VOD - this minute: ${name}`);
  await expect.poll(() => viewer.look(), { timeout: 30_000 }).not.toBeNull();
  await remote.press('Escape');
  await remote.waitFor(`VOD - this minute: ${name}`);
  expect(complaints).toEqual([]);
});
