import { type Browser, chromium } from 'playwright';
import { afterAll, beforeAll, type TestContext, test } from 'vitest';
import { findChromium } from '../../host/findChromium.mjs';
import type { StreamName } from '../media/streamsToTry';
import type { PanelKind } from '../provider/panels';
import { type ProviderServer, startProviderServer } from '../provider/startProviderServer';
import { createHousehold } from './createHousehold';
import { type Account, addProvider, declineWeather, setPin } from './firstSteps';
import { prepareStreams } from './prepareStreams';
import { linkTo } from './streamLinks';
import { Viewer } from './Viewer';

// The first evening at a provider that counts what it is asked, and locks out who never rests. With EVENING=long, its
// catalogue is a large one, of which the server says nothing for a minute and a half, and people look at more of it.
const isLong = process.env.EVENING === 'long';
const SIZE = isLong
  ? { channels: 10_000, movies: 30_000, series: 300 }
  : { channels: 300, movies: 60, series: 5 };
const SILENCE_MS = isLong ? 90_000 : 2_000;
const ROWS = isLong ? 100 : 30;
const DAYS_BACK = isLong ? 2 : 1;
const SEEKS = isLong ? 20 : 3;
/** Of the seek bar, in seconds. */
const STEP = 10;
const MOST_IN_A_ROW = 24;
const TIMEOUT = { timeout: isLong ? 1_800_000 : 600_000 };
const patiently = { timeout: isLong ? 120_000 : 60_000 };

const RADIO: StreamName = 'Radio as transport stream';
const IN_PIECES: StreamName = 'HLS in three qualities';

let browser: Browser;
beforeAll(async () => {
  browser = await chromium.launch({ executablePath: findChromium() ?? undefined });
});
afterAll(() => browser.close());

async function startProvider(panel: PanelKind, { onTestFinished }: TestContext): Promise<ProviderServer> {
  const provider = await startProviderServer({
    panel,
    isGuarded: true,
    hasStreamsToTry: true,
    size: SIZE,
    account: { connectionLimit: 1, countedSeconds: 2, cutsOldest: true },
  });
  onTestFinished(() => provider.close());
  await provider.streams.prepare(RADIO, IN_PIECES);
  await prepareStreams(provider, 'movie', [provider.catalogue.movie(0)]);
  await prepareStreams(provider, 'live', [provider.catalogue.channel(0)]);
  return provider;
}

/** The app is new, and the provider is typed. */
async function moveIn(context: TestContext, provider: ProviderServer, account: Omit<Account, 'keyboard'>) {
  const app = await createHousehold(browser, context)();
  const { page, remote } = app;
  await addProvider(remote, { ...account, keyboard: 'real' });
  const isAskedForPin = account.kind === 'Xtream Codes';
  const first = isAskedForPin ? 'New PIN' : 'Agree and choose location';
  await page
    .getByText(first)
    .or(page.getByLabel(first))
    .first()
    .waitFor({ timeout: 3 * SILENCE_MS + 60_000 });
  if (isAskedForPin) await setPin(remote);
  await declineWeather(remote);
  const { movies } = provider.catalogue.size;
  const films = page.getByText(new RegExp(`^${movies.toLocaleString('en')} `)).first();
  await films.waitFor({ state: 'attached', timeout: 3 * SILENCE_MS + 60_000 });
  const titles = [0, 1].map((index) => provider.catalogue.movie(index).name);
  const focused = () => page.evaluate(() => document.activeElement?.ariaLabel ?? '');
  return { ...app, focused, viewer: new Viewer(page, [...titles, provider.catalogue.channel(0).name]) };
}

type Home = Awaited<ReturnType<typeof moveIn>>;

/** To the right and back again, each time to another place. */
async function seek({ page, remote, viewer, focused }: Home, { expect }: TestContext): Promise<void> {
  const bar = page.getByTestId('player-seek-bar');
  const isAtBar = () => bar.evaluate((element) => element === document.activeElement).catch(() => false);
  for (let count = 0; count < SEEKS; count += 1) {
    const reachBar = async () => {
      if ((await focused()) === 'Pause') await remote.press('ArrowDown');
      else if (!(await isAtBar())) await remote.press('Enter');
      return isAtBar();
    };
    await expect.poll(reachBar, patiently).toBe(true);
    const steps = 2 + (count % 5);
    const key = count % 2 ? 'ArrowLeft' : 'ArrowRight';
    await remote.press(...Array(Math.ceil((steps * 10) / STEP)).fill(key), 'Enter');
    await expect.poll(() => viewer.isMoving(), { ...patiently, message: `seek ${count}` }).toBe(true);
    expect(await page.getByTestId('player-failure').count()).toBe(0);
  }
}

