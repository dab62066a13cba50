/*
 * Follows a film through the lists that lead back to it: favourites, what was watched, and the
 * home screen on later days. The first test stays with one household and the provider of `homes`.
 * The second borrows only the browser from there and starts a provider of its own, because it has
 * to move that provider's clock. In both, a film counts as playing once a `Viewer` can read the
 * provider's picture.
 */
import { test } from 'vitest';
import { startProviderServer } from '../provider/startProviderServer';
import { createHousehold } from './createHousehold';
import { addProvider, declineWeather } from './firstSteps';
import { furnishHomes } from './furnishHomes';
import { prepareStreams } from './prepareStreams';
import { Viewer } from './Viewer';

/**
 * Only the first film is prepared for playing, so the first test has to stay with `movie(0)`.
 */
const homes = furnishHomes({ size: { channels: 6, movies: 3, series: 3 } }, (provider) =>
  prepareStreams(provider, 'movie', [provider.catalogue.movie(0)]),
);

test('a film becomes a favourite, plays from there, and is there to go on with', async (context) => {
  const { expect } = context;
  const { remote, viewer, complaints } = await homes.open(context);
  const { name } = homes.provider.catalogue.movie(0);
  await remote.moveTo('Right', 'Play');
  await remote.moveTo('Down', name);
  await remote.press('Enter');
  await remote.waitFor('Play');
  await remote.moveTo('Right', 'Add to favorites');
  await remote.press('Enter');
  await remote.waitFor('Remove from favorites');
  await remote.press('Escape');
  // Each Escape is followed by a wait for what should have the focus then; without it, the next
  // press could reach a screen that is still closing.
  await remote.waitFor(name);

  await remote.press('Escape');
  await remote.waitFor('Home');
  await remote.moveTo('Down', 'Favorites');
  await remote.press('Enter');
  await remote.select(`VOD: ${name}`);
  await remote.select('Play');
  await expect.poll(() => viewer.look(), { timeout: 60_000 }).not.toBeNull();
  await remote.press('Escape');
  await remote.waitFor('Play');
  await remote.press('Escape');
  await remote.waitFor(`VOD: ${name}`);

  await remote.press('Escape');
  await remote.waitFor('Favorites');
  await remote.press('ArrowDown', 'Enter');
  // The same film has another label here than among the favourites, and it plays at once, with no
  // "Play" to select.
  await remote.select(`VOD - this minute: ${name}`);
  await expect.poll(() => viewer.look(), { timeout: 60_000 }).not.toBeNull();
  await remote.press('Escape');
  await remote.waitFor(`VOD - this minute: ${name}`);
  // Checked last, so that it covers the whole way through the app.
  expect(complaints).toEqual([]);
});

test('what was watched plays the next day, when the provider has new addresses for everything', async (context) => {
  const { expect, onTestFinished } = context;
  let days = 0;
  // Reads `days` at each call, so raising that number moves the running provider on by whole days.
  const now = () => Date.now() + days * 86_400_000;
  const provider = await startProviderServer({ size: { channels: 3, movies: 1, series: 1 }, now });
  onTestFinished(provider.close);
  const film = provider.catalogue.movie(0);
  await prepareStreams(provider, 'movie', [film]);
  const { url, epgUrl } = provider.accounts.m3u;
  // Each call of `start` opens the app on one more device of the same household, which is how the
  // later ones know the film.
  const start = createHousehold(homes.browser, context);
  const { page, remote } = await start();
  const fields = { 'Server URL': url, 'XMLTV EPG URL (optional)': epgUrl };
  await addProvider(remote, { kind: 'M3U Playlist', fields, keyboard: 'real' });
  await declineWeather(remote);
  await remote.waitFor('Home');
  await remote.moveTo('Right', 'Play');
  await remote.moveTo('Down', film.name);
  await remote.press('Enter');
  await remote.select('Play');
  await expect.poll(() => new Viewer(page).look(), { timeout: 60_000 }).not.toBeNull();
  await remote.press('Escape');
  await remote.waitFor('Play');
  await remote.press('Escape');
  await page.getByText('Recently Watched').waitFor();
  // It is shown before it is stored, and nobody is back sooner.
  await page.waitForTimeout(1000);

  for (const device of ['tv', 'phone'] as const) {
    const { page, remote } = await start(device);
    // Raised once for each device: the television comes back one day later, the phone two. Page
    // and provider take their time from the same `now`, and the reload lets the app start under
    // the new date.
    days += 1;
    await page.clock.install({ time: now() });
    await page.reload();
    await page.getByText('Recently Watched').waitFor();
    // Emptied in place, so that a guide fetched before this point cannot pass for the renewal.
    provider.requests.length = 0;
    // The guide is asked for when the library has been renewed, minutes after the start.
    const renew = async () => {
      // Each try moves the page's clock on by five minutes, so three tries make a quarter of an
      // hour for the app but only seconds for the test.
      await page.clock.fastForward('05:00');
      return provider.requests.some(({ path }) => path === '/guide.xml');
    };
    await expect.poll(renew, { interval: 1000, timeout: 60_000 }).toBe(true);
    // Without `exact`, longer labels that contain the film's name would match too.
    const tile = page.getByRole('button', { name: film.name, exact: true }).first();
    await tile.waitFor();
    if (device === 'phone') await tile.tap();
    else {
      await remote.waitFor('Home');
      await remote.moveTo('Right', 'Play');
      await remote.moveTo('Down', film.name);
      await remote.press('Enter');
    }
    // The viewer is made anew because each device has its own page.
    await expect.poll(() => new Viewer(page).look(), { timeout: 60_000 }).not.toBeNull();
  }
});
