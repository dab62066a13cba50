import { afterAll, expect, onTestFinished, test } from 'vitest';
import { PORTAL_FACTS, PORTAL_KINDS } from '../../../tests/provider/stalker/portalKinds';
import { startProviderServer } from '../../../tests/provider/startProviderServer';
import type { ProviderProfile } from '../../core/providerProfile';
import { listCategoryReadings } from '../../library/catalogue/catalogueReads';
import {
  getProviderLibrarySectionCompletion,
  listCategories,
  queryMovies,
} from '../../library/catalogue/providerLibrary';
import type { LibraryMovie } from '../../library/libraryTypes';
import { loadStalkerLibrary } from './loadStalkerLibrary';
import { createProfileClient } from './profileClient';
import { resolveProviderPlaybackStream } from './resolveProviderPlaybackStream';

// Three loads have it all. With 80,000 films, of which `npm run provider` tells, it is eleven.
const server = await startProviderServer({ largePortal: { movies: 16_000 } });
afterAll(() => server.close());
const portal = server.largePortal!.catalogue;
const identity = { deviceId: 'a', deviceId2: 'b', serialNumber: 'c' };
const profile: ProviderProfile = {
  ...{ id: 'large', name: 'Portal', type: 'stalker' },
  ...server.accounts.largePortal,
  ...identity,
};

const idsOf = (films: readonly number[]) => films.map((index) => String(portal.movie(index).id));
const storedIds = async (categoryId?: string) =>
  (await queryMovies(profile.id, { categoryId, limit: 60_000, includeAdult: true })).map(({ id }) => id);

/** Loads once. Gives the films that were there from the beginning to the end of it. */
async function load(options?: Parameters<typeof loadStalkerLibrary>[1]) {
  server.requests.length = 0;
  const before = new Set(portal.listMovies('*'));
  expect((await loadStalkerLibrary(profile, options))?.sectionErrors).toEqual({});
  return (categoryId: string) => idsOf(portal.listMovies(categoryId).filter((index) => before.has(index)));
}

test('the films of a large portal come category by category, and a refresh reads what is new', async () => {
  let loads = 0;
  for (let isComplete = false; !isComplete; loads += 1) {
    const lastingFilms = await load();
    for (const { categoryId, readCount } of await listCategoryReadings(profile.id, 'movie')) {
      if (readCount === null || loads > 0) continue;
      // Those that are new are listed twice, and name the other category.
      const stored = await storedIds(categoryId === portal.movieCategories[0]!.id ? undefined : categoryId);
      expect(stored).toEqual(expect.arrayContaining(lastingFilms(categoryId)));
    }
    isComplete = (await getProviderLibrarySectionCompletion(profile.id)).movie;
  }
  expect(loads).toBeGreaterThan(2);
  expect(await listCategories(profile.id, 'movie')).toMatchObject(
    portal.movieCategories.map(({ id, name }) => ({ categoryId: id, name })),
  );

  for (let day = 0; day < 3; day += 1) {
    portal.addMovies(50);
    portal.removeMovies(10);
    const lastingFilms = await load({ forceUpdate: true });
    expect(server.requests.length).toBeLessThan(2_100 / PORTAL_FACTS[server.portal.kind].pageItems);
    const stored = new Set(await storedIds());
    expect(lastingFilms('*').filter((id) => !stored.has(id))).toEqual([]);
    expect(stored.size).toBeLessThan(portal.listMovies('*').length * 1.01);
  }
}, 120_000);

