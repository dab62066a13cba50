import { type Browser, chromium, type Page } from 'playwright';
import { afterAll, beforeAll, type TestContext, test } from 'vitest';
import { findChromium } from '../../host/findChromium.mjs';
import type { Channel } from '../provider/catalogue';
import { PORTAL_KINDS } from '../provider/stalker/portalKinds';
import { type ProviderServer, startProviderServer } from '../provider/startProviderServer';
import { createHousehold } from './createHousehold';
import { addProvider, declineWeather, setPin } from './firstSteps';
import { prepareStreams } from './prepareStreams';
import { linkTo } from './streamLinks';
import { Viewer } from './Viewer';

const patiently = { timeout: 60_000 };
/** For so long a press counts as the echo of the one that led here. */
const ECHO_MS = 1000;
/** Longer than the address of a channel lives. */
const PAUSE_MS = 12_000;
const HOUR_MS = 3_600_000;

let browser: Browser;
beforeAll(async () => {
  browser = await chromium.launch({ executablePath: findChromium() ?? undefined });
});
afterAll(() => browser.close());

/** A television of the household, to which people have just added the portal. */
async function addPortal(context: TestContext, { accounts }: ProviderServer, titles: readonly string[]) {
  const app = await createHousehold(browser, context)();
  const { url, macAddress } = accounts.stalker;
  const fields = { 'Portal URL': url, 'MAC address': macAddress };
  await addProvider(app.remote, { kind: 'Stalker (MAC)', fields, keyboard: 'real' });
  await setPin(app.remote);
  await declineWeather(app.remote);
  await app.remote.waitFor('Home');
  return { ...app, viewer: new Viewer(app.page, titles) };
}

const focused = (page: Page) => page.evaluate(() => document.activeElement?.ariaLabel ?? '');

/** The first press may only take the controls away. */
async function leavePlayer(page: Page): Promise<void> {
  while (await page.locator('video').count()) {
    await page.keyboard.press('Escape');
    await page.waitForTimeout(ECHO_MS);
  }
}

