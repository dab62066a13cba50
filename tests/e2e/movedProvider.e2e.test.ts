import { type Browser, chromium } from 'playwright';
import { afterAll, beforeAll, test } from 'vitest';
import { findChromium } from '../../host/findChromium.mjs';
import type { Channel } from '../provider/catalogue';
import { startProviderServer } from '../provider/startProviderServer';
import { createHousehold } from './createHousehold';
import { addProvider, declineWeather } from './firstSteps';
import { prepareStreams } from './prepareStreams';
import type { RemoteInHand } from './RemoteInHand';
import { Viewer } from './Viewer';

const patiently = { timeout: 60_000 };

let browser: Browser;
beforeAll(async () => {
  browser = await chromium.launch({ executablePath: findChromium() ?? undefined });
});
afterAll(() => browser.close());

async function addPlaylist(remote: RemoteInHand, { url, epgUrl }: { url: string; epgUrl: string }) {
  const fields = { 'Server URL': url, 'XMLTV EPG URL (optional)': epgUrl };
  await addProvider(remote, { kind: 'M3U Playlist', fields, keyboard: 'real' });
  await declineWeather(remote);
  await remote.waitFor('Home');
}

test('a film that was begun goes on from the new server, once people have typed its address', async (context) => {
  const { expect, onTestFinished } = context;
  const size = { channels: 3, movies: 2, series: 1 };
  const [former, next] = await Promise.all([startProviderServer({ size }), startProviderServer({ size })]);
  onTestFinished(next.close);
  const film = former.catalogue.movie(0);
  await Promise.all([former, next].map((provider) => prepareStreams(provider, 'movie', [film])));
  const { page, remote } = await createHousehold(browser, context)();
  const viewer = new Viewer(page);
  await addPlaylist(remote, former.accounts.m3u);
  await remote.moveTo('Right', 'Play');
  await remote.moveTo('Down', film.name);
  await remote.press('Enter');
  await remote.select('Play');
  await expect.poll(() => viewer.look(), patiently).not.toBeNull();
  await remote.press('Escape');
  await remote.waitFor('Play');
  await remote.press('Escape');
  await remote.waitFor(film.name);
  await former.close();

  await remote.press('Escape');
  await remote.waitFor('Home');
  await remote.moveTo('Down', 'Settings');
  await remote.press('Enter');
  await remote.select('Playlists / Providers');
  await remote.waitFor('Add New Provider');
  await remote.moveTo('Down', 'Edit provider: tv');
  await remote.press('Enter');
  await remote.moveTo('Down', 'Provider URL for tv');
  await remote.press('Enter');
  await page.getByTestId('on-screen-keyboard').waitFor();
  await remote.press('Control+A');
  await page.keyboard.type(next.accounts.m3u.url);
  await remote.press('Escape');
  await remote.waitFor('Provider URL for tv');
  await remote.moveTo('Down', 'Reset');
  await remote.moveTo('Right', 'Save');
  await remote.press('Enter');
  await page.getByText('Provider updated.').waitFor();
  expect(next.requests.map(({ path }) => path)).toContain('/guide.xml');
  await remote.select('OK');
  await remote.press('Escape', 'Escape');
  await remote.waitFor('Settings');
  await remote.moveTo('Up', 'Recent');
  await remote.press('Enter');
  await remote.moveTo('Right', `VOD - this minute: ${film.name}`);
  await remote.press('Enter');
  await expect.poll(() => viewer.look(), patiently).not.toBeNull();
});

test('a channel plays by itself when its playlist has led to another server since, and so does the next one', async (context) => {
  const { expect, onTestFinished } = context;
  const size = { channels: 60, movies: 0, series: 0 };
  const start = () => startProviderServer({ size });
  const [provider, former, next] = await Promise.all([start(), start(), start()]);
  onTestFinished(async () => void (await Promise.all([provider.close(), next.close()])));
  const offered = Array.from({ length: size.channels }, (_, index) => provider.catalogue.channel(index));
  const isNeighbour = ({ category }: Channel) => category.name === offered[0]?.category.name;
  const [first, second] = offered.filter(isNeighbour) as [Channel, Channel];
  await prepareStreams(next, 'live', [first, second]);
  provider.moveStreams(`${former.origin}/media`);
  const { page, remote } = await createHousehold(browser, context)();
  const viewer = new Viewer(page, [first.name, second.name]);
  await addPlaylist(remote, provider.accounts.m3u);
  await page.clock.install();
  await page.reload();
  await remote.waitFor('Home');
  await remote.moveTo('Down', 'Live-TV');
  await remote.press('Enter');
  await remote.waitFor(first.name);

  provider.moveStreams(`${next.origin}/media/folder`);
  await former.close();
  await page.clock.fastForward('02:00:00');
  await remote.press('Enter');
  await expect.poll(() => viewer.look(), patiently).toMatchObject({ title: first.name });
  await remote.press('PageUp');
  await expect.poll(() => viewer.look(), patiently).toMatchObject({ title: second.name });
});
