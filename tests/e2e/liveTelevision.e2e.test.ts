import type Database from 'better-sqlite3';
import { type Browser, chromium } from 'playwright';
import { afterAll, beforeAll, test } from 'vitest';
import { findChromium } from '../../host/findChromium.mjs';
import { LIBRARY_CUSTOMIZATION_STORAGE_KEY, LOCKED_CHANNELS_KEY } from '../../src/core/storage/storageKeys';
import { buildLibraryKey } from '../../src/library/keys/libraryKey';
import type { Channel } from '../provider/catalogue';
import { type ProviderServer, startProviderServer } from '../provider/startProviderServer';
import { createHousehold } from './createHousehold';
import { FurnishedHomes } from './FurnishedHomes';
import { addProvider, declineWeather } from './firstSteps';
import { prepareStreams } from './prepareStreams';
import { Viewer } from './Viewer';

let browser: Browser;
let provider: ProviderServer;
let homes: FurnishedHomes;
let channels: Channel[];

beforeAll(async () => {
  [browser, provider] = await Promise.all([
    chromium.launch({ executablePath: findChromium() ?? undefined }),
    startProviderServer({ hasStreamsToTry: true }),
  ]);
  homes = new FurnishedHomes(browser, provider);
  const { catalogue } = provider;
  channels = Array.from({ length: catalogue.size.channels }, (_, index) => catalogue.channel(index));
});
afterAll(async () => {
  await Promise.all([browser.close(), provider.close()]);
  homes.remove();
});

const patiently = { timeout: 60_000 };
/** As the launcher's row has it. */
const linkTo = ({ id }: Channel) => `de.orvani.redizevodeziz://top-shelf?kind=live&id=${id}`;

/** As the stored marks of the device's provider say it: with a lock of its own, and as something for adults. */
const protect =
  ({ locked, adult }: { locked: Channel; adult?: Channel }) =>
  (store: Database.Database) => {
    const current = "SELECT value FROM items WHERE key = 'vl.v4.current-provider'";
    const profile = String(store.prepare(current).pluck().get());
    const write = store.prepare('INSERT OR REPLACE INTO items (key, value) VALUES (?, ?)');
    write.run(LOCKED_CHANNELS_KEY, JSON.stringify([buildLibraryKey(profile, 'live', locked.id)]));
    const live = { adultProtectedItemIds: adult ? [String(adult.id)] : [] };
    write.run(LIBRARY_CUSTOMIZATION_STORAGE_KEY, JSON.stringify({ profiles: { [profile]: { live } } }));
  };

test.concurrent('ten channels up, and one back', async (context) => {
  const { expect } = context;
  const [first, ...others] = channels.filter(({ category }) => category.name === 'AR | Sports').slice(0, 11);
  await prepareStreams(provider, 'live', [first as Channel, ...others]);
  const { openLink, page, remote, viewer } = await homes.open(context);
  const title = async () => (await viewer.look())?.title;
  openLink(linkTo(first as Channel));
  await expect.poll(title, patiently).toBe(first?.name);
  for (const { name } of others) {
    await remote.press('PageUp');
    await expect.poll(title, patiently).toBe(name);
  }
  await remote.press('MediaTrackPrevious');
  await expect.poll(title, patiently).toBe(others.at(-2)?.name);
  await remote.press('Escape');
  await expect.poll(() => viewer.look()).toBeNull();

  // Opened again, it says at once that it is on its way, not with its next try.
  const last = others.at(-2) as Channel;
  provider.misbehave({ match: `/${last.id}.`, silent: true });
  openLink(linkTo(last));
  await page
    .getByTestId('player-session-host-fullscreen')
    .getByRole('progressbar')
    .waitFor({ timeout: 5000 });
});

test.concurrent('a stream that breaks off goes on by itself', async (context) => {
  const { expect } = context;
  const { openLink, viewer } = await homes.open(context);
  const channel = channels.find(({ name }) => name === 'Stream that breaks off') as Channel;
  const starts = () => provider.requests.filter(({ path }) => path.includes(`/${channel.id}.`)).length;
  openLink(linkTo(channel));
  await expect.poll(() => viewer.look(), patiently).not.toBeNull();
  const before = starts();
  await expect.poll(starts, patiently).toBeGreaterThan(before);
  await expect.poll(() => viewer.isMoving(), patiently).toBe(true);
});

test.concurrent('a refused channel, and another version of it', async (context) => {
  const { expect } = context;
  const isVersion = ({ name }: Channel) => name === 'DE: Grünwald Sport';
  const [refused, other] = channels.filter(isVersion) as [Channel, Channel];
  await prepareStreams(provider, 'live', [other]);
  let refuse = () => {};
  let refusal: Promise<void>;
  const letItWait = () => {
    refusal = new Promise((resolve) => {
      refuse = resolve;
    });
  };
  letItWait();
  provider.misbehave({ match: `/${refused.id}.`, status: 403, until: () => refusal });
  const { openLink, page, remote, viewer } = await homes.open(context);
  openLink(linkTo(refused));
  await page.getByTestId('player-info-bar').waitFor();
  await remote.press('Enter');
  await remote.waitFor('Pause');
  refuse();
  await remote.waitFor('Try again');
  letItWait();
  await remote.press('Enter');
  await remote.waitFor('Pause');
  refuse();
  await remote.waitFor('Try again');
  await page.getByText('The server refuses this stream (HTTP 403).').waitFor();
  // No key but back leads past the panel.
  await remote.press('ArrowRight', 'PageUp', 'ArrowDown');
  await remote.waitFor('Try again');
  await page.getByText('Try another available quality:').waitFor();
  await remote.moveTo('Up', other.name);
  await remote.press('Enter');
  await expect.poll(() => viewer.look(), patiently).toMatchObject({ title: other.name });
});