test.concurrent.for(PORTAL_KINDS)('an evening with the %s', { timeout: 600_000 }, async (portal, context) => {
  const { expect, onTestFinished } = context;
  const size = { channels: 40, movies: 1, series: 1 };
  const provider = await startProviderServer({ portal, size, portalRequestsPerSecond: 20 });
  onTestFinished(provider.close);
  const { catalogue, streams, firewall } = provider;
  const film = catalogue.movie(0);
  const series = catalogue.series(0);
  const channels = Array.from({ length: size.channels }, (_, index) => catalogue.channel(index));
  const [first, second, third] = channels.filter(({ category }) => category.name === 'UK | General') as [
    Channel,
    Channel,
    Channel,
  ];
  await prepareStreams(provider, 'live', [first, second, third]);
  await prepareStreams(provider, 'movie', [film, { id: series.id * 1000 + 103, extension: 'mp4' }]);

  const episode = `${series.name} S2 E3`;
  const titles = [first.name, second.name, third.name, episode];

  const questions = () => provider.requests.filter(({ path }) => path.includes('.php')).length;

  const { page, remote, viewer, openLink } = await addPortal(context, provider, titles);
  await page.getByRole('button', { name: 'Play', exact: true }).waitFor(patiently);
  // From here on nothing is loaded but what somebody looks at, and nobody signs in anew.
  const questionsAtStart = questions();

  const shows = async (title: string) =>
    expect.poll(async () => (await viewer.look())?.title, patiently).toBe(title);
  await remote.moveTo('Down', 'Live-TV');
  await remote.press('Enter');
  await remote.waitFor(first.name);
  await page.waitForTimeout(ECHO_MS);
  await remote.press('Enter');
  await shows(first.name);
  await page.waitForTimeout(PAUSE_MS);
  streams.cut();
  await expect.poll(() => streams.connections.length, patiently).toBeGreaterThan(0);
  // What was there before the cut has been shown by then.
  await page.waitForTimeout(PAUSE_MS);
  await expect.poll(() => viewer.isMoving(), patiently).toBe(true);
  await remote.press('MediaPlayPause');
  await page.waitForTimeout(PAUSE_MS);
  expect(await viewer.isMoving()).toBe(false);
  await remote.press('MediaPlayPause');
  await expect.poll(() => viewer.isMoving(), patiently).toBe(true);
  await leavePlayer(page);
  await remote.waitFor(first.name);

  await remote.press('Escape');
  await remote.waitFor('Live-TV');
  await remote.moveTo('Up', 'Home');
  await remote.press('Enter');
  await page.getByRole('button', { name: 'Play', exact: true }).waitFor();
  await page.waitForTimeout(ECHO_MS);
  await remote.moveTo('Right', 'Play');
  const tile = page.getByRole('button', { name: film.name }).first();
  const label = (await tile.getAttribute('aria-label')) ?? '';
  await remote.moveTo('Down', label);
  await remote.press('Enter');
  await remote.select('Play');
  await expect.poll(async () => (await viewer.look())?.second, patiently).toBeGreaterThanOrEqual(1);
  await remote.press('Enter');
  await remote.waitFor('Pause');
  await remote.press('ArrowDown', ...Array(6).fill('ArrowRight'), 'Enter');
  await expect.poll(async () => (await viewer.look())?.second, patiently).toBeGreaterThanOrEqual(60);
  await leavePlayer(page);
  await remote.waitFor('Play');

  await remote.press('Escape');
  await remote.waitFor(label);
  await remote.moveTo('Down', series.name);
  await remote.press('Enter');
  await remote.select('Episodes');
  await remote.waitFor('Season: Season 1');
  await remote.press('ArrowDown', 'Enter');
  await expect.poll(() => focused(page)).toMatch(/^Episode: .*1$/);
  await remote.press('ArrowDown', 'ArrowDown');
  await expect.poll(() => focused(page)).toMatch(/^Episode: .*3$/);
  await remote.press('Enter');
  await shows(episode);
  await leavePlayer(page);
  await expect.poll(() => focused(page)).toMatch(/^Episode: .*3/);
  await remote.press('Escape');
  await remote.waitFor('Season: Season 2');
  await remote.press('Escape', 'Escape');
  await remote.waitFor(series.name);
  await remote.press('Escape');
  await remote.waitFor('Home');

  await remote.moveTo('Down', 'Live-TV');
  await remote.press('Enter');
  await remote.waitFor(first.name);
  await remote.press('ArrowUp');
  await remote.moveTo('Right', 'EPG grid view');
  await remote.press('Enter');
  await remote.waitFor('EPG grid view');
  await page.getByRole('button', { name: second.name }).waitFor();
  await remote.press('ArrowDown', 'ArrowDown', 'ArrowDown');
  await expect.poll(() => focused(page), patiently).toMatch(/live now$/);
  // The panels are in another time zone than this television.
  const [running] = catalogue.programmes(second.id, Date.now(), Date.now() + 1);
  await expect.poll(() => focused(page), patiently).toContain(`${second.name}, ${running?.title}`);
  await page.waitForTimeout(ECHO_MS);
  await remote.press('Enter');
  await shows(second.name);
  expect([questions() - questionsAtStart < 40, provider.portal.signIns]).toEqual([true, 1]);

  const other = await addPortal(context, provider, titles);
  other.openLink(linkTo('live', first.id));
  await expect.poll(async () => (await other.viewer.look())?.title, patiently).toBe(first.name);
  expect(await viewer.isMoving()).toBe(true);
  openLink(linkTo('live', third.id));
  await shows(third.name);
  await page.waitForTimeout(PAUSE_MS);
  expect([await viewer.isMoving(), await other.viewer.isMoving()]).toEqual([true, true]);
  // The other one, and this one again for another channel.
  expect(provider.portal.signIns).toBeLessThanOrEqual(3);

  await leavePlayer(page);
  await remote.press('Escape');
  await remote.waitFor('Recent');
  await remote.moveTo('Down', 'Settings');
  await remote.press('Enter');
  await remote.waitFor('Playlists / Providers');
  await remote.moveTo('Down', 'General');
  await remote.press('Enter');
  await remote.waitFor('Update Interval');
  await remote.moveTo('Down', 'Update Playlist');
  await remote.press('Enter');
  await page.getByText('Playlist and EPG updated.').first().waitFor(patiently);
  expect([provider.portal.signIns <= 4, firewall.lockOuts]).toEqual([true, 0]);
});

test.concurrent.for(['old panel', 'new panel'] as const)(
  'a channel of an %s never shows what comes next as what is on, nor that it has no guide while the portal is asked',
  async (portal, context) => {
    const { expect, onTestFinished } = context;
    const size = { channels: 40, movies: 1, series: 1 };
    const provider = await startProviderServer({ portal, size });
    onTestFinished(provider.close);
    const { page, remote } = await addPortal(context, provider, []);
    const { catalogue } = provider;
    const shown = Array.from({ length: size.channels }, (_, index) => catalogue.channel(index)).filter(
      ({ category }) => category.name === 'UK | General',
    );
    provider.misbehave({ match: 'ch_id=', delayMs: 300 });
    await remote.moveTo('Down', 'Live-TV');
    await remote.press('Enter');
    await remote.waitFor(shown[0]!.name);
    const look = () =>
      Promise.all(
        shown.map(async ({ id, name }) => {
          const text = (await page.getByRole('button', { name, exact: true }).first().textContent()) ?? '';
          const now = Date.now();
          const [running, next] = [...catalogue.programmes(id, now, now + 12 * HOUR_MS)];
          if (text.includes(`Next: ${next!.title}`)) return 'next';
          if (text.includes(running!.title)) return 'running';
          if (text.includes(next!.title)) return 'next as running';
          return text.includes('Loading EPG') ? 'to come' : 'none';
        }),
      );
    const states = new Set<string>();
    await expect
      .poll(async () => {
        const rows = await look();
        for (const row of rows) states.add(row);
        return rows.every((row) => row === 'running');
      }, patiently)
      .toBe(true);
    expect(states).not.toContain('next as running');
    expect(states).not.toContain('none');
  },
);
