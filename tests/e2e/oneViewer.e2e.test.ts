import { test } from 'vitest';
import type { StreamName } from '../media/streamsToTry';
import { ONE_VIEWER } from '../provider/AccountConnections';
import type { Channel } from '../provider/catalogue';
import { chance } from '../provider/random';
import type { ProviderServer } from '../provider/startProviderServer';
import { furnishHomes } from './furnishHomes';
import { prepareStreams } from './prepareStreams';
import { linkTo, StreamLinks } from './streamLinks';

// Most accounts are like this one. With EVENING=long, people zap and seek more, and watch all that plays.
const isLong = process.env.EVENING === 'long';
const ZAPS = isLong ? 30 : 10;
const SEEKS = isLong ? 10 : 3;
const SHORT_EVENING: StreamName[] = ['HEVC and AC-3', 'HLS behind a redirect', 'Radio as MP3', 'DASH film'];
const LONG_EVENING: StreamName[] = [
  ...SHORT_EVENING,
  'Transport stream at 10 Mbit/s',
  'MPEG-2 interlaced',
  'HLS in three qualities',
  'HLS with a key',
  'Playlist in disguise',
  'Radio as transport stream',
  'Clock that jumps back',
  'MP4',
  'MP4 in 1080p',
  'H.264 with AC-3',
  'H.264 with DTS and TrueHD',
  'HEVC 1080p',
  'HLS film',
  'HLS film with a lost piece',
  'Server away for 10 seconds',
  'Audio book',
];
const FILMS: StreamName[] = [
  'MP4 with its index at the end',
  'H.264 with AC-3 at 5 Mbit/s',
  'Matroska with everything',
];
/** One after the other; their beginnings, ends and places take a connection each. */
const WAITED_FOR: StreamName[] = [
  'Transport stream',
  'MP4 with its index at the end',
  'H.264 with AC-3 at 5 Mbit/s',
  'Recording of two fields a frame',
  'HLS in three qualities',
];
const EVENING = isLong ? LONG_EVENING : SHORT_EVENING;

const TIMEOUT = { timeout: isLong ? 900_000 : 240_000 };
const patiently = { timeout: 60_000 };
const homes = furnishHomes({ hasStreamsToTry: true, account: ONE_VIEWER }, async (provider) => {
  await provider.streams.prepare(...EVENING, ...FILMS, ...WAITED_FOR);
  await prepareStreams(provider, 'live', sportsChannels(provider));
});

function sportsChannels({ catalogue }: ProviderServer): Channel[] {
  const channels = Array.from({ length: catalogue.size.channels }, (_, index) => catalogue.channel(index));
  return channels.filter(({ category }) => category.name === 'FR | Sports');
}

test('a channel that only the player kit shows begins over the connection that is open already', async (context) => {
  const { expect } = context;
  const { provider } = homes;
  const name: StreamName = 'HEVC and AC-3';
  const { openLink, viewer } = await homes.open(context);
  openLink(linkTo('live', provider.idOf(name)));
  await expect.poll(async () => (await viewer.look())?.title, patiently).toBe(name);
  expect(provider.requests.filter(({ path }) => path.startsWith('/live/'))).toHaveLength(1);
});

test('the card of a new channel can be read when another player takes over', async (context) => {
  const { expect } = context;
  const { openLink, page, remote, viewer } = await homes.open(context);
  const name: StreamName = 'HEVC and AC-3';
  openLink(linkTo('live', homes.provider.idOf(name)));
  await expect.poll(async () => (await viewer.look())?.title, patiently).toBe(name);
  await remote.press('PageUp');
  await expect.poll(async () => (await viewer.look())?.title, patiently).not.toBe(name);
  await remote.press('PageDown');
  const card = await page.getByTestId('channel-switch-card').boundingBox();
  const notice = await page.getByTestId('player-notice').boundingBox(patiently);
  expect(notice!.y).toBeGreaterThan(card!.y + card!.height);
});

