import { type Browser, chromium } from 'playwright';
import { afterAll, beforeAll, type TestContext, test } from 'vitest';
import { findChromium } from '../../host/findChromium.mjs';
import type { StreamName } from '../media/streamsToTry';
import { CATEGORY_TO_TRY } from '../provider/CatalogueToTry';
import type { PanelKind } from '../provider/panels';
import { chance } from '../provider/random';
import { type ProviderServer, startProviderServer } from '../provider/startProviderServer';
import { createHousehold } from './createHousehold';
import { type Account, addProvider, declineWeather, setPin } from './firstSteps';
import { prepareStreams } from './prepareStreams';
import { SeekBar } from './SeekBar';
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
const WATCHED_MS = isLong ? 70_000 : 15_000;
const MOST_IN_A_ROW = 24;
const TIMEOUT = { timeout: isLong ? 1_800_000 : 600_000 };
const patiently = { timeout: isLong ? 120_000 : 60_000 };

const RADIO: StreamName = 'Radio as transport stream';
/** For so long the list takes a press for the echo of the one that led to it. */
const ECHO_MS = 1000;
const FIRST_CATEGORY = 'UK | General';
const IN_PIECES: StreamName = 'HLS in three qualities';

type Provider = ProviderServer;
/** What people have of the same provider. */
const ACCESSES: Record<string, (accounts: Provider['accounts']) => Omit<Account, 'keyboard'>> = {
  account: ({ xtream: { url, username, password } }) => ({
    kind: 'Xtream Codes',
    fields: { 'Server URL': url, Username: username, Password: password },
  }),
  playlist: ({ link: { url, epgUrl } }) => ({
    kind: 'M3U Playlist',
    fields: { 'Server URL': url, 'XMLTV EPG URL (optional)': epgUrl },
  }),
};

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
  return provider;
}

/** The app is new, and the provider is typed. */
async function moveIn(context: TestContext, provider: ProviderServer, account: Omit<Account, 'keyboard'>) {
  const app = await createHousehold(browser, context)();
  const { page, remote } = app;
  await addProvider(remote, { ...account, keyboard: 'real' });
  const addedAt = performance.now();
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
  const loadSeconds = Math.round((performance.now() - addedAt) / 1000);
  const focused = () => page.evaluate(() => document.activeElement?.ariaLabel ?? '');
  return { ...app, focused, loadSeconds, viewer: new Viewer(page) };
}

type Home = Awaited<ReturnType<typeof moveIn>>;

/** To one place after the other, all over the programme. */
async function seek(home: Home, { expect }: TestContext): Promise<void> {
  const bar = new SeekBar(home, expect);
  await bar.shows(0, 60);
  const length = await bar.length();
  for (let count = 0; count < SEEKS; count += 1) {
    const from = await bar.place();
    const way = Math.round((chance(5, count) * (length - 30) - from) / 10) * 10 || 10;
    await bar.move(way);
    await bar.shows(from + way - 15, from + way + 30);
  }
}

/** Leaves the player. What lies over its picture goes first, and may have gone by itself. */
async function leave({ page, remote, focused }: Home, back: string, { expect }: TestContext): Promise<void> {
  const player = page.getByTestId('player-session-host-fullscreen');
  const isBack = async () => {
    if (await player.count()) await remote.press('Escape');
    return focused();
  };
  await expect.poll(isBack, { ...patiently, interval: 1000 }).toBe(back);
}

/** To the buttons of the home screen. A press right after another screen has closed may count as that one's. */
async function goHome({ remote, focused }: Home, { expect }: TestContext): Promise<void> {
  const isHome = async () => {
    if ((await focused()) !== 'Live-TV') await remote.press('Escape');
    return focused();
  };
  await expect.poll(isHome, { ...patiently, interval: 1500 }).toBe('Live-TV');
}

/** From the button of the live channels. */
async function openCategory(home: Home, way: 'Up' | 'Down', name: string, { expect }: TestContext) {
  const { remote, focused } = home;
  await remote.press('Enter');
  await expect.poll(focused, patiently).toMatch(/^(UK: |Radio|HLS)/);
  await remote.press('ArrowLeft');
  await expect.poll(focused, patiently).toMatch(/^Select category/);
  await remote.moveTo(way, `Select category ${name}`);
  await remote.press('Enter');
  // Until the list is there, nothing has the focus.
  await expect.poll(focused, patiently).toMatch(/^(?!Select category)./);
}

async function tuneIn(home: Home, category: string, name: string, context: TestContext): Promise<void> {
  await openCategory(home, 'Down', category, context);
  await home.remote.moveTo('Down', name);
  await home.page.waitForTimeout(ECHO_MS);
  await home.remote.press('Enter');
}

