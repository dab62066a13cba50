import { test } from 'vitest';
import type { StreamName } from '../media/streamsToTry';
import { furnishHomes } from './furnishHomes';
import { StreamLinks } from './streamLinks';

const CHANNELS = ['Transport stream', 'HEVC and AC-3'] as const satisfies StreamName[];
const homes = furnishHomes(
  {
    hasStreamsToTry: true,
    size: { channels: 6, movies: 1, series: 0 },
    account: { connectionLimit: 1, countedSeconds: 0, cutsOldest: true },
  },
  (provider) => provider.streams.prepare(...CHANNELS),
);

test('of two televisions with an account for one, that on which people chose last plays on', async (context) => {
  const { expect } = context;
  const links = new StreamLinks(homes.provider);
  const [one, other] = [await homes.open(context), await homes.open(context)];
  const patiently = { timeout: 60_000 };
  one.openLink(links.to(CHANNELS[0]));
  await expect.poll(async () => (await one.viewer.look())?.title, patiently).toBe(CHANNELS[0]);
  other.openLink(links.to(CHANNELS[1]));
  await one.page.getByTestId('player-failure').waitFor(patiently);
  await expect.poll(async () => (await other.viewer.look())?.title, patiently).toBe(CHANNELS[1]);
  // Whoever has read that, and tries again, has it back.
  await one.page.waitForTimeout(1500);
  await one.page.getByText('Try again').click();
  await other.page.getByTestId('player-failure').waitFor(patiently);
  await expect.poll(async () => (await one.viewer.look())?.title, patiently).toBe(CHANNELS[0]);
});
