import { type TestContext, test } from 'vitest';
import type { StreamName } from '../media/streamsToTry';
import { furnishHomes } from './furnishHomes';
import { StreamLinks } from './streamLinks';

const FILMS: StreamName[] = [
  'Film whose connection dies',
  'Server away for 10 seconds',
  'Server away for 40 seconds',
  'HLS film with a lost piece',
];
const CHANNELS: StreamName[] = [
  'Playlist that leads to itself',
  'Playlist of endless pieces',
  'Stream without key pictures',
];
/** One for each player. */
const CUT_CHANNELS: StreamName[] = ['Stream cut every 4 seconds', 'HEVC cut every 4 seconds'];
const NOTICES: StreamName[] = ['Notice before a channel', 'Notice before a channel in pieces'];
const ONLY_NOTICES: StreamName[] = ['Notice in place of a channel', 'Notice in place of a channel in pieces'];

const homes = furnishHomes(
  { hasStreamsToTry: true, size: { channels: 6, movies: 1, series: 0 } },
  (provider) => provider.streams.prepare(...FILMS, ...CHANNELS, ...CUT_CHANNELS, ...NOTICES, ...ONLY_NOTICES),
);

async function turnOn(context: TestContext, name: StreamName) {
  const links = new StreamLinks(homes.provider);
  const home = await homes.open(context, { change: (store) => links.watch(store, FILMS) });
  home.openLink(links.to(name));
  return { ...home, second: async () => (await home.viewer.look())?.second ?? 0 };
}

test.concurrent.for<StreamName>([
  'Film whose connection dies',
  'Server away for 10 seconds',
  'HLS film with a lost piece',
])('"%s" plays on, in the same player', async (name, context) => {
  const { expect } = context;
  const { second, complaints } = await turnOn(context, name);
  // The server goes after eight seconds, and the piece after twenty is lost.
  await expect.poll(second, { timeout: 60_000 }).toBeGreaterThanOrEqual(30);
  expect(complaints.filter((complaint) => complaint.includes('Playback error'))).toEqual([]);
});

test.concurrent('a film whose server stays away longer goes on where it stood', async (context) => {
  const { expect } = context;
  const { page, second, complaints } = await turnOn(context, 'Server away for 40 seconds');
  await expect.poll(() => complaints.join(), { timeout: 60_000 }).toContain('The server does not answer');
  const tryAgain = page.getByText('Try again');
  // Whatever the app has tried by then.
  const isBack = async () => {
    if (await tryAgain.isVisible()) await tryAgain.click();
    return second();
  };
  await expect.poll(isBack, { timeout: 60_000, interval: 1000 }).toBeGreaterThan(0);
  const goesOnAt = await second();
  expect(goesOnAt).toBeGreaterThan(15);
  expect(goesOnAt).toBeLessThan(60);
});

test.concurrent.for(CHANNELS)('"%s" is given up within 45 seconds', async (name, context) => {
  const { page } = await turnOn(context, name);
  await page.getByTestId('player-failure').waitFor({ timeout: 60_000 });
});

test.concurrent.for(CUT_CHANNELS)('"%s" goes on by itself, and asks calmly', async (name, context) => {
  const { expect } = context;
  const { page, viewer } = await turnOn(context, name);
  const start = performance.now();
  const path = `/${homes.provider.idOf(name)}.ts`;
  const questions = () => homes.provider.requests.filter((request) => request.path.endsWith(path)).length;
  await expect.poll(questions, { timeout: 90_000 }).toBeGreaterThanOrEqual(8);
  // Each connection lasts for four seconds, and is left for one.
  expect(performance.now() - start).toBeGreaterThan(7 * 4500);
  await expect.poll(async () => (await viewer.look())?.title, { timeout: 60_000 }).toBe(name);
  expect(await page.getByTestId('player-failure').count()).toBe(0);
});

test.concurrent.for(NOTICES)(
  '"%s" can be read to its end, and then the channel plays',
  async (name, context) => {
    const { expect } = context;
    const { page, viewer } = await turnOn(context, name);
    const shows = (sight: object) =>
      expect.poll(() => viewer.look(), { timeout: 60_000 }).toMatchObject(sight);
    // Its title is that of no channel.
    await shows({ title: undefined, second: expect.toSatisfy((second) => second >= 7) });
    await shows({ title: name });
    expect(await page.getByTestId('player-failure').count()).toBe(0);
  },
);

test.concurrent.for(ONLY_NOTICES)(
  '"%s" can be read to its end, and then people read what it may mean',
  async (name, context) => {
    const { expect } = context;
    const { page, viewer } = await turnOn(context, name);
    const sight = { title: name, second: expect.toSatisfy((second) => second >= 7) };
    await expect.poll(() => viewer.look(), { timeout: 60_000 }).toMatchObject(sight);
    await page.getByText(/may have expired/).waitFor({ timeout: 60_000 });
  },
);
