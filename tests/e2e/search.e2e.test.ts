import type Database from 'better-sqlite3';
import { test } from 'vitest';
import { furnishHomes } from './furnishHomes';
import { prepareStreams } from './prepareStreams';

const homes = furnishHomes({ size: { channels: 12, movies: 40, series: 3 } }, (provider) =>
  prepareStreams(provider, 'movie', [film()]),
);

/** For so long a press counts for the echo of the one that led to the list. */
const ECHO_MS = 1000;
/** The keyboard has no letters for the others. */
const TYPED = /[a-z]{5,}/;

/** Far from the first row. */
function film() {
  const films = Array.from({ length: 40 }, (_, index) => homes.provider.catalogue.movie(index));
  const found = films.findLast(({ name }) => TYPED.test(name));
  if (!found) throw new Error('No film can be typed');
  return found;
}

test('a film is found with nothing but the remote, and plays', async (context) => {
  const { expect } = context;
  const { page, remote, viewer } = await homes.open(context);
  await remote.moveTo('Down', 'Search');
  await remote.press('Enter');
  await remote.waitFor('Search query');
  await remote.press('ArrowLeft');
  await remote.select('Search');
  await remote.waitFor('Search query');
  const { name } = film();
  await remote.fill(name.match(TYPED)?.[0] ?? '', 'on screen');
  await page.getByRole('button', { name, exact: true }).first().waitFor();
  await remote.moveTo('Down', name);
  await remote.press('Enter');
  await remote.waitFor('Play');
  await remote.press('Enter');
  await expect.poll(() => viewer.look(), { timeout: 60_000 }).not.toBeNull();
  await remote.press('Escape');
  await remote.waitFor('Play');
  await remote.press('Escape');
  await remote.waitFor(name);
});

/** A second provider with the same films, in a list as earlier versions wrote it. */
function addCabin(store: Database.Database): void {
  const read = store.prepare("SELECT value FROM items WHERE key = 'vl.v4.providers'").pluck();
  const profiles = JSON.parse(String(read.get()));
  const { url } = homes.provider.accounts.m3u;
  const cabin = { id: 'cabin', name: 'Cabin', type: 'm3u', url };
  const write = store.prepare("UPDATE items SET value = ? WHERE key = 'vl.v4.providers'");
  write.run(JSON.stringify([...profiles, cabin]));
}

test('a film of another provider is made a favourite and taken back, and opens there', async (context) => {
  const { expect } = context;
  const { page, remote } = await homes.open(context, { change: addCabin });
  const { name } = film();
  // The other library is loaded once all are chosen.
  await remote.moveTo('Down', 'tv');
  await remote.press('Enter');
  await remote.moveTo('Up', 'All providers');
  await remote.press('Enter');
  await page.getByText('80 Movies').waitFor({ timeout: 60_000 });
  await remote.waitFor('Play');
  await remote.press('Escape');
  await remote.waitFor('Home');
  await remote.moveTo('Down', 'All providers');
  await remote.press('Enter');
  await remote.moveTo('Down', 'tv');
  await remote.press('Enter');
  await remote.waitFor('Play');
  await remote.press('Escape');
  await remote.waitFor('Home');
  await remote.moveTo('Down', 'Search');
  await remote.press('Enter');
  await remote.waitFor('Search query');
  await remote.press('ArrowRight');
  await remote.select('Search all providers');
  await remote.press('ArrowLeft');
  await remote.fill(name.match(TYPED)?.[0] ?? '', 'real');
  const hit = page.getByRole('button', { name, exact: true }).filter({ hasText: 'Cabin' });
  await hit.waitFor();
  await remote.press('ArrowDown');
  await remote.waitFor('All');
  const isOnHit = () => hit.evaluate((element) => element === document.activeElement);
  for (let presses = 0; presses < 20 && !(await isOnHit()); presses += 1) await remote.press('ArrowDown');
  for (const action of ['Add to favorites', 'Remove from favorites']) {
    await page.keyboard.press('Enter', { delay: 800 });
    await remote.select(action);
    await expect.poll(isOnHit, { timeout: 60_000 }).toBe(true);
  }
  await page.waitForTimeout(ECHO_MS);
  await remote.press('Enter');
  await page.getByText('Switch provider?').waitFor();
  await remote.moveTo('Right', 'Switch & open');
  await remote.press('Enter');
  await remote.waitFor('Play');
  await page.getByText(name).filter({ visible: true }).first().waitFor();
});
