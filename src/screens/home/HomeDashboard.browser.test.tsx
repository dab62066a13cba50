/*
 * Drives the home dashboard in a real browser with the keys of a remote, on a simulated Android
 * TV. show mounts it with a given library and waits for its data; ask, press and openMenu then act
 * as the home screen and the viewer would, and focused reads the result from the document. The
 * tests cover walking the rails, rescuing lost focus, the tile menu, resuming playback,
 * overlapping loads and programme information. Module state such as the focus memory and the
 * player outlives a test and has to be reset.
 */
import { createRef } from 'react';
import { flushSync } from 'react-dom';
import { createRoot } from 'react-dom/client';
import { afterEach, expect, test } from 'vitest';
import { androidTv } from '../../../tests/androidTv';
import type { LibraryStageProps } from '../../../tests/stage/LibraryStage';
import type { ShellStageProps } from '../../../tests/stage/ShellStage';
import type { FavoriteItem, RecentlyWatchedItem } from '../../library/collectionTypes';
import type { LibraryMovie } from '../../library/libraryTypes';
import type { Scoped } from '../../library/scoping/scopeProviderLibraryItem';
import type { IPTVProfilesValue } from '../../state/contexts/contextValues';
import type { TvContentSurfaceHandle } from '../../tv/focus/TvContentSurfaceHandle';

const { installShellDevice } = await import('../../../tests/stage/installShellDevice');
// Comes before the imports of app modules, which may read the device as they load. The static
// imports above that concern the app are types and vanish at run time.
installShellDevice(androidTv());
const { NavigationStack, Pressable, pressRemoteKey, rootNavigation } = await import('../../ui/ui');
const { useIPTVProfiles } = await import('../../state');
const { getTvFocusMemory } = await import('../../tv/focus/TvFocusMemory');
const { ShellStage } = await import('../../../tests/stage/ShellStage');
const { playerPresentation } = await import('../../state/playback/playerPresentation');
const { HomeDashboard } = await import('./HomeDashboard');
const { LibraryStage } = await import('../../../tests/stage/LibraryStage');

/** From the lower end of a television's window. */
const MINI_PLAYER_REACH = 160;
const MINUTE = 60_000;
/**
 * Builds the fields that tie the fixtures together: identity('live', 'One') has 'tv:live:One' as
 * id and libraryKey. A favourite and a channel made with the same arguments therefore stand for
 * the same thing.
 */
const identity = (kind: string, id: string) => {
  const key = `tv:${kind}:${id}`;
  return { id: key, libraryKey: key, providerId: 'tv', providerName: 'TV', providerItemId: id, name: id };
};
const movie = (name: string): Scoped<LibraryMovie> => ({
  ...identity('movie', name),
  streamUrl: `http://tv/${name}`,
});
/**
 * Later entries get a smaller addedAt, so the first in the array is the newest: 100, 99, 98.
 */
const favorite = (name: string, index: number): FavoriteItem => ({
  ...identity('live', name),
  type: 'live',
  addedAt: 100 - index,
});
/**
 * With a duration of 100 minutes, the minutes given are also the percentage watched.
 */
const watched = (name: string, minutes: number): RecentlyWatchedItem => ({
  ...identity('movie', name),
  type: 'vod',
  lastWatchedAt: 1,
  position: minutes * MINUTE,
  duration: 100 * MINUTE,
});

/**
 * Set each time Home renders, which lets a test change the scope from outside React. It can be
 * used once show has returned.
 */
let setLibraryScope: IPTVProfilesValue['setLibraryScope'];
const handle = createRef<TvContentSurfaceHandle>();
/**
 * This and played gather entries over the whole run. Exact comparisons hold because one test alone
 * switches tabs and one alone starts playback; another that does so would have to empty them.
 */
const tabs: string[] = [];
const played: object[] = [];
function Home() {
  ({ setLibraryScope } = useIPTVProfiles());
  return <HomeDashboard ref={handle} onTabSwitch={(tab) => tabs.push(tab)} />;
}
const PROFILES = [{ id: 'tv', name: 'TV', type: 'm3u' }] as const;
/**
 * The details route offers one element that takes focus, so a test can tell by 'details' that it
 * has opened.
 */
const ROUTES = [
  { name: 'Home', component: Home },
  { name: 'Player', component: () => null },
  { name: 'MediaInfo', component: () => <Pressable accessibilityLabel="details" hasTVPreferredFocus /> },
];

/**
 * Does nothing until show replaces it, so the cleanup also works when a test fails before
 * mounting.
 */
