/*
 * Drives the movie and series tabs in a real browser through remote key presses, against a library
 * held in memory. PosterStage provides that library through the app's contexts, reading the module
 * variables categories and movies at call time, so a test can reassign them and call
 * publishCatalogue to have the change noticed. beforeEach restores the data, renders the shell and
 * stops at the first Drama poster, where every test begins. The label of the focused element tells
 * where the remote has got to.
 */
import { type ReactNode, useContext, useState } from 'react';
import { flushSync } from 'react-dom';
import { createRoot, type Root } from 'react-dom/client';
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { page as browserPage } from 'vitest/browser';
import { androidTv } from '../../../tests/androidTv';
import { installShellDevice } from '../../../tests/stage/installShellDevice';
import type { LibraryMovie, LibrarySeries } from '../../library/libraryTypes';

// The device must be in place before the app's modules load, because some read isTV while loading,
// as the styles of PosterHeader do. Static imports would run first, hence the awaited imports
// below.
installShellDevice(androidTv());
const { NavigationStack, Pressable, pressRemoteKey, rootNavigation } = await import('../../ui/ui');
const { HomePartsContext } = await import('../shell/HomeParts');
const { MainLayout } = await import('../shell/MainLayout');
const { MovieListTVSurface, SeriesListTVSurface } = await import('./PosterTab');
const { resetTvFocusMemory } = await import('../../tv/focus/TvFocusMemory');
const { ShellStage } = await import('../../../tests/stage/ShellStage');
const contexts = await import('../../state/contexts/iptvContexts');
type Access = import('../../state/contexts/contextValues').IPTVLibraryAccessValue;

const CATEGORIES = [
  { categoryId: 'd', name: 'Drama', count: 450 },
  { categoryId: 'w', name: 'War', count: 250 },
  { categoryId: 'e', name: 'Empty', count: 0 },
].map((category) => ({ ...category, providerId: 'tv', providerName: 'TV', kind: 'movie', isAdult: false }));

/**
 * The number is part of both id and name, counted from 1: index 1 of Drama gives tv:movie:d2 and
 * the name Drama 2.
 */
const MOVIES = CATEGORIES.flatMap(({ categoryId, name, count }) =>
  Array.from({ length: count }, (_, index) => ({
    id: `tv:movie:${categoryId}${index + 1}`,
    libraryKey: `tv:movie:${categoryId}${index + 1}`,
    providerId: 'tv',
    name: `${name} ${index + 1}`,
    streamUrl: `http://tv/${categoryId}${index + 1}`,
    group: name,
    categoryId,
  })),
) as (LibraryMovie & { libraryKey: string })[];

let categories = CATEGORIES;
let movies = MOVIES;
/**
 * The cast hides that a title that is not found gives undefined; the test that hides a title
 * relies on exactly that.
 */
const idOf = (name: string) => movies.find((movie) => movie.name === name)?.id as string;
const tide = { id: 'tv:series:1', libraryKey: 'tv:series:1', providerId: 'tv', name: 'Tide', group: 'Drama' };
/**
 * No seasons here, so a count can only come from getSeriesDetails, which answers with three.
 */
const series = [{ ...tide, seasons: [] }] as LibrarySeries[];

let pagesRead: string[] = [];
let askedFor: string[] = [];
/**
 * Does nothing until PosterStage renders and replaces it with a function that raises
 * catalogRevision.
 */
let publishCatalogue = () => {};
const hide = async ({ itemId }: { itemId: string }) => {
  movies = movies.filter(({ id }) => id !== itemId);
  publishCatalogue();
};
/** What the order screen reads. */
const readPage = async (_: unknown, offset: number, limit: number) => ({
  revision: 1,
  total: movies.length,
  rows: movies.slice(offset, offset + limit).map(({ id }) => ({ key: id, title: id })),
  nextOffset: offset + limit,
});
const getSeriesDetails = async (id: string) => {
  askedFor.push(id);
  return { seasons: [{}, {}, {}], completeness: 'full' };
};

