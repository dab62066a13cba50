import { afterAll, beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import type { Misbehaviour } from '../../../tests/provider/misbehaviour';
import { PORTAL_FACTS } from '../../../tests/provider/stalker/portalKinds';
import { startProviderServer } from '../../../tests/provider/startProviderServer';
import type { ProviderProfile } from '../../core/providerProfile';
import { hasAdultCategory } from '../../library/catalogue/catalogueReads';
import {
  getProviderLibrarySectionCompletion,
  listCategories,
  queryChannels,
  queryMovies,
  querySeries,
} from '../../library/catalogue/providerLibrary';
import type { LibraryLoadProgress } from '../libraryLoadTypes';
import { loadStalkerLibrary, type StalkerLoadOptions } from './loadStalkerLibrary';
import { createProfileClient } from './profileClient';

const server = await startProviderServer({ size: { channels: 60, movies: 60, series: 20 } });
const { kind } = server.portal;
const { endpoints, pageItems, listsAdultTitles } = PORTAL_FACTS[kind];
/** Its series stand among the films. */
const isMixed = kind === 'original portal';
afterAll(() => server.close());
beforeEach(() => {
  server.behave();
  server.requests.length = 0;
});

const js = (value: unknown) => JSON.stringify({ js: value });
const identity = { deviceId: 'a', deviceId2: 'b', serialNumber: 'c' };
let profileCount = 0;
const newProfile = (): ProviderProfile => {
  profileCount += 1;
  const source = { ...server.accounts.stalker, url: server.origin + endpoints[0] };
  return { id: `p${profileCount}`, name: 'Portal', type: 'stalker', ...source, ...identity };
};
const load = (profile: ProviderProfile, options?: StalkerLoadOptions) => loadStalkerLibrary(profile, options);

test('a catalogue is imported whole and is not fetched again', async () => {
  const profile = newProfile();
  const events: LibraryLoadProgress[] = [];
  const result = await load(profile, { onProgress: (event) => events.push(event) });
  expect(result).toEqual({
    counts: { channels: 60, movies: 60, series: 20 },
    providerInfo: { channelsCount: 60, moviesCount: 60, seriesCount: 20 },
    importedToDatabase: true,
    loadedFromCache: false,
    sectionErrors: {},
  });
  const steps = events.filter(({ stepProgress }) => stepProgress === 0 || stepProgress === 1);
  expect(steps.map(({ progress }) => progress)).toEqual([0.04, 0.07, 0.1, 0.22, 0.25, 0.37, 0.4, 0.52]);
  // People see that it goes on, also within a section.
  const ofFilms = events.flatMap(({ progress, stepProgress }) =>
    progress >= 0.25 && progress <= 0.37 ? [stepProgress] : [],
  );
  expect(ofFilms.length).toBeGreaterThan(5);
  expect(ofFilms).toEqual([...new Set(ofFilms)].sort());

  const source = server.catalogue.channel(0);
  const channels = await queryChannels(profile.id, { limit: 60, includeAdult: true });
  expect(channels.find(({ id }) => id === String(source.id))).toMatchObject({
    name: source.name,
    group: source.category.name,
    categoryId: source.category.id,
    tvgId: source.tvgId,
    playbackLocator: {
      source: 'stalker-api',
      section: 'live',
      remoteId: String(source.id),
      categoryId: source.category.id,
    },
  });
  const adult = channels.filter(({ isAdult }) => isAdult).map(({ group }) => group);
  expect(new Set(adult)).toEqual(new Set([kind === 'old panel' ? 'For Adults' : 'XXX']));

  server.requests.length = 0;
  expect(await load(profile)).toEqual({ ...result, loadedFromCache: true });
  expect(server.requests).toEqual([]);
});

test('a clock that is put right in the middle of a load costs nothing', async () => {
  const { now } = Date;
  let setOnMs = 0;
  const wallClock = vi.spyOn(Date, 'now').mockImplementation(() => now() + setOnMs);
  onTestFinished(() => wallClock.mockRestore());
  const loaded = await load(newProfile(), {
    onProgress({ progress }) {
      if (progress > 0.25) setOnMs = 9 * 3_600_000;
    },
  });
  expect(loaded).toMatchObject({ counts: { channels: 60, movies: 60, series: 20 }, sectionErrors: {} });
});

test('a section that fails keeps what is stored and is tried again', async () => {
  const profile = newProfile();
  server.misbehave({ match: 'type=vod&action=get_ordered_list', status: 500 });
  expect(await load(profile)).toMatchObject({
    counts: { channels: 60, movies: 0, series: isMixed ? 0 : 20 },
    importedToDatabase: true,
    sectionErrors: { vod: 'provider HTTP request failed' },
  });
  server.behave();
  server.requests.length = 0;
  expect(await load(profile)).toMatchObject({ counts: { movies: 60 }, sectionErrors: {} });
  expect(
    server.requests.every(({ path }) => (isMixed ? /type=(stb|vod|series)&/ : /type=(stb|vod)&/).test(path)),
  ).toBe(true);
});

test('a category that always fails costs the others nothing, and is asked for alone', async () => {
  const profile = newProfile();
  await load(profile);
  const category = 'type=vod&action=get_ordered_list&JsHttpRequest=1-xml&category=2&';
  server.misbehave({ match: category, status: 500 });
  const failed = { counts: { movies: 60 }, sectionErrors: { vod: 'provider HTTP request failed' } };
  expect(await load(profile, { forceUpdate: true })).toMatchObject({ ...failed, importedToDatabase: true });
  for (const isMended of [false, true]) {
    if (isMended) server.behave();
    server.requests.length = 0;
    expect(await load(profile)).toMatchObject(
      isMended ? { counts: { movies: 60 }, sectionErrors: {} } : { ...failed, importedToDatabase: false },
    );
    const lists = server.requests.filter(({ path }) => path.includes('get_ordered_list'));
    expect(lists.every(({ path }) => path.includes(category))).toBe(true);
  }
  server.requests.length = 0;
  await load(profile);
  expect(server.requests).toEqual([]);
});

const LISTS = 'action=get_ordered_list&JsHttpRequest=1-xml';
test.skipIf(isMixed).each([
  { section: 'channels', category: `type=itv&${LISTS}&genre=`, status: 403 },
  { section: 'movies', category: `type=vod&${LISTS}&category=`, body: 'Authorization failed.' },
  { section: 'series', category: `type=series&${LISTS}&category=`, body: js('Authorization failed.') },
] as const)('one category of $section that is refused is passed over in silence', async (refusal) => {
  const { section, category, ...answer } = refusal;
  const { liveCategories, movieCategories, seriesCategories } = server.catalogue;
  const [first] = { channels: liveCategories, movies: movieCategories, series: seriesCategories }[section];
  const whole = { channels: 60, movies: 60, series: 20 };
  const match = `${category}${first!.id}&`;
  /** How often it was asked for, and how often the device signed in. */
  const asked = () =>
    [match, 'handshake'].map((what) => server.requests.filter(({ path }) => path.includes(what)).length);

  const profile = newProfile();
  server.misbehave({ match, ...answer });
  const loaded = (await load(profile))!;
  expect(loaded.counts).toEqual({ ...whole, [section]: expect.any(Number) });
  expect(loaded.counts[section]).toBeGreaterThan(whole[section] / 2);
  expect(loaded.counts[section]).toBeLessThan(whole[section]);
  expect(loaded.sectionErrors).toEqual({});
  expect(await load(profile)).toMatchObject({ loadedFromCache: true });
  // It has given the device its profile in between: no new session could tell more.
  expect(asked()).toEqual([2, 0]);

  server.behave();
  expect((await load(profile, { forceUpdate: true }))?.counts).toEqual(whole);
  // The token runs out at this very moment.
  server.requests.length = 0;
  server.misbehave(
    { match, ...answer, times: 1, until: async () => server.portal.signInElsewhere() },
    { match, ...answer },
  );
  const refreshed = (await load(profile, { forceUpdate: true }))!;
  expect([refreshed.counts, refreshed.sectionErrors, asked()]).toEqual([whole, {}, [3, 1]]);
  expect((await load(profile))?.loadedFromCache).toBe(true);
});

test('where one category stands for all, the first films need not wait for the last, and none is lost', async () => {
  const profile = newProfile();
  const films = Array.from({ length: 60 }, (_, index) => server.catalogue.movie(index));
  const movies = films.filter(({ category }) => listsAdultTitles || !category.isAdult).length;
  const onlyCategory = (title: string) => {
    server.behave();
    server.misbehave({ match: 'type=vod&action=get_categories', body: js([{ id: '*', title }]) });
  };
  onlyCategory('All');
  // Its time for a section is over at once.
  const clientFactory = () => ({ ...createProfileClient(profile), overallTimeoutMs: 0 });
  expect(await load(profile, { clientFactory })).toMatchObject({
    counts: { movies: pageItems },
    sectionErrors: {},
  });
  expect(await load(profile)).toMatchObject({ counts: { movies } });
  for (const title of ['Everything', 'Film & Kino', 'Tout']) {
    onlyCategory(title.replace('&', '&amp;'));
    expect(await load(profile, { forceUpdate: true })).toMatchObject({ counts: { movies } });
    expect((await queryMovies(profile.id)).every(({ group }) => group === title)).toBe(true);
  }
});

test.each<[string, (pages: number) => number, string]>([
  ['more pages than there are', (pages) => pages + 2, 'Stalker returned an empty intermediate page'],
  ['fewer', (pages) => Math.max(1, pages - 1), 'Stalker item totals are incomplete'],
])('a portal that tells of %s does not thin out the library', async (_, lie, failure) => {
  const profile = newProfile();
  await load(profile);
  server.misbehave(
    { match: 'type=vod&action=get_categories', body: js([{ id: '*' }]) },
    {
      match: 'type=vod&action=get_ordered_list',
      change: ({ js: page }, query) => {
        page.cur_page = Number(query.get('p'));
        page.total_pages = lie(Math.ceil(page.total_items / page.max_page_items));
      },
    },
  );
  expect(await load(profile, { forceUpdate: true })).toMatchObject({
    counts: { movies: 60 },
    sectionErrors: { vod: failure },
  });
});

test.each<[string, NonNullable<Misbehaviour['change']>]>([
  [
    'from 1, and tells how many there are',
    ({ js: page }, query) => {
      page.cur_page = Number(query.get('p'));
      page.total_pages = Math.ceil(page.total_items / page.max_page_items);
    },
  ],
  [
    'from 0',
    ({ js: page }, query) => {
      if ('cur_page' in page) page.cur_page = Number(query.get('p')) - 1;
    },
  ],
  ['not at all', ({ js: page }) => 'cur_page' in page && delete page.cur_page],
  [
    'not at all, in bare lists',
    (reply) => {
      if ('data' in reply.js) reply.js = reply.js.data;
    },
  ],
])('a portal that numbers its pages %s is read whole', async (_, change) => {
  server.misbehave({ match: 'action=get_ordered_list', change });
  expect(await load(newProfile())).toMatchObject({
    counts: { channels: 60, movies: 60, series: 20 },
    sectionErrors: {},
  });
});

test('a portal out of reach leaves the stored library, a refused device ends the load', async () => {
  const profile = newProfile();
  server.misbehave({ match: '.php', hangUp: true });
  await expect(load(profile)).rejects.toMatchObject({ code: 'network' });
  server.behave();
  await load(profile);
  server.misbehave({ match: '.php', hangUp: true });
  const failure = 'provider network request failed';
  expect(await load(profile, { forceUpdate: true })).toMatchObject({
    counts: { channels: 60 },
    importedToDatabase: false,
    loadedFromCache: false,
    sectionErrors: { live: failure, vod: failure, series: failure },
  });

  // Whoever may see no series still has the rest.
  server.behave();
  server.misbehave({ match: 'type=series', body: js('Session expired') });
  const other = newProfile();
  expect((await load(other))?.sectionErrors).toEqual({ series: 'provider refused a request' });
  const completion = { live: true, movie: true, series: false };
  expect(await getProviderLibrarySectionCompletion(other.id)).toEqual(completion);

  server.behave();
  const removed = newProfile();
  const removal = load(removed, {
    onProgress({ progress }) {
      if (progress !== 0.25) return;
      server.requests.length = 0;
      server.misbehave({ match: '.php', status: 403 });
    },
  });
  await expect(removal).rejects.toMatchObject({ code: 'auth' });
  expect(server.requests.every(({ path }) => !path.includes('type=series'))).toBe(true);
  expect(await getProviderLibrarySectionCompletion(removed.id)).toEqual({ ...completion, movie: false });

  // Some let in whoever has not paid, and give nothing.
  server.behave();
  server.misbehave(...['itv', 'vod', 'series'].map((type) => ({ match: `type=${type}&`, status: 403 })));
  server.requests.length = 0;
  await expect(load(newProfile())).rejects.toMatchObject({ code: 'auth' });
  expect(server.requests.map(({ path }) => /action=(\w+)/.exec(path)?.[1])).toEqual([
    ...['handshake', 'get_profile'],
    ...['get_genres', 'get_profile', 'get_genres'],
    ...['get_categories', 'get_profile', 'get_categories'],
    ...['get_categories', 'get_profile', 'get_categories'],
  ]);
  await expect(load({ ...newProfile(), credentialsRequired: true })).rejects.toThrow(
    'stalker credentials required',
  );
});

test('a load that was overtaken or stopped publishes nothing', async () => {
  const overtaken = await load(newProfile(), { shouldPersist: () => false });
  expect(overtaken).toMatchObject({ counts: { channels: 0 }, importedToDatabase: false, sectionErrors: {} });

  const controller = new AbortController();
  const stopped = await load(newProfile(), {
    signal: controller.signal,
    onProgress: ({ progress }) => progress === 0.25 && controller.abort(),
  });
  const cancelled = 'provider request cancelled';
  expect(stopped).toMatchObject({
    counts: { channels: 60, movies: 0, series: 0 },
    sectionErrors: { vod: cancelled, series: cancelled },
  });
});

test.each([
  ['moved to another category is there', false, '1'],
  ['among the newest for a while stays where it is', true, '2'],
])('a film that is %s', async (_, isListedTwice, expected) => {
  const profile = newProfile();
  const loadWith = async (newest: number[], dramas: number[]) => {
    server.behave();
    const categories = js([
      { id: 1, title: 'New' },
      { id: 2, title: 'Drama' },
    ]);
    const lists = [newest, dramas].map((ids, index) => ({
      match: `type=vod&${LISTS}&category=${index + 1}&`,
      body: js({ data: ids.map((id) => ({ id, category_id: index + 1 })), total_items: ids.length }),
    }));
    server.misbehave({ match: 'type=vod&action=get_categories', body: categories }, ...lists);
    expect((await load(profile, { forceUpdate: true }))?.sectionErrors).toEqual({});
  };
  const dramas = Array.from({ length: 200 }, (_, index) => index + 1);
  await loadWith([300, 301], dramas);
  await loadWith([150, 300, 301], isListedTwice ? dramas : dramas.filter((id) => id !== 150));
  const films = await queryMovies(profile.id, { limit: 300 });
  expect([films.length, films.find(({ id }) => id === '150')?.categoryId]).toEqual([202, expected]);
});

test('what a portal censors is adult, whatever its name', async () => {
  const page = (...items: object[]) => js({ data: items, total_items: items.length, total_pages: 1 });
  server.misbehave(
    { match: 'action=get_genres&', body: js([{ id: 1, title: 'Night', censored: '1' }, { id: 2 }]) },
    { match: 'genre=1', body: page({ id: 5 }) },
    { match: 'genre=2', body: page({ id: 6, censored: 1 }, { id: 7, censored: 0 }) },
  );
  const profile = newProfile();
  await load(profile);
  const channels = await queryChannels(profile.id, { includeAdult: true });
  expect(channels.map(({ id, isAdult }) => [id, isAdult]).sort()).toEqual([
    ['5', true],
    ['6', true],
    ['7', false],
  ]);
  const categories = await listCategories(profile.id, 'live');
  expect(categories.find(({ name }) => name === 'Night')?.isAdult).toBe(true);
});

test('a channel that a portal censors by itself needs a PIN, and hides none of its neighbours', async () => {
  const page = (...items: object[]) => js({ data: items, total_items: items.length, total_pages: 1 });
  const genres = ['News', 'Films', 'Night'].map((title, index) => ({ id: index + 1, title }));
  const lists = [
    { match: 'action=get_genres&', body: js(genres) },
    { match: 'genre=1', body: page({ id: 5 }) },
    { match: 'genre=3', body: page() },
  ];
  const profile = newProfile();
  const adultCategories = async () =>
    (await listCategories(profile.id, 'live')).flatMap(({ name, isAdult }) => (isAdult ? name : []));
  server.misbehave(...lists, { match: 'genre=2', body: page({ id: 6, censored: 1 }, { id: 7 }) });
  await load(profile);
  expect(await adultCategories()).toEqual([]);
  expect(await hasAdultCategory(profile.id)).toBe(true);

  // What is stored of a category stays beside what has come. Portals forget to mark some titles.
  const censored = [8, 9].map((id) => ({ id, censored: 1 }));
  const night = { match: 'genre=3', body: page(...censored, { id: 10 }) };
  server.behave();
  server.misbehave(...lists.slice(0, 2), night, { match: 'genre=2', status: 500 });
  await load(profile, { forceUpdate: true });
  expect((await queryChannels(profile.id)).map(({ id }) => id)).toEqual(['5', '7', '10']);
  expect(await adultCategories()).toEqual(['Night']);
});

test('the fields of other portals are read, and an item is kept once', async () => {
  const profile = newProfile();
  const page = (...items: object[]) => js({ data: items, total_items: items.length, total_pages: 1 });
  server.misbehave(
    { match: 'action=get_genres&', body: js([{ id: 'ALL', title: 'Everything' }]) },
    { match: 'type=vod&action=get_categories', body: js({ data: [] }) },
    { match: 'type=series&action=get_categories', body: js(['8', { id: 9, name: 'For adults' }]) },
    {
      match: 'genre=*',
      body: page({ id: '0', stream_id: 5, xmltv_id: '', epg_channel_id: 'e', is_adult: '1', genre_id: 3 }),
    },
    {
      match: 'category=*',
      body: page({ id: 6, title: 'Film', name: null, poster: 'p', container_extension: 'mkv' }),
    },
    { match: 'category=8', body: page({ id: 7, season_count: '12' }, { id: 7 }) },
    {
      match: 'category=9',
      body: page({ id: 7 }, { id: 8, season_count: 'x', plot: 'Long ago', screenshot_uri: 's' }),
    },
  );
  expect((await load(profile))?.sectionErrors).toEqual({});
  const all = { includeAdult: true };
  expect(await queryChannels(profile.id, all)).toMatchObject([
    { id: '5', name: '5', streamId: '5', isAdult: true, group: 'Everything', categoryId: '3' },
  ]);
  expect((await queryChannels(profile.id, all))[0]!.tvgId).toBeUndefined();
  expect(await queryMovies(profile.id, all)).toMatchObject([
    { id: '6', name: 'Film', cover: 'p', containerExtension: 'mkv', group: 'All', categoryId: '*' },
  ]);
  expect(await querySeries(profile.id, all)).toMatchObject([
    { id: '7', seasonCount: 12, group: '8', isAdult: false },
    { id: '8', description: 'Long ago', cover: 's', group: 'For adults', isAdult: true },
  ]);
  expect(await listCategories(profile.id, 'series')).toHaveLength(2);
});