/** How often players have asked for it. */
const askedFor = ({ id }: Channel) =>
  provider.requests.filter(({ path }) => path.startsWith('/live/') && path.endsWith(`/${id}.ts`)).length;

test.concurrent('a channel that is gone says so after three further tries', async (context) => {
  const { expect } = context;
  const gone = channels.find(({ name }) => name === 'Stream that ends') as Channel;
  provider.misbehave({ match: `/${gone.id}.ts`, status: 404 });
  const { openLink, page, remote } = await homes.open(context);
  const before = askedFor(gone);
  openLink(linkTo(gone));
  await remote.waitFor('Try again');
  await page.getByText('The server refuses this stream (HTTP 404).').waitFor();
  expect(askedFor(gone) - before).toBe(4);
});

test.concurrent('a channel that starts on demand is asked once, and waited for', async (context) => {
  const { expect } = context;
  const channel = channels.find(({ name }) => name === 'Transport stream') as Channel;
  await prepareStreams(provider, 'live', [channel]);
  const { openLink, viewer } = await homes.open(context);
  const before = askedFor(channel);
  provider.misbehave({ match: `/${channel.id}.ts`, delayMs: 18_000, times: 1 });
  openLink(linkTo(channel));
  await expect.poll(() => viewer.look(), { timeout: 60_000 }).toMatchObject({ title: channel.name });
  expect(askedFor(channel) - before).toBe(1);
});

test.concurrent('a locked channel is not shown, and nothing is said', async (context) => {
  const { expect } = context;
  const [locked] = channels as [Channel];
  const { openLink, remote, page } = await homes.open(context, { change: protect({ locked }) });
  await remote.moveTo('Right', 'Play');
  openLink(linkTo(locked));
  await page.waitForTimeout(2000);
  expect(provider.requests.filter(({ path }) => path.endsWith(`/${locked.id}.ts`))).toEqual([]);
  expect(await page.getByText(locked.name).count()).toBe(0);
  await remote.waitFor('Play');
});

test.concurrent('nobody zaps to a protected channel, or finds it in the drawer', async (context) => {
  const { expect } = context;
  const [first, adult, locked, next] = channels.filter(
    ({ category }) => category.name === 'FR | General',
  ) as [Channel, Channel, Channel, Channel];
  await prepareStreams(provider, 'live', [first, next]);
  const { openLink, page, remote, viewer } = await homes.open(context, {
    change: protect({ adult, locked }),
  });
  openLink(linkTo(first));
  await expect.poll(() => viewer.look(), patiently).toMatchObject({ title: first.name });
  await remote.press('PageUp');
  await expect.poll(() => viewer.look(), patiently).toMatchObject({ title: next.name });
  await remote.press('PageDown');
  await expect.poll(() => viewer.look(), patiently).toMatchObject({ title: first.name });
  await remote.press('ArrowLeft');
  const drawer = page.getByTestId('player-channel-drawer');
  const listed = ({ name }: Channel) => drawer.getByText(name, { exact: true });
  await listed(next).waitFor();
  expect([await listed(adult).count(), await listed(locked).count()]).toEqual([0, 0]);
});

test.concurrent('an evening goes on after midnight, when a playlist has new addresses', async (context) => {
  const { expect, onTestFinished } = context;
  const atStart = Date.now();
  let hour = 23;
  const now = () => Date.UTC(2026, 11, 24, hour) + Date.now() - atStart;
  const size = { channels: 100, movies: 0, series: 0 };
  const nightly = await startProviderServer({ size, now });
  onTestFinished(nightly.close);
  const offered = Array.from({ length: size.channels }, (_, index) => nightly.catalogue.channel(index));
  const isNeighbour = ({ category }: Channel) => category.name === offered[0]?.category.name;
  const [first, second] = offered.filter(isNeighbour) as [Channel, Channel];
  await prepareStreams(nightly, 'live', [first, second]);
  const { page, remote } = await createHousehold(browser, context)();
  const viewer = new Viewer(page, [first.name, second.name]);
  await page.clock.install();
  await page.reload();
  const { url, epgUrl } = nightly.accounts.m3u;
  const fields = { 'Server URL': url, 'XMLTV EPG URL (optional)': epgUrl };
  await addProvider(remote, { kind: 'M3U Playlist', fields, keyboard: 'real' });
  await declineWeather(remote);
  await remote.waitFor('Home');
  await remote.moveTo('Down', 'Live-TV');
  await remote.press('Enter');
  await remote.waitFor(first.name);
  // A load that lasts until after midnight would count as one of the new day.
  await expect.poll(() => nightly.requests.some(({ path }) => epgUrl.endsWith(path)), patiently).toBe(true);
  await page.getByText('Loading EPG').first().waitFor({ state: 'hidden' });
  await page.waitForTimeout(1000);

  hour += 2;
  await page.clock.fastForward('02:00:00');
  let tell = () => {};
  const isTold = new Promise<void>((resolve) => {
    tell = resolve;
  });
  nightly.misbehave({ match: '/playlist', until: () => isTold });
  await remote.press('Enter');
  await remote.waitFor('Try again');
  tell();
  await expect.poll(() => viewer.look(), patiently).toMatchObject({ title: first.name });
  await remote.press('Enter');
  await remote.waitFor('Pause');
  await remote.press('PageUp');
  await expect.poll(() => viewer.look(), patiently).toMatchObject({ title: second.name });
  expect(nightly.requests.filter(({ path }) => path === '/playlist.m3u')).toHaveLength(2);
});