test('people wait for a connection without being told that the player fails', TIMEOUT, async (context) => {
  const { expect } = context;
  const { provider } = homes;
  const links = new StreamLinks(provider);
  const { openLink, page, remote, viewer } = await homes.open(context, {
    change: (store) => links.watch(store, WAITED_FOR),
  });
  provider.streams.account.countedSeconds = 4.9;
  context.onTestFinished(() => void Object.assign(provider.streams.account, ONE_VIEWER));
  for (const name of WAITED_FOR) {
    openLink(links.to(name));
    const complaints = page.getByText(/did not render|No picture was received/);
    let isTold = false;
    const look = async () => {
      isTold ||= (await complaints.count()) > 0;
      return (await viewer.look())?.title;
    };
    await expect.poll(look, { ...patiently, timeout: 60_000, message: name }).toBe(name);
    expect(isTold, name).toBe(false);
    await remote.press('Escape', 'Escape');
    await expect.poll(() => viewer.look()).toBeNull();
  }
});

test('an evening with an account for one viewer', TIMEOUT, async (context) => {
  const { expect } = context;
  const { provider } = homes;
  const links = new StreamLinks(provider);
  const { openLink, page, remote, viewer } = await homes.open(context, {
    change: (store) => links.watch(store, [...EVENING, ...FILMS]),
  });
  const second = async () => (await viewer.look())?.second ?? 0;
  const isFine = async () => {
    expect(await page.getByTestId('player-failure').count()).toBe(0);
    expect(provider.streams.account.mostAtOnce).toBe(1);
  };
  async function tuneIn(name: StreamName): Promise<void> {
    openLink(links.to(name));
    const hasPicture = !/^(Radio|Audio)/.test(name);
    const isThere = async () =>
      hasPicture ? (await viewer.look())?.title === name : (await viewer.listen()).level > -30;
    await expect.poll(isThere, { ...patiently, message: name }).toBe(true);
    await isFine();
  }

  openLink(linkTo('live', sportsChannels(provider)[0]!.id));
  await expect.poll(() => viewer.look(), patiently).not.toBeNull();
  for (let zap = 0; zap < ZAPS; zap++) {
    await remote.press(chance(7, zap, 0) < 0.5 ? 'PageUp' : 'PageDown');
    await page.waitForTimeout(100 + chance(7, zap, 1) * 2900);
    await isFine();
  }
  await expect.poll(() => viewer.isMoving(), patiently).toBe(true);
  for (const name of EVENING) await tuneIn(name);

  for (const film of FILMS) {
    await tuneIn(film);
    await remote.press('Enter');
    await remote.waitFor('Pause');
    await remote.press('ArrowDown');
    for (let seek = 0; seek < SEEKS; seek++) {
      const from = await second();
      const steps = Math.round(chance(3, seek) * 10 - from / 10);
      const key = steps > 0 ? 'ArrowRight' : 'ArrowLeft';
      await remote.press(...Array(Math.abs(steps)).fill(key), 'Enter');
      const isThere = async () => Math.abs((await second()) - from - steps * 10) < 8 && viewer.isMoving();
      await expect.poll(isThere, { ...patiently, message: `${film}, seek ${seek}` }).toBe(true);
      await isFine();
    }
  }

  const left = await second();
  await remote.press('Escape', 'Escape');
  await expect.poll(() => viewer.look()).toBeNull();
  await tuneIn(FILMS.at(-1)!);
  expect(Math.abs((await second()) - left)).toBeLessThan(15);
  await remote.press('Enter');
  await remote.waitFor('Pause');
  const steps = Math.floor((115 - (await second())) / 10);
  await remote.press('ArrowDown', ...Array(steps).fill('ArrowRight'), 'Enter');
  await expect.poll(second, patiently).toBeGreaterThanOrEqual(118);
  await expect.poll(() => viewer.isMoving(), patiently).toBe(false);
  await isFine();
});