/** The state that the tabs of posters read beyond what the frame does. */
function PosterStage({ children }: { children: ReactNode }) {
  const [catalogRevision, setRevision] = useState(0);
  publishCatalogue = () => setRevision((revision) => revision + 1);
  // Kept in state so that the functions stay the same across renders; only catalogRevision differs
  // when the catalogue is published.
  const [access] = useState<Partial<Access>>(() => ({
    activeProviderId: 'tv',
    listCategories: async () => categories as never,
    queryMovies: async ({ categoryId, offset = 0, limit = 100 } = {}) => {
      // Noted as category and offset, such as d 0 for the first page of Drama, so a test can tell
      // which pages were read.
      pagesRead.push(`${categoryId} ${offset}`);
      return movies.filter((movie) => movie.categoryId === categoryId).slice(offset, offset + limit) as never;
    },
    querySeries: async () => series as never,
    getMovieById: async (id) => (movies.find((movie) => movie.id === id) ?? null) as never,
  }));
  const parental = useContext(contexts.IPTVParentalContext);
  return (
    <contexts.IPTVLibraryAccessContext value={{ ...access, catalogRevision } as Access}>
      <contexts.IPTVParentalContext value={{ ...parental, pin: null } as never}>
        <contexts.IPTVProviderDataActionsContext value={{ getSeriesDetails } as never}>
          <contexts.IPTVCustomizationActionsContext value={{ hideLibraryTarget: hide } as never}>
            <contexts.IPTVLibraryEditorContext value={{ readPage, revision: 1 } as never}>
              {children}
            </contexts.IPTVLibraryEditorContext>
          </contexts.IPTVCustomizationActionsContext>
        </contexts.IPTVProviderDataActionsContext>
      </contexts.IPTVParentalContext>
    </contexts.IPTVLibraryAccessContext>
  );
}

const Nothing = () => null;
const parts = {
  welcome: Nothing,
  tabs: {
    home: Nothing,
    channels: Nothing,
    movies: MovieListTVSurface,
    series: SeriesListTVSurface,
    favorites: Nothing,
    recent: Nothing,
    search: Nothing,
    settings: Nothing,
  },
};
const ROUTES = [
  { name: 'Home', component: () => <MainLayout surface="tv" /> },
  { name: 'MediaInfo', component: () => <Pressable aria-label="details" hasTVPreferredFocus /> },
  { name: 'LibrarySort', component: () => <Pressable aria-label="order" hasTVPreferredFocus /> },
];

const focused = () => document.activeElement?.ariaLabel;
const tag = () => (document.activeElement as HTMLElement).dataset.testid;
/**
 * No waiting between the keys: a check right after press sees only what has happened
 * synchronously, and anything later needs has or a poll.
 */
const press = (...keys: string[]) => {
  for (const key of keys) pressRemoteKey(key);
};
const has = (name: string) => expect.poll(focused).toBe(name);
/**
 * Left first walks along the row of posters and opens the drawer only from its edge, so it is
 * pressed again until a category has the focus, for up to two seconds.
 */
const openDrawer = () =>
  vi.waitFor(() => {
    press('ArrowLeft');
    expect(focused()).toMatch(/^Select category/);
  }, 2000);
/**
 * The key has to lead from the category the drawer opens on to the wanted one in a single step.
 */
const chooseCategory = async (title: string, key: string) => {
  await openDrawer();
  press(key);
  expect(focused()).toBe(`Select category ${title}`);
  press('Enter');
};
/** Just after the player the home screen does not hear the back key. */
const goToSidebar = (tab: string) =>
  vi.waitFor(
    () => {
      // The tag is checked before pressing, so that a retry does not send another Escape from a
      // sidebar entry already reached.
      if (tag() !== `home-nav-${tab}`) press('Escape');
      expect(tag()).toBe(`home-nav-${tab}`);
    },
    { interval: 350 },
  );

const page = document.createElement('div');
page.style.cssText = 'display: flex; width: 960px; height: 540px; position: relative';
let root: Root;
beforeEach(async () => {
  // The window of every television: beside the open sidebar the posters have a column less.
  await browserPage.viewport(960, 540);
  categories = CATEGORIES;
  movies = MOVIES;
  pagesRead = [];
  askedFor = [];
  resetTvFocusMemory();
  document.body.append(page);
  root = createRoot(page);
  flushSync(() =>
    root.render(
      <ShellStage profiles={[{ id: 'tv', name: 'TV', type: 'm3u' }]}>
        <PosterStage>
          <HomePartsContext value={parts}>
            <NavigationStack routes={ROUTES} />
          </HomePartsContext>
        </PosterStage>
      </ShellStage>,
    ),
  );
  await expect.poll(tag).toBe('home-nav-home');
  press('ArrowDown', 'ArrowDown', 'Enter');
  await has('Drama 1');
});
afterEach(() => {
  root.unmount();
  page.remove();
});