let unmount = () => {};
afterEach(() => {
  unmount();
  // The memory is shared by the module; left alone, the tile of one test would steer the first
  // focus of the next.
  getTvFocusMemory().lastFocusedElementByScreen.clear();
});

type Frame = Pick<ShellStageProps, 'appState' | 'loadProfile'>;

/**
 * Mounts the dashboard and returns once it reports its data as ready. That includes a failed load,
 * as the tests of "Try again" depend on it. The returned draw renders the same tree with another
 * frame.
 */
async function show(library: Omit<LibraryStageProps, 'children' | 'onPlay'>, frame: Frame = {}) {
  const page = document.body.appendChild(document.createElement('div'));
  // The tests depend on real layout, so the page needs a definite height.
  page.style.cssText = 'display: flex; height: 720px; position: relative';
  const root = createRoot(page);
  unmount = () => {
    root.unmount();
    page.remove();
  };
  // Reads library anew on each call, so a test can change that object and draw again. flushSync
  // puts the result in the document before draw returns.
  const draw = (now: Frame) =>
    flushSync(() =>
      root.render(
        <ShellStage profiles={PROFILES} {...now}>
          <LibraryStage {...library} onPlay={(stream) => played.push(stream)}>
            <NavigationStack routes={ROUTES} />
          </LibraryStage>
        </ShellStage>,
      ),
    );
  draw(frame);
  await expect.poll(() => handle.current?.isDataReady?.()).toBe(true);
  return { page, draw };
}

const focused = () => document.activeElement?.ariaLabel;
/** Says where each key has led. */
const press = (...keys: string[]) =>
  keys.map((key) => {
    // Focus is read straight after each key, without waiting, so these expectations also demand
    // that it moves synchronously.
    pressRemoteKey(key);
    return focused();
  });
/** As the home screen asks for it. */
async function ask(wish: 'focusPrimaryContent' | 'restoreReturnTarget', name: string) {
  // The handle must accept the wish at once, but focus may follow later, hence the poll.
  expect(handle.current?.[wish]?.()).toBe(true);
  await expect.poll(focused).toBe(name);
}
const openMenu = async () => {
  // The second argument is what makes this press open the menu, where a plain Enter opens the
  // tile. Focus is awaited too, as keys sent earlier would miss the menu.
  pressRemoteKey('Enter', 600);
  await expect.poll(() => handle.current?.isModalOpen?.()).toBe(true);
  await expect.poll(focused).toBe('Play');
};
/** A press in the first moment may be an echo of the one that opened the menu. */
const chooseInMenu = () =>
  expect
    .poll(() => {
      // Enter is repeated until the menu closes, but sent just while it is open; one more press
      // would activate the tile behind it.
      if (handle.current?.isModalOpen?.()) press('Enter');
      return handle.current?.isModalOpen?.();
    })
    .toBe(false);

test('the remote walks the rails, and comes back to what it left in each', async () => {
  await show({
    movies: ['Salt', 'Copper', 'Low tide'].map(movie),
    favorites: ['One', 'Two', 'Three'].map(favorite),
  });
  await ask('focusPrimaryContent', 'Play');
  // Left of Play there is nothing, so focus stays. The last step is the point: going back up leads
  // to 'Live: Two', which was left, and not to the tile nearest to Salt.
  expect(
    press('ArrowLeft', 'ArrowDown', 'ArrowRight', 'ArrowDown', 'ArrowDown', 'ArrowUp', 'ArrowUp'),
  ).toEqual(['Play', 'Live: One', 'Live: Two', 'Salt', 'Live-TV', 'Salt', 'Live: Two']);
});

test('nothing stays under the small player, not even the ways into the library at the end', async () => {
  const { page } = await show({ movies: ['Salt'].map(movie) });
  playerPresentation.dispatch({ type: 'open', params: {} });
  // The player has to be opened before it can be minimized, and the flush makes the dashboard take
  // account of it before keys are sent.
  flushSync(() => playerPresentation.dispatch({ type: 'minimize' }));
  await ask('focusPrimaryContent', 'Play');
  expect(press('ArrowDown', 'ArrowDown')).toEqual(['Salt', 'Live-TV']);
  // Both edges are measured in the window. In a page that ends at 720, the card in the last row
  // would have to end above 560.
  const [end, card] = [page, document.activeElement].map(
    (element) => element?.getBoundingClientRect().bottom,
  );
  expect(card).toBeLessThan(Number(end) - MINI_PLAYER_REACH);
  // The player's state is shared by the module, so it is stopped here for the tests that follow.
  flushSync(() => playerPresentation.dispatch({ type: 'stop' }));
});

