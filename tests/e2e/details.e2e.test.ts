import { test } from 'vitest';
import { furnishHomes } from './furnishHomes';
import { prepareStreams } from './prepareStreams';

const homes = furnishHomes({ size: { channels: 6, movies: 3, series: 3 } }, (provider) => {
  const { catalogue } = provider;
  const thirdOfSecondSeason = { id: catalogue.series(0).id * 1000 + 103, extension: 'mp4' };
  return prepareStreams(provider, 'movie', [catalogue.movie(0), thirdOfSecondSeason]);
});

const patiently = { timeout: 60_000 };
test.concurrent('a film from its tile', async (context) => {
  const { expect } = context;
  const { page, remote, viewer, complaints } = await homes.open(context);
  const film =
    (await page
      .getByRole('button', { name: homes.provider.catalogue.movie(0).name })
      .first()
      .getAttribute('aria-label')) ?? '';
  await remote.moveTo('Right', 'Play');
  await remote.moveTo('Down', film);
  await remote.press('Enter');
  await remote.waitFor('Play');
  await remote.press('Enter');
  await expect.poll(() => viewer.look(), patiently).not.toBeNull();
  await remote.press('Escape');
  await remote.waitFor('Play');
  await remote.moveTo('Right', 'Add to favorites');
  await remote.press('Enter');
  await remote.waitFor('Remove from favorites');
  await remote.press('Escape');
  await remote.waitFor(film);
  expect(complaints).toEqual([]);
});

test.concurrent('an episode of the second season, which is then there to go on with', async (context) => {
  const { expect } = context;
  const { page, remote, viewer } = await homes.open(context);
  const { name } = homes.provider.catalogue.series(0);
  await remote.moveTo('Right', 'Play');
  await remote.moveTo('Down', name);
  await remote.press('Enter');
  await remote.waitFor('Episodes');
  await remote.press('Enter');
  await remote.waitFor('Season: Season 1');
  await remote.press('ArrowDown', 'Enter');
  await expect.poll(() => page.evaluate(() => document.activeElement?.ariaLabel)).toMatch(/S2E1$/);
  await remote.press('ArrowDown', 'ArrowDown');
  const episode = await page.evaluate(() => document.activeElement?.ariaLabel ?? '');
  expect(episode).toMatch(/S2E3$/);
  await remote.press('Enter');
  await expect.poll(() => viewer.look(), patiently).not.toBeNull();
  await remote.press('Escape');
  await remote.waitFor(episode);
  await remote.press('Escape');
  await remote.waitFor('Season: Season 2');
  await remote.press('Escape', 'Escape');
  await expect.poll(() => page.getByRole('button', { name: /S2E3/ }).count()).toBeGreaterThan(0);
});