test.each(PORTAL_KINDS)(
  'however the library of an %s has come together, its films are in its order',
  async (kind) => {
    const quiet = await startProviderServer({ largePortal: { kind, movies: 1_500, isQuiet: true } });
    onTestFinished(() => quiet.close());
    const films = quiet.largePortal!.catalogue;
    const owner = { ...profile, id: `quiet ${kind}`, ...quiet.accounts.largePortal };
    for (let day = 0; day < 8; day += 1) {
      films.addMovies(25);
      // The first days bring one category each.
      const clientFactory = () => ({
        ...createProfileClient(owner, { renewal: 'inTurns' }),
        overallTimeoutMs: 0,
      });
      await loadStalkerLibrary(owner, day < 3 ? { clientFactory } : { forceUpdate: day % 2 === 0 });
    }
    await loadStalkerLibrary(owner, { forceUpdate: true });
    for (const { id } of films.movieCategories.slice(1)) {
      const stored = await queryMovies(owner.id, { categoryId: id, limit: 1_000 });
      expect(stored.map((film) => film.id)).toEqual(idsOf(films.listMovies(id)));
    }
  },
);

test.each(PORTAL_KINDS)('all new films of a large %s come with the next refresh', async (kind) => {
  const large = await startProviderServer({ largePortal: { movies: 30_000, isQuiet: true, kind } });
  onTestFinished(() => large.close());
  const films = large.largePortal!.catalogue;
  const { id, name } = films.movieCategories[1]!;
  large.misbehave({
    match: 'type=vod&action=get_categories',
    body: JSON.stringify({ js: [{ id, title: name }] }),
  });
  const owner = { ...profile, id: kind, ...large.accounts.largePortal };
  expect((await loadStalkerLibrary(owner))?.sectionErrors).toEqual({});

  // More than a page holds, and as many go.
  const before = new Set(films.listMovies(id));
  films.addMovies(250);
  films.removeMovies(250);
  const added = films.listMovies(id).filter((film) => !before.has(film));
  expect(added.length).toBeGreaterThan(14);
  expect(before.size - films.listMovies(id).length).toBeLessThan(5);
  large.requests.length = 0;
  expect((await loadStalkerLibrary(owner, { forceUpdate: true }))?.sectionErrors).toEqual({});
  const stored = await queryMovies(owner.id, { limit: 60_000, includeAdult: true });
  expect(stored.map((film) => film.id)).toEqual(expect.arrayContaining(idsOf(added)));
  const lists = large.requests.filter(({ path }) => path.includes('type=vod&action=get_ordered_list'));
  expect(lists).toHaveLength(Math.floor(added.length / PORTAL_FACTS[kind].pageItems) + 1);
});

let restarts = 0;
/** Plays a film of the largest category in an app that remembers neither session nor command. */
async function playAfterRestart(film: LibraryMovie, providerId = profile.id) {
  server.requests.length = 0;
  server.largePortal!.forgetDevice();
  const { url } = await resolveProviderPlaybackStream({
    stream: { id: film.id, type: 'vod', url: '', playbackLocator: film.playbackLocator },
    profile: { ...profile, id: providerId, deviceId: `restarted ${++restarts}` },
    signal: new AbortController().signal,
  });
  expect(server.largePortal!.streamAt(url)).toBe(Number(film.id));
  const actions = server.requests.map(({ path }) => /action=(\w+)/.exec(path)?.[1]);
  return actions.slice(actions.lastIndexOf('get_profile') + 1);
}

test('a film plays after a restart with a handful of requests, wherever it stands by now', async () => {
  const { id: categoryId } = portal.movieCategories[1]!;
  const films = await queryMovies(profile.id, { categoryId, limit: 60_000, includeAdult: true });
  portal.addMovies(500);
  for (const film of [films[0]!, films[500]!, films.at(-1)!]) {
    expect((await playAfterRestart(film)).length).toBeLessThan(6);
  }

  // The library of another device has given a favourite whose place nobody knows here.
  const firstPages = Array(10).fill('get_ordered_list');
  const actions = await playAfterRestart(films[500]!, 'unknown');
  expect(actions.slice(0, 11)).toEqual([...firstPages, 'create_link']);
  expect(actions.length).toBeGreaterThan(30);
  server.misbehave({
    match: 'create_link',
    body: `{"js":{"cmd":"http://tv.example/media/${films[500]!.id}.ts"}}`,
  });
  expect(await playAfterRestart(films[500]!, 'unheard of')).toEqual([...firstPages, 'create_link']);
});
