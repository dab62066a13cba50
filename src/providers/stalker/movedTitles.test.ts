import { expect, onTestFinished, test } from 'vitest';
import { chance } from '../../../tests/provider/random';
import { PORTAL_KINDS, type PortalKind } from '../../../tests/provider/stalker/portalKinds';
import { startProviderServer } from '../../../tests/provider/startProviderServer';
import type { ProviderProfile } from '../../core/providerProfile';
import {
  getProviderLibrarySectionCompletion,
  queryMovies,
  querySeries,
} from '../../library/catalogue/providerLibrary';
import type { LibraryMovie } from '../../library/libraryTypes';
import { loadStalkerLibrary } from './loadStalkerLibrary';
import { resolveProviderPlaybackStream } from './resolveProviderPlaybackStream';

let homes = 0;

/** A family that has the whole library of a portal whose second category is by far the largest. */
async function openPortal(kind: PortalKind, movies: number, series = 60) {
  const server = await startProviderServer({
    largePortal: { kind, movies, series, channels: 10, isQuiet: true },
  });
  onTestFinished(() => server.close());
  const titles = server.largePortal!.catalogue;
  const [adult] = titles.movieCategories.slice(4);
  adult!.isAdult = true;
  homes += 1;
  const profile: ProviderProfile = {
    ...{ id: `home ${homes}`, name: 'Portal', type: 'stalker', ...server.accounts.largePortal },
    ...{ deviceId: 'a', deviceId2: 'b', serialNumber: 'c' },
  };

  /** Gives the number of requests. */
  async function refresh(forceUpdate = true): Promise<number> {
    server.requests.length = 0;
    const loaded = await loadStalkerLibrary(profile, { forceUpdate });
    // One reply in 400 fails, and the app comes again soon.
    if (Object.keys(loaded?.sectionErrors ?? {}).length > 0) await loadStalkerLibrary(profile);
    return server.requests.length;
  }
  const everything = { limit: 60_000, includeAdult: true };
  /** The categories in which the library has films and series, by their numbers. */
  async function readLibrary() {
    const films = await queryMovies(profile.id, everything);
    const others = await querySeries(profile.id, everything);
    return new Map<number, Partial<LibraryMovie>>([
      ...films.map((film) => [Number(film.id) - 500_001, film] as const),
      ...others.map((each) => [900_000 - Number(each.id), each] as const),
    ]);
  }

  do await refresh(false);
  while (!(await getProviderLibrarySectionCompletion(profile.id)).movie);
  return { server, titles, profile, adult: adult!, refresh, readLibrary };
}

test.each(PORTAL_KINDS)(
  'what the operator of an %s moves to a category that has lost as much is there with the next refresh',
  async (kind) => {
    const { server, titles, profile, adult, refresh, readLibrary } = await openPortal(kind, 4_000);
    const quiet = await refresh();
    const [, largest, , small, , other] = titles.movieCategories;
    const ofSeries = titles.seriesCategories.map(({ id }) =>
      titles.listTitles(id).filter((each) => each < 0),
    );
    const moves = [
      ...titles
        .listMovies(small!.id)
        .slice(-3, -1)
        .map((film) => [film, largest!] as const),
      [titles.listMovies(other!.id).at(-2)!, adult] as const,
      [ofSeries[3]!.at(-1)!, titles.seriesCategories[5]!] as const,
    ];
    const gone = [
      ...titles.listMovies(largest!.id).slice(-9, -7),
      titles.listMovies(adult.id).at(-3)!,
      ofSeries[5]!.at(-1)!,
    ];
    for (const title of gone) titles.remove(title);
    for (const [title, category] of moves) titles.move(title, category);

    await refresh();
    const library = await readLibrary();
    for (const [title, { id, isAdult }] of moves)
      expect(library.get(title)).toMatchObject({ categoryId: id, isAdult });
    // It plays in an app that remembers no command.
    const [film] = moves[0]!;
    server.largePortal!.forgetDevice();
    server.requests.length = 0;
    const { url } = await resolveProviderPlaybackStream({
      stream: { id: '', type: 'vod', url: '', playbackLocator: library.get(film)!.playbackLocator },
      profile: { ...profile, deviceId: 'restarted' },
      signal: new AbortController().signal,
    });
    expect(server.largePortal!.streamAt(url)).toBe(500_001 + film);
    expect(server.requests.length).toBeLessThan(8);
    server.largePortal!.forgetDevice();

    // Small categories are read once more for what has gone from them, and all is as before.
    await refresh();
    expect(await refresh()).toBeLessThanOrEqual(quiet + 1);
    const left = await readLibrary();
    expect(moves.filter(([title]) => !left.has(title))).toEqual([]);
    expect(gone.filter((title) => left.has(title)).length).toBeLessThanOrEqual(2);
  },
);

