import { type Browser, chromium, type Page } from 'playwright';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { findChromium } from '../../host/findChromium.mjs';
import { type ProviderServer, startProviderServer } from '../provider/startProviderServer';
import { createHousehold } from './createHousehold';
import { addProvider, declineWeather, setPin } from './firstSteps';
import { moveFinger } from './moveFinger';
import type { RemoteInHand } from './RemoteInHand';

let browser: Browser;
let provider: ProviderServer;

beforeAll(async () => {
  [browser, provider] = await Promise.all([
    chromium.launch({ executablePath: findChromium() ?? undefined }),
    startProviderServer(),
  ]);
  process.env.VELMORA_FORECAST_SERVICE = provider.origin;
  process.env.VELMORA_PLACE_SERVICE = provider.origin;
});
afterAll(() => Promise.all([browser.close(), provider.close()]));

/** A title with its year: series have none. */
const firstMovie = (page: Page) => page.getByRole('button', { name: /\(\d{4}\)$/ }).first();

/** From the sidebar to the pick of the day, and down to the first movie. */
async function reachFirstTile({ page, remote }: { page: Page; remote: RemoteInHand }): Promise<void> {
  await page.getByRole('button', { name: 'Play' }).waitFor();
  await remote.moveTo('Up', 'Home');
  await remote.moveTo('Right', 'Play');
  await remote.moveTo('Down', (await firstMovie(page).getAttribute('aria-label')) ?? '');
}

test.concurrent('an Xtream account, and the weather', async (context) => {
  const app = await createHousehold(browser, context)();
  const { page, remote } = app;
  const { url, username, password } = provider.accounts.xtream;
  const fields = { 'Server URL': url, Username: username, Password: password };
  await addProvider(remote, { kind: 'Xtream Codes', fields, keyboard: 'real' });
  await setPin(remote);
  await remote.select('Agree and choose location');
  await remote.waitFor('City or postcode');
  await remote.fill('Harro', 'real');
  await remote.moveTo('Down', 'Search');
  await remote.press('Enter');
  await page.getByText('Harrogate').waitFor();
  await remote.moveTo('Down', 'Harrogate, England, United Kingdom');
  await remote.press('Enter');
  await page.getByLabel(/Harrogate.*°C/).waitFor();
  await reachFirstTile(app);
  expect(app.complaints).toEqual([]);
});

test.concurrent('a Stalker portal', async (context) => {
  const app = await createHousehold(browser, context)();
  const { remote } = app;
  const { url, macAddress } = provider.accounts.stalker;
  const fields = { 'Portal URL': url, 'MAC address': macAddress };
  await addProvider(remote, { kind: 'Stalker (MAC)', fields, keyboard: 'real' });
  await setPin(remote);
  await declineWeather(remote);
  await reachFirstTile(app);
  expect(app.complaints).toEqual([]);
});

test.concurrent('a share link, with nothing but the remote', async (context) => {
  const app = await createHousehold(browser, context)();
  const { remote } = app;
  const fields = { 'Server URL': provider.accounts.linkvane.url };
  await addProvider(remote, { kind: 'Linkvane by Vantorel', fields, keyboard: 'on screen' });
  await declineWeather(remote);
  await reachFirstTile(app);
  expect(app.complaints).toEqual([]);
});

test.concurrent('a playlist, which is still there after a restart', async (context) => {
  const start = createHousehold(browser, context);
  const first = await start();
  const { url, epgUrl } = provider.accounts.m3u;
  const fields = { 'Server URL': url, 'XMLTV EPG URL (optional)': epgUrl };
  await addProvider(first.remote, { kind: 'M3U Playlist', fields, keyboard: 'real' });
  await declineWeather(first.remote);
  await reachFirstTile(first);
  const downloads = () => provider.requests.filter(({ path }) => path === new URL(url).pathname).length;
  const before = downloads();

  const second = await start();
  await reachFirstTile(second);
  expect([downloads(), first.complaints, second.complaints]).toEqual([before, [], []]);
});

test.concurrent('an Xtream account on a phone, by touch', async (context) => {
  const { page, complaints } = await createHousehold(browser, context)('phone');
  const { url, username, password } = provider.accounts.xtream;
  const tap = (name: string) => page.getByRole('button', { name, exact: true }).tap();
  const write = async (label: string, text: string) => {
    await page.getByRole('textbox', { name: label }).tap();
    await page.keyboard.type(text);
  };
  await tap('Add New Provider');
  await write('Provider Name', 'tv');
  // By this a browser goes back, and would leave the app.
  await moveFinger(page, { x: 20, y: 500 }, { x: 300, y: 500 });
  await write('Server URL', url);
  await write('Username', username);
  await write('Password', password);
  await tap('Add Provider');
  await write('New PIN', '1234');
  await write('Confirm PIN', '1234');
  await tap('Save PIN code');
  await tap('OK');
  await firstMovie(page).waitFor();
  expect(complaints).toEqual([]);
});

// Alone: the link is that of another test as well.
test('a share link that is mistyped, and one that expires while people watch', async (context) => {
  const { expect } = context;
  const app = await createHousehold(browser, context)();
  const { page, remote, complaints } = app;
  const addLink = (url: string) =>
    addProvider(remote, { kind: 'Linkvane by Vantorel', fields: { 'Server URL': url }, keyboard: 'real' });
  const told = page.getByRole('alertdialog', { name: 'This share link does not work' });
  await addLink(`${provider.origin}/share/sumer`);
  await told.getByText('"tv"').waitFor();
  await remote.select('OK');
  await remote.waitFor('Add New Provider');

  await page.clock.install();
  await page.reload();
  await addLink(provider.accounts.linkvane.url);
  await declineWeather(remote);
  await reachFirstTile(app);
  await remote.press('Enter');
  await remote.select('Play');
  await page.locator('video').waitFor();
  provider.misbehave({ match: '/share/summer', status: 404, body: 'Share link not found or expired' });
  await page.clock.fastForward('05:00');
  await told.getByText('"tv"').waitFor();
  await remote.select('OK');
  await remote.waitFor('Add New Provider');
  expect(complaints).toEqual([]);
});