test('right stops at the last tile, and up leads to the rest from the tiles below it alone', async () => {
  // With 14 tiles the way to the end is long enough to make the rail scroll past what fits at
  // first.
  const names = Array.from({ length: 14 }, (_, index) => `Film ${index + 1}`);
  await show({ movies: names.map(movie), favorites: ['One', 'Two'].map(favorite) });
  // Counts the "See all" elements that can take focus at the moment; the others carry no such
  // tabindex.
  const canBeReached = () => document.querySelectorAll('[aria-label="See all"][tabindex="-1"]').length;
  await ask('focusPrimaryContent', 'Play');
  // From 'Film 2' near the start, up skips "See all" and goes to the rail above; coming down again
  // finds 'Film 2'.
  expect(press('ArrowDown', 'ArrowDown', 'ArrowRight', 'ArrowUp', 'ArrowDown')).toEqual([
    'Live: One',
    'Film 1',
    'Film 2',
    'Live: One',
    'Film 2',
  ]);
  // In the last row, right stops at 'Series', and up returns to the remembered 'Film 2' rather
  // than to a tile that lies above 'Series'.
  expect(press('ArrowDown', 'ArrowRight', 'ArrowRight', 'ArrowRight', 'ArrowUp')).toEqual([
    'Live-TV',
    'Movies',
    'Series',
    'Series',
    'Film 2',
  ]);
  // Twelve presses lead from 'Film 2' to 'Film 14'; the last two must change nothing.
  expect(press(...Array(14).fill('ArrowRight')).slice(-2)).toEqual(['Film 14', 'Film 14']);
  for (const [key, tile] of [
    ['ArrowRight', 'Film 14'],
    ['ArrowLeft', 'Film 13'],
  ] as const) {
    expect(press(key)).toEqual([tile]);
    // "See all" becomes reachable a moment after focus has moved, so pressing up at once could
    // still pass it by.
    await expect.poll(canBeReached).toBe(1);
    expect(press('ArrowUp', 'ArrowRight', 'ArrowDown')).toEqual(['See all', 'See all', tile]);
  }
  press('ArrowUp', 'Enter');
  expect(tabs).toEqual(['movies']);
  // Up from "See all" reaches the rail above, and down from there goes straight to 'Film 13', the
  // tile remembered.
  expect(press('ArrowUp', 'ArrowDown'), 'it is passed on the way down').toEqual(['Live: One', 'Film 13']);

  press('ArrowUp', 'ArrowRight');
  await expect.poll(canBeReached).toBe(1);
  expect(press('ArrowUp'), 'above the last tile of a short rail').toEqual(['See all']);
});

test('what the menu removes gives its place to the next one, and the last one gives it to Play', async () => {
  await show({ movies: [movie('Salt')], favorites: ['One', 'Two', 'Three'].map(favorite) });
  await ask('focusPrimaryContent', 'Play');
  press('ArrowDown', 'ArrowRight');
  // The walk starts on 'Live: Two'. Removing it moves 'Three' into its place; 'Three' is then
  // last, so 'One' follows; with the rail empty, focus falls to the primary button.
  for (const next of ['Live: Three', 'Live: One', 'Play']) {
    await openMenu();
    // Leaves 'Play' for the entry below it, which removes the favourite.
    press('ArrowDown');
    await chooseInMenu();
    await expect.poll(focused).toBe(next);
  }
});

test('"Play" in the menu of a channel that its provider has removed says so, and leads back to it', async () => {
  // The library holds the channel 'Two' alone, so the favourite 'One' has nothing behind it to
  // play.
  const channels = [{ ...identity('live', 'Two'), url: 'http://tv/two' }];
  await show({ channels, favorites: ['One', 'Two'].map(favorite) });
  await ask('focusPrimaryContent', 'Live-TV');
  expect(press('ArrowUp')).toEqual(['Live: One']);
  await openMenu();
  await chooseInMenu();
  const question = () => document.querySelector('[role=alertdialog]')?.textContent;
  await expect.poll(question).toContain('no longer available');
  // Compared by its text, since focused reads the aria-label instead.
  await expect.poll(() => document.activeElement?.textContent).toBe('OK');
  press('Enter');
  await expect.poll(focused).toBe('Live: One');
  // The optional chain turns a dialog that is not found into undefined, so this says that it is
  // gone.
  expect(question()).toBeUndefined();
});