/** Looks through the last days, first of one channel and then of one after the other. */
async function lookBack({ page, remote, focused }: Home, provider: ProviderServer, { expect }: TestContext) {
  const { catalogue } = provider;
  const names = Array.from({ length: catalogue.size.channels }, (_, index) => catalogue.channel(index))
    .filter(({ category }) => category.name === 'UK | General')
    .map(({ name }) => name);
  await remote.moveTo('Down', 'Live-TV');
  await remote.press('Enter');
  await expect.poll(focused, patiently).toBe(names[0]);
  await remote.press('ArrowUp');
  await remote.moveTo('Right', 'EPG grid view');
  await remote.press('Enter');
  await remote.waitFor('EPG grid view');
  await page.getByRole('button', { name: names[1]! }).waitFor(patiently);
  await remote.press('ArrowDown');
  await remote.moveTo('Right', 'Previous day');
  const programmes = page.getByText(/^\d\d:\d\d [AP]M - \d\d/);
  for (let day = 0; day < DAYS_BACK; day += 1) {
    await remote.press('Enter');
    await expect.poll(() => programmes.count(), patiently).toBeGreaterThan(5);
  }
  for (let row = 0; row < Math.min(ROWS, names.length - 2); row += 1) {
    await remote.press('ArrowDown');
    await page.waitForTimeout(100);
  }
  // Whoever is quicker than the guide looks at the row once more.
  const look = async () => {
    if ((await focused()).startsWith('Channel: ')) await remote.press('ArrowUp', 'ArrowDown');
    return focused();
  };
  await expect.poll(look, { ...patiently, interval: 1000 }).toMatch(/(available for catchup|live now)$/);
  await remote.press('Escape', 'Escape');
  await expect.poll(focused, patiently).toBe('Live-TV');
}

test.for<PanelKind>(['old', 'new'])(
  'an evening with an account at the %s panel',
  TIMEOUT,
  async (panel, context) => {
    const { expect } = context;
    const provider = await startProvider(panel, context);
    provider.misbehave(
      {
        match: 'get_live_streams',
        method: 'GET',
        delayMs: SILENCE_MS,
        change(channels) {
          // No guide document tells of these: each channel is asked for its own past.
          const facts = { epg_channel_id: null, tv_archive: 1, tv_archive_duration: '3' };
          for (const channel of channels) if (channel.category_id !== '99') Object.assign(channel, facts);
          const radio = channels.find(({ name }: { name: string }) => name === RADIO);
          Object.assign(radio, { stream_type: 'radio_streams', category_id: '998' });
        },
      },
      { match: 'get_vod_streams', method: 'GET', delayMs: SILENCE_MS },
    );
    const { url, username, password } = provider.accounts.xtream;
    const fields = { 'Server URL': url, Username: username, Password: password };
    const home = await moveIn(context, provider, { kind: 'Xtream Codes', fields });
    const { page, remote, viewer, openLink } = home;

    await lookBack(home, provider, context);

    openLink(linkTo('live', provider.idOf(RADIO)));
    await expect.poll(async () => (await viewer.listen()).level, patiently).toBeGreaterThan(-30);
    openLink(linkTo('live', provider.idOf(IN_PIECES)));
    await expect.poll(async () => (await viewer.look())?.title, patiently).toBe(IN_PIECES);
    await page.waitForTimeout(isLong ? 70_000 : 15_000);
    expect(await viewer.isMoving()).toBe(true);
    expect(provider.streams.account.cutOff).toBeLessThanOrEqual(1);
    await remote.press('Escape', 'Escape');

    provider.setAccountStatus('Expired');
    const newcomer = await createHousehold(browser, context)();
    await addProvider(newcomer.remote, { kind: 'Xtream Codes', fields, keyboard: 'real' });
    await newcomer.page.getByText(/may have expired/).waitFor(patiently);
    expect(provider.firewall).toMatchObject({ isClosed: false, lockOuts: 0 });
    expect(provider.firewall.most).toBeLessThanOrEqual(MOST_IN_A_ROW);
  },
);

test.for<PanelKind>(['old', 'new'])(
  "an evening with the %s panel's playlist",
  TIMEOUT,
  async (panel, context) => {
    const { expect } = context;
    const provider = await startProvider(panel, context);
    provider.misbehave({ match: '/get.php', method: 'GET', delayMs: SILENCE_MS });
    const { url, epgUrl } = provider.accounts.link;
    const fields = { 'Server URL': url, 'XMLTV EPG URL (optional)': epgUrl };
    const home = await moveIn(context, provider, { kind: 'M3U Playlist', fields });
    const { page, remote, viewer } = home;
    const film = provider.catalogue.movie(0).name;
    await remote.moveTo('Up', 'Home');
    await remote.moveTo('Right', 'Play');
    await remote.moveTo('Down', film);
    await remote.press('Enter');
    await remote.select('Play');
    await expect.poll(async () => (await viewer.look())?.title, patiently).toBe(film);
    await seek(home, context);
    await remote.press('Escape', 'Escape');
    expect(await page.getByTestId('player-failure').count()).toBe(0);
    expect(provider.firewall.most).toBeLessThanOrEqual(MOST_IN_A_ROW);
  },
);
