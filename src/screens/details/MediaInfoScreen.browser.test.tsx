/*
 * Runs the details screen in the browser on a TV shell and steers it with remote keys, reading the
 * outcome from the focused label, the route and the dialog. Each test calls show, which mounts the
 * stage around stubbed library, collections and provider actions and then navigates to the title.
 * The tests share module state: findMovie is swapped by those that need it, played gathers the
 * addresses of streams, and unmount holds the teardown of the latest page.
 */
import { flushSync } from 'react-dom';
import { createRoot } from 'react-dom/client';
import { afterEach, expect, test, vi } from 'vitest';
import { androidTv } from '../../../tests/androidTv';
import { installShellDevice } from '../../../tests/stage/installShellDevice';
import type { MediaInfoRouteParams } from '../../core/routeParams';
import type { FavoriteItem } from '../../library/collectionTypes';
import type { IPTVLibraryAccessValue } from '../../state/contexts/contextValues';

// The device has to be in place before the screens load, because modules such as MediaInfoScreen
// read isTV while they build their styles. Hence the awaited imports below; static ones would be
// hoisted above this call.
installShellDevice(androidTv());
const { translationService } = await import('../../core/i18n/translationService');
const { NavigationStack, pressRemoteKey, rootNavigation } = await import('../../ui/ui');
const { ShellStage } = await import('../../../tests/stage/ShellStage');
const { LibraryStage } = await import('../../../tests/stage/LibraryStage');
const contexts = await import('../../state/contexts/iptvContexts');
const { MediaInfoScreenTV } = await import('./MediaInfoScreen');
const { SeasonScreenTV } = await import('./SeasonScreen');

let unmount = () => {};
afterEach(() => {
  // The last test swaps the timers, so the real ones come back before the page is torn down.
  vi.useRealTimers();
  unmount();
});

const tide = { id: 'cabin:series:1', providerId: 'cabin', name: 'Tide', group: 'Drama', seasons: [] };
/**
 * The stub below calls this through an arrow, so a test can replace it even after access was
 * built.
 */
let findMovie = async (): Promise<object | null> => null;
const access = {
  getSeriesById: async () => tide,
  getMovieById: () => findMovie(),
} as object as IPTVLibraryAccessValue;
/**
 * Not emptied between tests or passes, so a check on it depends on what was played before.
 */
const played: string[] = [];

const routes = [
  { name: 'Home', component: () => null },
  { name: 'MediaInfo', component: MediaInfoScreenTV },
  { name: 'Season', component: SeasonScreenTV },
  { name: 'Player', component: () => null },
];

/** The library on show is that of the provider "tv". */
async function show(params: MediaInfoRouteParams, actions: object, changes: string[] = []) {
  const page = document.body.appendChild(document.createElement('div'));
  page.style.cssText = 'display: flex; width: 960px; height: 540px; position: relative';
  const root = createRoot(page);
  // The heart starts out filled for this key alone. Adding and removing only log to changes and
  // leave this set as it is, so the heart doesn't flip in these tests.
  const known = new Set(['cabin:movie:1']);
  const collections = {
    favorites: [],
    isFavorite: (key: string) => known.has(key),
    removeFavorite: async (key: string) => changes.push(`without ${key}`),
    addFavorite: async ({ libraryKey }: FavoriteItem) => changes.push(`with ${libraryKey}`),
  };
  flushSync(() =>
    root.render(
      <ShellStage profiles={[{ id: 'tv', name: 'TV', type: 'm3u' }]}>
        <LibraryStage access={access} onPlay={({ url }) => played.push(url)}>
          <contexts.IPTVCollectionsContext value={collections as never}>
            <contexts.IPTVProviderDataActionsContext value={actions as never}>
              <NavigationStack routes={routes} />
            </contexts.IPTVProviderDataActionsContext>
          </contexts.IPTVCollectionsContext>
        </LibraryStage>
      </ShellStage>,
    ),
  );
  unmount = () => {
    root.unmount();
    page.remove();
  };
  // Navigating needs a mounted stack, so its readiness is awaited first.
  await expect.poll(rootNavigation.isReady).toBe(true);
  rootNavigation.navigate('MediaInfo', { ...params });
  return page;
}

/**
 * Polls, because focus and labels may settle some time after a key or a render.
 */
const hasFocus = (name: string) => expect.poll(() => document.activeElement?.ariaLabel).toBe(name);