test('OK on a poster opens its details, and back leads to the poster again', async () => {
  press('ArrowRight', 'ArrowDown', 'ArrowLeft');
  // Right, down and left end on the first poster of the second row. The details are opened from
  // its right-hand neighbour, so after the return a single left must find this one again.
  const poster = focused() as string;
  press('ArrowRight', 'Enter');
  await has('details');
  const { params } = rootNavigation.getCurrentRoute() ?? {};
  expect(params).toMatchObject({ type: 'vod', returnGroupId: 'Drama', returnTab: 'movies' });
  press('Escape');
  await has(params?.title as string);
  press('ArrowLeft');
  expect(focused()).toBe(poster);
});

test('one press of back leads out of the fifth row, and right to its poster again', async () => {
  const width = () => document.activeElement?.clientWidth;
  press('ArrowDown', 'ArrowDown', 'ArrowDown', 'ArrowDown');
  // The width is taken while the sidebar is closed. Open, it leaves room for fewer columns and the
  // tiles differ in width, so the old width shows that the grid has its full space back, and the
  // focus must have survived that change.
  const [poster, widthBeside] = [focused() as string, width()];
  press('Escape');
  await expect.poll(tag).toBe('home-nav-movies');
  press('ArrowRight');
  await has(poster);
  await expect.poll(width, { message: 'the sidebar has closed' }).toBe(widthBeside);
  expect(focused()).toBe(poster);
});

test('the sidebar is open while it has the focus, and no longer', async () => {
  press('ArrowDown');
  const poster = focused() as string;
  const sidebar = () => document.querySelector('[data-testid=home-nav-movies]')?.textContent;
  await goToSidebar('movies');
  await expect.poll(sidebar).toContain('Movies');
  // The posters have moved to fewer columns by then.
  await new Promise((resolve) => setTimeout(resolve, 500));
  expect(tag()).toBe('home-nav-movies');
  press('ArrowRight');
  await has(poster);
  await expect.poll(sidebar).not.toContain('Movies');
});

test('beside the opening sidebar no poster is seen over the next one', async () => {
  press('ArrowDown');
  const poster = focused() as string;
  const overlaps = () => {
    const places = [...page.querySelectorAll('[aria-label^="Drama "]')].map((poster) =>
      poster.getBoundingClientRect(),
    );
    // Compares each poster with its successor in the document: in the same row, a next one
    // starting at 140 while this one ends at 150 counts as an overlap.
    return places.filter(({ top, right }, index) => {
      const next = places[index + 1];
      return next !== undefined && next.top === top && next.left < right;
    }).length;
  };
  const seen: number[] = [];
  // Told after the page's own observer, and right before the frame is painted.
  const frames = new ResizeObserver(() => seen.push(overlaps()));
  for (let view = document.activeElement; view && view !== page; view = view.parentElement)
    frames.observe(view);
  // A ResizeObserver reports once right after it begins to observe, so this first entry comes
  // before the sidebar moves anything.
  await expect.poll(() => seen).toHaveLength(1);
  await goToSidebar('movies');
  await expect.poll(() => seen.length).toBeGreaterThan(1);
  press('ArrowRight');
  await has(poster);
  frames.disconnect();
  expect(seen.filter((count) => count > 0)).toEqual([]);
});

test('left leads to the categories, and OK to the first title of another one', async () => {
  await chooseCategory('War', 'ArrowDown');
  await has('War 1');
  await openDrawer();
  press('Escape');
  await has('War 1');
  page.querySelector<HTMLElement>('[aria-label=Categories]')?.click();
  await has('Select category War');
  press('Escape');
  await has('War 1');
  await openDrawer();
  press('ArrowDown', 'Enter');
  await has('Select category Empty');
  press('ArrowUp', 'Enter');
  await has('War 1');
});

test('the player leads back to a title on the third page of its category', async () => {
  await chooseCategory('War', 'ArrowDown');
  await has('War 1');
  // With pages of 100, title 230 is at index 229 and thus in the page that starts at 200, so two
  // more pages must be read after the first.
  const { id, name, group, streamUrl } = movies.find((movie) => movie.name === 'Drama 230') as LibraryMovie;
  // The content key joins group, id, stream and name, in that order, and here begins with
  // Drama::tv:movie:d230.
  rootNavigation.navigate('Home', {
    returnTab: 'movies',
    returnGroupId: 'Drama',
    returnContentKey: `${group}::${id}::${streamUrl}::${name}`,
  });
  await has('Drama 230');
  expect(rootNavigation.getCurrentRoute()?.params, 'the next visit begins anew').toEqual({});
});

