import { test } from 'vitest';
import { furnishHomes } from './furnishHomes';
import { prepareStreams } from './prepareStreams';

const homes = furnishHomes({ size: { channels: 6, movies: 3, series: 3 } }, (provider) =>
  prepareStreams(provider, 'movie', [provider.catalogue.movie(0)]),
);

test('a film becomes a favourite, plays from there, and is there to go on with', async (context) => {
  const { expect } = context;
  const { remote, viewer, complaints } = await homes.open(context);
  const { name } = homes.provider.catalogue.movie(0);
  await remote.moveTo('Right', 'Play');
  await remote.moveTo('Down', name);
  await remote.press('Enter');
  await remote.waitFor('Play');
  await remote.moveTo('Right', 'Add to favorites');
  await remote.press('Enter');
  await remote.waitFor('Remove from favorites');
  await remote.press('Escape');
  await remote.waitFor(name);

  await remote.press('Escape');
  await remote.waitFor('Home');
  await remote.moveTo('Down', 'Favorites');
  await remote.press('Enter');
  await remote.select(`VOD: ${name}`);
  await remote.select('Play');
  await expect.poll(() => viewer.look(), { timeout: 30_000 }).not.toBeNull();
  await remote.press('Escape');
  await remote.waitFor('Play');
  await remote.press('Escape');
  await remote.waitFor(`VOD: ${name}`);

  await remote.press('Escape');
  await remote.waitFor('Favorites');
  await remote.press('ArrowDown', 'Enter');
  await remote.select(`VOD - this minute: ${name}`);
  await expect.poll(() => viewer.look(), { timeout: 30_000 }).not.toBeNull();
  await remote.press('Escape');
  await remote.waitFor(`VOD - this minute: ${name}`);
  expect(complaints).toEqual([]);
});