test('a load that takes away what has the focus gives it to the nearest title, else to the first button', async () => {
  let movies = ['Salt', 'Copper', 'Low tide'].map(movie);
  // Queries wait for this promise. It is resolved at first and replaced further down to hold a
  // load open.
  let answer = Promise.resolve();
  const { page } = await show({
    access: {
      getProviderLibraryCounts: async () => ({ channels: 0, movies: movies.length, series: 0 }),
      queryMovies: () => answer.then(() => movies),
    },
  });
  // A new scope object is enough to start a load, even if its content is the same as before. The
  // films must be changed first, as the queries read them.
  const load = (...names: string[]) => {
    movies = names.map(movie);
    flushSync(() => setLibraryScope({ type: 'all' }));
  };
  await ask('focusPrimaryContent', 'Play');
  expect(press('ArrowDown', 'ArrowRight')).toEqual(['Salt', 'Copper']);
  // 'Copper' stood at index 1, where 'Low tide' stands now, so that is the nearest. Next the list
  // shrinks to 'Salt', and then to nothing, which leaves the first button.
  load('Salt', 'Low tide', 'Iron');
  await expect.poll(focused).toBe('Low tide');
  load('Salt');
  await expect.poll(focused).toBe('Salt');
  load();
  await expect.poll(focused).toBe('Live-TV');
  let end = () => {};
  // Keeps the next load pending, so that there is a time with no element to focus. Focus has to be
  // recovered when the button appears, not when it was lost.
  answer = new Promise((resolve) => {
    end = resolve;
  });
  load('Copper', 'Iron');
  await expect.poll(() => page.textContent).toBe('Loading...');
  end();
  await expect.poll(focused).toBe('Play');

  expect(press('ArrowDown', 'ArrowRight')).toEqual(['Copper', 'Iron']);
  press('Enter');
  await expect.poll(focused).toBe('details');
  // This load happens beneath the details. 'Iron' was at index 1 and is gone on return, so 'Salt',
  // now at that index, gets the focus.
  load('Copper', 'Salt');
  await expect.poll(() => document.querySelector('[aria-label=Iron]')).toBeNull();
  press('Escape');
  await expect.poll(focused).toBe('Salt');
});

test('people go on watching where they stopped, and come back to the tile', async () => {
  // Watched for 99 of 100 minutes, it counts as finished and must not stand among the titles to
  // continue.
  const seen = watched('Seen', 99);
  await show({
    movies: ['Salt', 'Low tide', 'Seen'].map(movie),
    recentlyWatched: [seen, watched('Salt', 40), watched('Low tide', 20)],
  });
  await ask('focusPrimaryContent', 'Play');
  // The last entry still says 'Low tide' because playback opens after the key has been handled;
  // the route is polled for that reason.
  expect(press('ArrowDown', 'ArrowRight', 'Enter')).toEqual(['Salt', 'Low tide', 'Low tide']);
  await expect.poll(() => rootNavigation.getCurrentRoute()?.name).toBe('Player');
  // The stop at 20 minutes becomes a resumePosition of 1,200,000 milliseconds. The array also has
  // to match in length, so nothing else was played.
  expect(played).toMatchObject([
    { url: 'http://tv/Low tide', type: 'vod', resumePosition: 20 * MINUTE, resumeDuration: 100 * MINUTE },
  ]);
  // Names the rail as well as the title: 'Low tide' is also a tile among the films, and the return
  // must lead to the one that was pressed.
  const returnContentKey = 'continue:recent:tv:movie:Low tide';
  expect(rootNavigation.getCurrentRoute()?.params).toEqual({
    returnTab: 'home',
    returnScreen: 'Home',
    returnContentKey,
    title: 'Low tide',
  });

  press('ArrowUp');
  rootNavigation.navigate('Home', { returnContentKey });
  await expect.poll(() => rootNavigation.getCurrentRoute()?.params).toEqual({ returnContentKey });
  await ask('restoreReturnTarget', 'Low tide');
  // 'Seen' has a rail of its own below the titles to continue; the next step down reaches the
  // films, which begin with 'Salt'.
  expect(press('ArrowDown', 'ArrowDown'), 'what was seen to its end stands apart').toEqual(['Seen', 'Salt']);
  press('Enter');
  await expect.poll(focused).toBe('details');
  press('Escape');
  await expect.poll(focused).toBe('Salt');
  // The player is long forgotten.
  press('ArrowUp');
  // The return key from the player has done its work; restoring now has to keep the tile last
  // focused instead of jumping to 'Low tide' again.
  await ask('restoreReturnTarget', 'Seen');
});