test('a favourite of a provider that is not on show has its heart, and can be taken back', async () => {
  const changes: string[] = [];
  const film: MediaInfoRouteParams = {
    id: 'cabin:movie:1',
    type: 'vod',
    title: 'Ferry',
    providerId: 'cabin',
  };
  await show(film, { getVodInfo: async () => null }, changes);
  await hasFocus('Play');
  pressRemoteKey('ArrowRight');
  // The heart keeps the focus while its label changes language, so it is read in German and then
  // again in English.
  await translationService.changeLanguage('de');
  await hasFocus('Aus Favoriten entfernen');
  await translationService.changeLanguage('en');
  await hasFocus('Remove from favorites');
  pressRemoteKey('Enter');
  await expect.poll(() => changes).toEqual(['without cabin:movie:1']);
});

test('Play waits for a title that is still being read, and for nobody who has left', async () => {
  const film: MediaInfoRouteParams = { id: 'tv:movie:2', type: 'vod', title: 'Harbour', providerId: 'tv' };
  const route = () => rootNavigation.getCurrentRoute()?.name;
  // Leaving comes first because played is shared: that pass must find it empty, and the second
  // then adds the one stream.
  for (const [hasLeft, expected] of [
    [true, 'Home'],
    [false, 'Player'],
  ] as const) {
    let answer = (_: object) => {};
    const reply = new Promise<object>((resolve) => {
      answer = resolve;
    });
    findMovie = () => reply;
    await show(film, { getVodInfo: async () => null });
    await hasFocus('Play');
    pressRemoteKey('Enter');
    // The film hasn't been read yet, so the press is only remembered.
    expect(route()).toBe('MediaInfo');
    if (hasLeft) pressRemoteKey('Escape');
    answer({ id: film.id, name: 'Harbour', streamUrl: 'http://tv/2' });
    await expect.poll(route).toBe(expected);
    expect(played).toEqual(hasLeft ? [] : ['http://tv/2']);
    unmount();
  }
});

test('Play says of a film that its provider has removed that it is gone, also where that is still being read', async () => {
  const film: MediaInfoRouteParams = { id: 'tv:movie:3', type: 'vod', title: 'Ferry', providerId: 'tv' };
  // Without a dialog the optional chain gives undefined, not false, which is what the check before
  // the answer expects.
  const isTold = () =>
    document.querySelector('[role=alertdialog]')?.textContent?.includes('no longer available');
  let answer = (_: null) => {};
  findMovie = () =>
    new Promise((resolve) => {
      answer = resolve;
    });
  await show(film, { getVodInfo: async () => null });
  await hasFocus('Play');
  pressRemoteKey('Enter');
  expect(isTold()).toBeUndefined();
  answer(null);
  await expect.poll(isTold).toBe(true);
  pressRemoteKey('Escape');
  await hasFocus('Play');
  // By now the library has answered, so this press tells at once and doesn't wait.
  pressRemoteKey('Enter');
  await expect.poll(isTold).toBe(true);
  pressRemoteKey('Escape');
  await hasFocus('Play');
  expect(rootNavigation.getCurrentRoute()?.name).toBe('MediaInfo');
});

const params: MediaInfoRouteParams = { id: tide.id, type: 'series', title: 'Tide', providerId: 'cabin' };
const empty = {
  seriesMetadata: { name: 'Tide' },
  seasons: [],
  completeness: 'empty',
  source: 'xtream-api',
  fetchedAt: 1,
  stale: false,
};

test('only a provider that says so leaves a series without its episodes', async () => {
  // An error leaves open whether there are episodes, so the button for them stays and keeps the
  // focus.
  const failing = async () => {
    throw new Error('The provider does not answer');
  };
  await show(params, { getSeriesDetails: failing });
  await hasFocus('Episodes');
  unmount();

  const page = await show(params, { getSeriesDetails: async () => empty });
  await expect.poll(() => page.textContent).toContain('No seasons available');
  await hasFocus('Add to favorites');
});

test('whoever goes on from the edge of the seasons, or from a leap, is not pulled back', async () => {
  const seasons = Array.from({ length: 20 }, (_, at) => ({
    id: String(at),
    name: '',
    seasonNumber: at + 1,
    episodes: [],
  }));
  await show(params, { getSeriesDetails: async () => ({ ...empty, completeness: 'complete', seasons }) });
  await hasFocus('Episodes');
  pressRemoteKey('Enter');
  await hasFocus('Season: Season 1');
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  // Up on the first row has nowhere to go, so Down then lands on season 2. From there a page of
  // six rows leads to season 8, and Down to season 9.
  for (const [key, season] of [
    ['ArrowUp', 2],
    ['PageDown', 9],
  ] as const) {
    pressRemoteKey(key);
    await Promise.resolve();
    pressRemoteKey('ArrowDown');
    // Longer than the focus is asked for.
    await vi.advanceTimersByTimeAsync(3_000);
    expect(document.activeElement?.ariaLabel).toBe(`Season: Season ${season}`);
  }
});