/** Looks through the last days of one channel after the other; the focus is on the last of them then. */
async function lookBack(home: Home, provider: Provider, context: TestContext): Promise<void> {
  const { page, remote, focused } = home;
  const { expect } = context;
  const { catalogue } = provider;
  const channels = Array.from({ length: catalogue.size.channels }, (_, index) => catalogue.channel(index));
  const names = channels.filter(({ category }) => category.name === FIRST_CATEGORY).map(({ name }) => name);
  await openCategory(home, 'Up', FIRST_CATEGORY, context);
  await remote.waitFor(names[0]!);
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
  await expect.poll(look, { ...patiently, interval: 1000 }).toMatch(/, from /);
}

/** Its name ends with the year. */
const IS_FILM = /\(\d{4}\)$/;

/** The first film on the home screen, below what was watched. */
async function watchFilm(home: Home, provider: Provider, context: TestContext): Promise<void> {
  const { remote, focused } = home;
  const { catalogue } = provider;
  await remote.moveTo('Up', 'Home');
  await remote.press('Enter');
  await remote.waitFor('Play');
  const goDown = async () => {
    if (!IS_FILM.test(await focused())) await remote.press('ArrowDown');
    return focused();
  };
  await context.expect.poll(goDown, { ...patiently, interval: 500 }).toMatch(IS_FILM);
  const name = await focused();
  const films = Array.from({ length: catalogue.size.movies }, (_, index) => catalogue.movie(index));
  await prepareStreams(provider, 'movie', films.filter((film) => film.name === name).slice(0, 1));
  await remote.press('Enter');
  await remote.select('Play');
  await seek(home, context);
}

const EVENINGS = (['old', 'new'] as const).flatMap((panel) =>
  Object.keys(ACCESSES).map((access) => [panel, access] as const),
);

test.concurrent.for(EVENINGS)('an evening at the %s panel with its %s', TIMEOUT, async (evening, context) => {
  const [panel, access] = evening;
  const { expect, annotate } = context;
  const provider = await startProvider(panel, context);
  const silence = { method: 'GET', delayMs: SILENCE_MS };
  provider.misbehave(
    {
      ...silence,
      match: 'get_live_streams',
      change(channels) {
        // No guide document tells of these: each channel is asked for its own past.
        const facts = { epg_channel_id: null, tv_archive: 1, tv_archive_duration: '3' };
        for (const channel of channels) if (channel.category_id !== '99') Object.assign(channel, facts);
        const radio = channels.find(({ name }: { name: string }) => name === RADIO);
        Object.assign(radio, { stream_type: 'radio_streams', category_id: '998' });
      },
    },
    { ...silence, match: 'get_vod_streams' },
    { ...silence, match: '/get.php' },
  );
  const typed = ACCESSES[access]!(provider.accounts);
  const home = await moveIn(context, provider, typed);
  const { page, remote, viewer, focused } = home;
  await annotate(`The first load took ${home.loadSeconds} s`);

  await remote.moveTo('Down', 'Live-TV');
  await tuneIn(home, CATEGORY_TO_TRY, IN_PIECES, context);
  await expect.poll(async () => (await viewer.look())?.title, patiently).toBe(IN_PIECES);
  await page.waitForTimeout(WATCHED_MS);
  await expect.poll(() => viewer.isMoving(), patiently).toBe(true);
  expect(provider.streams.account.cutOff).toBeLessThanOrEqual(1);
  await leave(home, IN_PIECES, context);
  await goHome(home, context);
  await tuneIn(home, access === 'account' ? 'Radio' : CATEGORY_TO_TRY, RADIO, context);
  await expect.poll(async () => (await viewer.listen()).level, patiently).toBeGreaterThan(-30);
  await leave(home, RADIO, context);
  await goHome(home, context);

  await lookBack(home, provider, context);
  // The playlists of these panels name no recordings.
  if (access === 'account') {
    const programme = await focused();
    expect(programme).toMatch(/available for catchup$/);
    await remote.press('Enter');
    await seek(home, context);
    await leave(home, programme, context);
  }
  await goHome(home, context);
  await watchFilm(home, provider, context);

  provider.setAccountStatus('Expired');
  const newcomer = await createHousehold(browser, context)();
  await addProvider(newcomer.remote, { ...typed, keyboard: 'real' });
  await newcomer.page.getByText(/may have expired/).waitFor(patiently);
  expect(provider.firewall).toMatchObject({ isClosed: false, lockOuts: 0 });
  expect(provider.firewall.most).toBeLessThanOrEqual(MOST_IN_A_ROW);
  await annotate(`The server counted ${provider.firewall.most} questions in a row`);
});