test('hundreds that leave at once stay until the portal has been asked for them', async () => {
  const { server, titles, refresh, readLibrary } = await openPortal('old panel', 4_000);
  const [, largest, , , , , dissolved] = titles.movieCategories;
  const countDead = async () => {
    const listed = new Set(titles.listTitles('*'));
    const library = await readLibrary();
    expect([...listed].filter((title) => !library.has(title))).toEqual([]);
    return [...library.keys()].filter((title) => !listed.has(title)).length;
  };
  // The operator takes a category away, and its films into one that has lost as many.
  const moved = titles.listMovies(dissolved!.id).slice();
  for (const film of titles.listMovies(largest!.id).slice(-moved.length)) titles.remove(film);
  for (const film of moved) titles.move(film, largest!);
  server.misbehave({
    match: 'type=vod&action=get_categories',
    change: (reply) => {
      reply.js = reply.js.filter(({ id }: { id: unknown }) => String(id) !== dissolved!.id);
    },
  });
  await refresh();
  expect(await countDead()).toBe(moved.length);
  const library = await readLibrary();
  // The newest are on a list of their own.
  const older = moved.filter((film) => !titles.listMovies('1').includes(film));
  expect(older.length).toBeGreaterThan(40);
  expect(older.filter((film) => library.get(film)!.categoryId !== largest!.id)).toEqual([]);

  for (const film of titles.listMovies(largest!.id).slice(-150)) titles.remove(film);
  expect(await refresh()).toBeLessThan(400);
  const dead = await countDead();
  expect(dead).toBeGreaterThan(50);
  await refresh();
  expect(await countDead()).toBe(0);
});

test.each(PORTAL_KINDS.flatMap((kind) => [1, 2].map((seed) => [kind, seed] as const)))(
  'whatever the operator of an %s does, all that is listed is in the library (seed %i)',
  async (kind, seed) => {
    const { titles, refresh, readLibrary } = await openPortal(kind, 1_200);
    const categories = titles.movieCategories.slice(3, 12).concat(titles.movieCategories[1]!);
    let before = await readLibrary();
    for (let day = 0; day < 6; day += 1) {
      let rolls = 0;
      const roll = (count: number) => {
        rolls += 1;
        return Math.floor(chance(seed, day, rolls) * count);
      };
      const anyOf = (category = categories[roll(categories.length)]!) => {
        const listed = titles.listTitles(category.id);
        return listed[roll(listed.length)];
      };
      titles.addMovies(roll(6));
      titles.addSeries(roll(2));
      for (let changes = roll(30); changes > 0; changes -= 1) {
        const category = categories[roll(categories.length)]!;
        const moved = anyOf();
        const removed = roll(4) > 0 ? anyOf(category) : undefined;
        if (removed !== undefined) titles.remove(removed);
        if (moved === undefined || moved === removed) continue;
        if (moved >= 0 || titles.seriesCategories.includes(category)) titles.move(moved, category);
      }
      await refresh();
      const library = await readLibrary();
      const listed = titles.listTitles('*');
      expect(listed.filter((title) => !library.has(title))).toEqual([]);
      // What nobody has seen moving is where it was.
      const astray = listed.filter((title) => {
        const { categoryId } = library.get(title)!;
        const isThere = titles.listTitles(categoryId!).includes(title);
        return !isThere && before.get(title)?.categoryId !== categoryId;
      });
      expect(astray).toEqual([]);
      before = library;
    }
  },
  60_000,
);
