import { type TestContext, test } from 'vitest';
import { TRACK_TONES } from '../media/encode';
import type { StreamName } from '../media/streamsToTry';
import { AccountConnections, ONE_VIEWER } from '../provider/AccountConnections';
import type { HomeOptions } from './FurnishedHomes';
import { furnishHomes } from './furnishHomes';
import { StreamLinks } from './streamLinks';

const CHANNEL: StreamName = 'Two languages';
const NEIGHBOUR: StreamName = 'Transport stream at 10 Mbit/s';
const FILMS: StreamName[] = ['Matroska in two languages', 'MP4 in two languages'];

const homes = furnishHomes(
  { hasStreamsToTry: true, size: { channels: 6, movies: 1, series: 0 } },
  (provider) => provider.streams.prepare(CHANNEL, NEIGHBOUR, ...FILMS),
);

const patiently = { timeout: 60_000 };

/** Somebody who looks, listens and chooses tracks with the remote. */
async function sitDown(context: TestContext, options?: HomeOptions) {
  const { expect } = context;
  const home = await homes.open(context, options);
  const { page, remote, viewer } = home;
  const near = (tone: number) => expect.toSatisfy((heard: number) => Math.abs(heard - tone) < 10);
  const { streams, requests } = homes.provider;
  // What other devices have watched is over.
  streams.account = Object.assign(new AccountConnections(), ONE_VIEWER);
  requests.length = 0;
  return {
    ...home,
    async hears(track: 0 | 1) {
      await expect.poll(() => viewer.listen(), patiently).toMatchObject({ tone: near(TRACK_TONES[track]) });
    },
    async choose(action: string, direction: 'Up' | 'Down', option: string) {
      await remote.press('Enter');
      await remote.waitFor('Pause');
      await remote.moveTo('Right', action);
      await remote.press('Enter');
      await remote.moveTo(direction, option);
      await remote.press('Enter');
      // The actions go by themselves.
      await page.getByTestId('overlay:pause').waitFor({ state: 'hidden' });
    },
  };
}

test('a live channel in another language and with subtitles, over one connection', async (context) => {
  const { expect } = context;
  const { openLink, remote, viewer, hears, choose, complaints } = await sitDown(context);
  const [, id] = /(\d+)\.ts$/.exec(homes.provider.addressOf(CHANNEL)) ?? [];
  openLink(`de.orvani.redizevodeziz://top-shelf?kind=live&id=${id}`);
  await expect.poll(() => viewer.look(), patiently).toMatchObject({ title: CHANNEL });
  await hears(0);
  await choose('Audio tracks: Deutsch · ger', 'Down', 'English, eng');
  await hears(1);
  await choose('Subtitles: Subtitles off', 'Down', 'Deutsch, ger');
  await expect.poll(() => viewer.look(), patiently).toMatchObject({ subtitles: 'dvb' });
  await hears(1);
  await choose('Subtitles: Deutsch · ger', 'Up', 'Subtitles off');
  await expect.poll(() => viewer.look(), patiently).toMatchObject({ subtitles: undefined });
  await hears(1);
  expect(homes.provider.requests.filter(({ path }) => path.startsWith('/live/'))).toHaveLength(1);
  expect(complaints).toEqual([]);

  // Whoever comes back finds what was chosen.
  await choose('Subtitles: Subtitles off', 'Down', 'English, eng');
  await remote.press('PageDown');
  await expect.poll(() => viewer.look(), patiently).toMatchObject({ title: NEIGHBOUR });
  await remote.press('MediaTrackPrevious');
  await expect.poll(() => viewer.look(), patiently).toMatchObject({ title: CHANNEL, subtitles: 'dvb' });
  await hears(1);
  expect(homes.provider.streams.account.mostAtOnce).toBe(1);
});

test.for(FILMS)('"%s" with subtitles, which stay with another sound', async (title, context) => {
  const { expect } = context;
  const { page, remote, viewer, hears, choose, complaints } = await sitDown(context);
  await remote.moveTo('Down', 'Search');
  await remote.press('Enter');
  await remote.waitFor('Search query');
  await remote.fill(title, 'real');
  await page.getByRole('button', { name: title, exact: true }).first().waitFor();
  await remote.moveTo('Down', title);
  await remote.press('Enter');
  await remote.select('Play');
  await expect.poll(async () => (await viewer.look())?.second, patiently).toBeGreaterThan(3);
  await hears(0);

  const text = page.getByText(/^English subtitle \d:\d\d$/);
  await choose('Subtitles: Subtitles off', 'Down', 'English, eng');
  await text.waitFor();
  await choose('Audio tracks: English · eng', 'Down', 'Deutsch, ger');
  await hears(1);
  await text.waitFor();
  const second = (await viewer.look())?.second;
  await choose('Subtitles: English · eng', 'Up', 'Subtitles off');
  await text.waitFor({ state: 'detached' });
  await hears(1);
  // It went on where it was.
  expect((await viewer.look())?.second).toBeGreaterThan(second ?? 120);
  expect((await viewer.look())?.second).toBeLessThan((second ?? 0) + 40);
  expect(homes.provider.streams.account.mostAtOnce).toBe(1);
  expect(complaints).toEqual([]);
});

test('a film goes on in the chosen language, with its subtitles, on the other player and back', async (context) => {
  const { expect } = context;
  const title: StreamName = 'Matroska in two languages';
  const links = new StreamLinks(homes.provider);
  const { page, openLink, viewer, hears, complaints } = await sitDown(context, {
    device: 'phone',
    change: (store) => links.watch(store, FILMS),
  });
  openLink(links.to(title));
  await expect.poll(async () => (await viewer.look())?.second, patiently).toBeGreaterThan(3);
  /** The actions go by themselves, and with them whatever is open: a slow finger begins again. */
  const touch = (action: string | RegExp, option?: RegExp) =>
    expect
      .poll(async () => {
        const button = (name: string | RegExp) => page.getByRole('button', { name });
        if (!(await button(action).isVisible())) await page.mouse.click(100, 300);
        await button(action).click({ timeout: 2000 });
        if (option) await button(option).click({ timeout: 2000 });
        return true;
      }, patiently)
      .toBe(true);
  await touch(/^Audio tracks/, /^Deutsch/);
  await touch(/^Subtitles/, /^English/);
  const text = page.getByText(/^English subtitle \d:\d\d$/);
  await text.waitFor();
  await hears(1);
  for (const player of ['Pin VLPlayerKit', 'Auto player']) {
    await touch(player);
    await text.waitFor({ state: 'detached' });
    await text.waitFor();
    await hears(1);
  }
  expect(homes.provider.streams.account.mostAtOnce).toBe(1);
  expect(complaints.filter((complaint) => complaint.includes('Playback error'))).toEqual([]);
});