test('a failed load offers another try, and another scope loads anew, whatever still comes of the old one', async () => {
  // Holds the resolver of each query in the order of the calls, so the test decides which load is
  // answered and when.
  const answers: ((movies: Scoped<LibraryMovie>[]) => void)[] = [];
  const queryMovies = () => new Promise<Scoped<LibraryMovie>[]>((resolve) => answers.push(resolve));
  let fails = true;
  const getProviderLibraryCounts = async () => {
    if (fails) throw new Error('The database is closed');
    return { channels: 0, movies: 1, series: 0 };
  };
  const { page } = await show({ access: { queryMovies, getProviderLibraryCounts } });
  await ask('focusPrimaryContent', 'Try again');
  fails = false;
  press('Enter');
  await expect.poll(() => page.textContent).toContain('Loading');
  // The active provider stays the same.
  flushSync(() => setLibraryScope({ type: 'all' }));
  // Three queries: one from the load that failed, one from the retry, and one from the change of
  // scope that overtook it.
  await expect.poll(() => answers).toHaveLength(3);
  // The newest load is answered first. The older one, at index 1, answers afterwards and must not
  // replace what is shown.
  answers[2]?.([movie('of the last load')]);
  await expect.poll(() => page.textContent).toContain('of the last load');
  await expect.poll(focused).toBe('Play');
  answers[1]?.([movie('of the first load')]);
  // Gives the late answer a turn to be handled; without it the check could pass before anything
  // had happened.
  await Promise.resolve();
  expect(page.textContent).not.toContain('of the first load');
});

test('what is hidden or locked away from other screens leaves the dashboard, which a phone keeps', async () => {
  let movies = ['Salt', 'Copper'].map(movie);
  const library = {
    access: {
      catalogRevision: 1,
      // Stays at 2 although a film goes, so the counts cannot be what reveals the change.
      getProviderLibraryCounts: async () => ({ channels: 0, movies: 2, series: 0 }),
      queryMovies: async () => movies,
      querySeries: async () => [],
    },
  };
  const { page, draw } = await show(library);
  expect(page.textContent).toContain('Copper');
  movies = [movie('Salt')];
  // A new revision is the one signal for the dashboard to query again; the scope and the counts
  // are as before. draw picks up the replaced object.
  library.access = { ...library.access, catalogRevision: 2 };
  draw({});
  await expect.poll(() => page.textContent).not.toContain('Copper');
});

test('a provider without a library yet counts nothing, and one out of reach offers another try', async () => {
  const loads: string[] = [];
  const loadProfile: ShellStageProps['loadProfile'] = async ({ id }) => {
    loads.push(id);
    return { refreshFailed: false };
  };
  // The library is empty and still loading, so the counts are unknown and a 0 would be a false
  // statement.
  const { page, draw } = await show({}, { appState: { isLoading: true } });
  await ask('focusPrimaryContent', 'Live-TV');
  expect(page.textContent).not.toContain('0');
  // The same empty library with an error instead: the ways into the library give way to the retry,
  // which must load the profile 'tv' once.
  draw({ appState: { error: 'The server is away' }, loadProfile });
  expect(page.textContent).not.toContain('Live-TV');
  await expect.poll(focused).toBe('Try again');
  press('Enter');
  expect(loads).toEqual(['tv']);
});

test('a channel shows what is on, found by the name that the guide has for it', async () => {
  const now = Date.now();
  // Runs from a minute ago to a minute ahead, so it is on during the test. Its channelId equals
  // the channel's tvgId and not its name or key.
  const program = {
    id: '1',
    channelId: 'one.tv',
    title: 'Evening news',
    start: now - MINUTE,
    end: now + MINUTE,
  };
  const { page } = await show({
    channels: [{ ...identity('live', 'One'), url: 'http://tv/one', tvgId: 'one.tv' }],
    favorites: [favorite('One', 0)],
    epg: { 'one.tv': [program] },
  });
  await expect.poll(() => page.textContent).toContain('Evening news');
  // Both the label of the count and its singular form are checked here.
  expect(page.textContent, 'not 1 Live-TV').toContain('1 Channel');
});

test('of a channel that was watched, a programme that has yet to begin is what comes next', async () => {
  // Begins an hour from now, so nothing is on at present and the tile has to announce it as next.
  const start = Date.now() + 60 * MINUTE;
  const program = { id: '1', channelId: 'One', title: 'Film', start, end: start + 60 * MINUTE };
  // No channel is supplied, so the guide is found by the library key 'tv:live:One', which the
  // watched item carries itself.
  const { page } = await show({
    recentlyWatched: [{ ...identity('live', 'One'), type: 'live', lastWatchedAt: 1 }],
    epg: { [identity('live', 'One').libraryKey]: [program] },
  });
  await expect.poll(() => page.textContent).toContain('Next: Film');
});
