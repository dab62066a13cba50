import { test } from 'vitest';
import { furnishHomes } from './furnishHomes';
import { prepareStreams } from './prepareStreams';

const homes = furnishHomes({ size: { channels: 6, movies: 900, series: 3 } });

const patiently = { timeout: 60_000 };
test('a film in the tenth row plays, and back leads to its poster', async (context) => {
  const { expect } = context;
  const { page, remote, viewer, complaints } = await homes.open(context);
  const focused = () => page.evaluate(() => document.activeElement?.ariaLabel);
  await remote.moveTo('Down', 'Movies');
  await remote.press('Enter');
  const { catalogue } = homes.provider;
  const films = Array.from({ length: catalogue.size.movies }, (_, index) => catalogue.movie(index));
  const filmInHand = async () => {
    const label = await focused();
    return films.find(({ name }) => name === label);
  };
  await expect.poll(filmInHand, patiently).toBeDefined();
  await remote.press(...Array(9).fill('ArrowDown'), 'ArrowRight');
  const film = await filmInHand();
  if (!film) throw new Error(`${await focused()} is no film`);
  await prepareStreams(homes.provider, 'movie', [film]);
  await remote.press('Enter');
  await remote.select('Play');
  await expect.poll(() => viewer.look(), patiently).not.toBeNull();
  await remote.press('Escape');
  await remote.waitFor('Play');
  await remote.press('Escape');
  await remote.waitFor(film.name);
  expect(complaints).toEqual([]);
});