test('who was in another category before waits for nothing at the next visit', async () => {
  await chooseCategory('War', 'ArrowDown');
  await has('War 1');
  press('ArrowRight');
  await goToSidebar('movies');
  press('ArrowDown', 'Enter');
  await has('Tide');
  await expect.poll(() => document.body.textContent).not.toContain('Drama 1');
  expect(askedFor, 'the seasons are asked for once the focus has come to rest').toEqual([]);
  await expect.poll(() => askedFor).toEqual(['tv:series:1']);
  await goToSidebar('series');
  // Cleared here so that the last check counts only the reads of this visit: the first page of
  // Drama, and none of War, the category left behind.
  pagesRead = [];
  press('ArrowUp', 'Enter');
  await has('Drama 1');
  expect(pagesRead).toEqual(['d 0']);
});

test('a long press leads to the order screen, which leads back to the title or to its menu', async () => {
  const event = (type: string) => new KeyboardEvent(type, { key: 'Enter', bubbles: true });
  const letGo = () => void document.dispatchEvent(event('keyup'));
  press('ArrowRight');
  // Only the keydown is sent, as if OK were being held. letGo also runs when the test ends, so a
  // failure cannot leave the key held down for the next test.
  document.activeElement?.dispatchEvent(event('keydown'));
  onTestFinished(letGo);
  await has('order');
  letGo();
  const { params } = rootNavigation.getCurrentRoute() ?? {};
  expect(params).toEqual({
    scope: { kind: 'items', providerId: 'tv', section: 'vod', categoryKey: 'tv:vod:category:d' },
    initialKey: idOf('Drama 2'),
  });
  press('Escape');
  await has('Drama 2');

  // Opens the menu through the route parameters of Home, with the scope that the order screen was
  // given.
  const openMenu = async (name: string) => {
    const intent = { id: name, scope: params?.scope, key: idOf(name), revision: 1, tab: 'movies' };
    rootNavigation.navigate('Home', { libraryActionIntent: intent });
    await has('Add to favorites');
  };
  await openMenu('Drama 60');
  press('Escape');
  await has('Drama 60');
  await openMenu('Drama 2');
  press(...Array(6).fill('ArrowDown'));
  await has('Hide completely');
  // Enter is pressed until the title is gone from movies, where hide removes it; its successor
  // Drama 3 then takes the focus.
  await vi.waitFor(() => {
    press('Enter');
    expect(idOf('Drama 2')).toBeUndefined();
  });
  await has('Drama 3');
});

test('left on the buttons above the titles leads to them, not to the categories', async () => {
  press('ArrowRight', 'ArrowRight');
  await has('Drama 3');
  press('ArrowUp');
  await has('Sort categories');
  // Right goes to the second button and left back to the first; the next left goes to the poster
  // the focus came from.
  press('ArrowRight', 'ArrowLeft', 'ArrowLeft');
  await has('Drama 3');
  expect(page.querySelector('[aria-label^="Select category"]')).toBeNull();
});

test('a category that has gone gives way to the first one, in the header, too', async () => {
  await chooseCategory('War', 'ArrowDown');
  await has('War 1');
  categories = categories.filter(({ name }) => name !== 'War');
  publishCatalogue();
  await has('Drama 1');
  expect(page.querySelector('[aria-label=Categories]')?.textContent).toContain('Drama');
});

test('out of an empty category the remote gets to the others', async () => {
  // The list is now Empty, then Drama. The visit is expected to pass over Empty, although it is
  // first, and to open Drama; from there Empty is one step up.
  categories = CATEGORIES.filter(({ name }) => name !== 'War').toReversed();
  await goToSidebar('movies');
  press('ArrowDown', 'Enter');
  await has('Tide');
  await goToSidebar('series');
  press('ArrowUp', 'Enter');
  await has('Drama 1');
  await chooseCategory('Empty', 'ArrowUp');
  await has('Select category Empty');
  press('Escape');
  await has('Sort categories');
  press('ArrowLeft');
  await has('Select category Empty');
  press('Escape');
  await has('Sort categories');
  await goToSidebar('movies');
  press('Enter');
  await has('Select category Empty');
  press('ArrowDown', 'Enter');
  await has('Drama 1');
  movies = [];
  publishCatalogue();
  await has('Select category Drama');
});
