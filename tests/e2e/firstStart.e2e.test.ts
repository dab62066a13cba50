import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { type Browser, chromium, type Page } from 'playwright';
import { afterAll, beforeAll, expect, type TestContext, test } from 'vitest';
import { findChromium } from '../../host/findChromium.mjs';
import { type ProviderServer, startProviderServer } from '../provider/startProviderServer';
import { RemoteInHand } from './RemoteInHand';
import { type RunningApp, startApp } from './startApp';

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

/** Starts the app on one data folder, as often as the test wants. */
function createHousehold({ task, expect, onTestFinished }: TestContext) {
  const folder = mkdtempSync(join(tmpdir(), 'velmora-e2e-'));
  let app: RunningApp | undefined;
  onTestFinished(async () => {
    if (task.result?.state === 'fail') {
      await app?.page.screenshot({ path: join('build', 'e2e', `${task.name}.png`) });
    }
    await app?.close();
    rmSync(folder, { recursive: true });
  });
  return async function start(device: 'tv' | 'phone' = 'tv') {
    await app?.close();
    app = await startApp(browser, folder, device);
    return { ...app, remote: new RemoteInHand(app.page, expect) };
  };
}

interface Account {
  kind: string;
  fields: Record<string, string>;
  keyboard: 'real' | 'on screen';
}

async function addProvider(remote: RemoteInHand, { kind, fields, keyboard }: Account): Promise<void> {
  await remote.select('Add New Provider');
  await remote.waitFor('Xtream Codes');
  await remote.moveTo('Right', kind);
  await remote.press('Enter');
  for (const [label, text] of Object.entries({ 'Provider Name': 'tv', ...fields })) {
    await remote.moveTo('Down', label);
    await remote.fill(text, keyboard);
  }
  await remote.moveTo('Right', 'Add Provider');
  await remote.press('Enter');
}

/** The library has titles for adults, so it asks before it shows itself. */
async function setPin(remote: RemoteInHand): Promise<void> {
  await remote.waitFor('New PIN');
  await remote.moveTo('Down', '1');
  await remote.press(...Array(8).fill('Enter'));
  await remote.select('Save PIN code');
  await remote.select('OK');
}

async function declineWeather(remote: RemoteInHand): Promise<void> {
  await remote.waitFor('Agree and choose location');
  await remote.moveTo('Down', 'Skip / Cancel');
  await remote.press('Enter');
}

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
  const app = await createHousehold(context)();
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
  const app = await createHousehold(context)();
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
  const app = await createHousehold(context)();
  const { remote } = app;
  const fields = { 'Server URL': provider.accounts.linkvane.url };
  await addProvider(remote, { kind: 'Linkvane by Vantorel', fields, keyboard: 'on screen' });
  await declineWeather(remote);
  await reachFirstTile(app);
  expect(app.complaints).toEqual([]);
});

test.concurrent('a playlist, which is still there after a restart', async (context) => {
  const start = createHousehold(context);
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
  const { page, complaints } = await createHousehold(context)('phone');
  const { url, username, password } = provider.accounts.xtream;
  const tap = (name: string) => page.getByRole('button', { name, exact: true }).tap();
  const write = async (label: string, text: string) => {
    await page.getByRole('textbox', { name: label }).tap();
    await page.keyboard.type(text);
  };
  await tap('Add New Provider');
  await write('Provider Name', 'tv');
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
