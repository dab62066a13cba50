import { type ComponentType, createRef, useContext } from 'react';
import { flushSync } from 'react-dom';
import { createRoot } from 'react-dom/client';
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { page as viewer } from 'vitest/browser';
import { androidTv } from '../../../tests/androidTv';
import { installShellDevice } from '../../../tests/stage/installShellDevice';
import type { LibraryStageProps } from '../../../tests/stage/LibraryStage';
import type { HomeTabSurfaceProps } from '../../browse/tabSurface';
import type { FavoriteItem, RecentlyWatchedItem } from '../../library/collectionTypes';
import type { LibraryChannel } from '../../library/libraryTypes';
import type { PlaybackStream } from '../../library/playback/PlaybackStream';
import type { Scoped } from '../../library/scoping/scopeProviderLibraryItem';
import type { TvContentSurfaceHandle } from '../../tv/focus/TvContentSurfaceHandle';

installShellDevice(androidTv());
const { NavigationStack, Pressable, pressRemoteKey, rootNavigation } = await import('../../ui/ui');
const { SUPPORTED_LOCALES } = await import('../../core/i18n/resources');
const { translationService } = await import('../../core/i18n/translationService');
const { getTvFocusMemory } = await import('../../tv/focus/TvFocusMemory');
const { ShellStage } = await import('../../../tests/stage/ShellStage');
const { LibraryStage } = await import('../../../tests/stage/LibraryStage');
const contexts = await import('../../state/contexts/iptvContexts');
const { FavoritesListTVSurface } = await import('./FavoritesListTVSurface');
const { RecentlyWatchedListTVSurface } = await import('./RecentlyWatchedListTVSurface');

const KINDS = { live: 'live', vod: 'movie', series: 'series' } as const;
const item = (type: keyof typeof KINDS, name: string) => {
  const key = `tv:${KINDS[type]}:${name}`;
  return { id: key, libraryKey: key, providerId: 'tv', providerItemId: name, type, name };
};
const favorite = (type: keyof typeof KINDS, name: string, addedAt: number): FavoriteItem => ({
  ...item(type, name),
  addedAt,
});
const watched = (type: keyof typeof KINDS, name: string, more: object = {}): RecentlyWatchedItem => ({
  ...item(type, name),
  lastWatchedAt: 1,
  ...more,
});
const letters = (count: number) => Array.from({ length: count }, (_, at) => String.fromCharCode(65 + at));

const played: PlaybackStream[] = [];
const handle = createRef<TvContentSurfaceHandle>();
let unmount = () => {};
let watchedNames: string[] | undefined;
let setFavoriteOrder: (favoriteOrder?: string[]) => void;

/** What the order screen reads. */
const readPage = async () => ({
  revision: 1,
  total: 1,
  rows: letters(20).map((name) => ({ key: `tv:movie:${name}`, title: name })),
  nextOffset: 20,
});

function show(Tab: ComponentType<HomeTabSurfaceProps>, library: Omit<LibraryStageProps, 'children'>) {
  const page = document.body.appendChild(document.createElement('div'));
  page.style.cssText = 'display: flex; width: 888px; height: 480px; position: relative';
  const root = createRoot(page);
  const Home = () => {
    watchedNames = useContext(contexts.IPTVCollectionsContext)?.recentlyWatched.map(({ name }) => name);
    return <Tab ref={handle} isActive onReturnToSidebar={() => played.splice(0)} />;
  };
  const routes = [
    { name: 'Home', component: Home },
    // The player lies above the stack.
    { name: 'Player', component: () => null },
    ...['MediaInfo', 'LibrarySort'].map((name) => ({
      name,
      component: () => <Pressable aria-label={name} hasTVPreferredFocus />,
    })),
  ];
  setFavoriteOrder = (favoriteOrder) =>
    flushSync(() =>
      root.render(
        <ShellStage profiles={[{ id: 'tv', name: 'TV', type: 'm3u' }]}>
          <LibraryStage {...library} onPlay={(stream) => played.push(stream)}>
            <contexts.IPTVCustomizationStateContext
              value={{ libraryCustomization: { favoriteOrder } } as never}
            >
              <contexts.IPTVLibraryEditorContext value={{ readPage, revision: 1 } as never}>
                <NavigationStack routes={routes} />
              </contexts.IPTVLibraryEditorContext>
            </contexts.IPTVCustomizationStateContext>
          </LibraryStage>
        </ShellStage>,
      ),
    );
  setFavoriteOrder();
  unmount = () => {
    root.unmount();
    page.remove();
  };
  return page;
}

const focused = () => {
  const { activeElement, body } = document;
  return (activeElement !== body && (activeElement?.ariaLabel ?? activeElement?.textContent)) || '';
};
const has = (name: string | RegExp) => expect.poll(focused).toMatch(name);
const press = (...keys: string[]) => {
  for (const key of keys) pressRemoteKey(key);
};
const namesIn = (page: HTMLElement) =>
  [...page.querySelectorAll('[aria-label^="VOD: "], [aria-label^="Live: "]')].map(
    (tile) => tile.ariaLabel?.split(': ')[1],
  );
const route = () => rootNavigation.getCurrentRoute();
const playerOpens = () => expect.poll(() => route()?.name).toBe('Player');
/** In the first moment a menu takes no press. */
const chooseInMenu = () =>
  vi.waitFor(() => {
    if (handle.current?.isModalOpen?.()) press('Enter');
    expect(handle.current?.isModalOpen?.()).toBe(false);
  });

beforeEach(() => {
  played.length = 0;
  getTvFocusMemory().lastFocusedElementByScreen.clear();
});
afterEach(() => unmount());

test('the favourite that had the focus keeps it in another order, and back leads to it from wherever it led', async () => {
  const [first = '', ...others] = letters(26);
  const page = show(FavoritesListTVSurface, {
    channels: [{ ...item('live', 'Zoo'), url: 'http://tv/zoo' }],
    favorites: [
      favorite('live', 'Zoo', 99),
      favorite('vod', first, 98),
      ...others.map((name, at) => favorite('vod', name, 90 - at)),
    ],
  });
  await has('Live: Zoo');
  press('ArrowUp');
  await has('Sort by Recently Added');
  press('ArrowRight', 'Enter');
  await has('Live: Zoo');
  press('ArrowLeft');
  await has(`VOD: ${others.at(-1)}`);
  press('ArrowRight', 'Enter');
  await playerOpens();
  expect(played).toMatchObject([{ type: 'live', name: 'Zoo', url: 'http://tv/zoo' }]);
  const { focusChannelId, returnContentKey, title } = route()?.params ?? {};
  expect(title, 'people may zap on').toBeUndefined();
  expect(route()?.params).toMatchObject({ returnTab: 'favorites', returnContentKey: 'tv:live:Zoo' });
  rootNavigation.navigate('Home', { focusChannelId, returnContentKey });
  await has('Live: Zoo');
  expect(route()?.params, 'the next visit begins anew').toEqual({});

  press('ArrowLeft', 'Enter');
  await has('MediaInfo');
  press('Escape');
  await has(`VOD: ${others.at(-1)}`);
  press('PageUp', 'PageUp', 'ArrowUp', 'ArrowRight', 'ArrowRight');
  await has('Sort by Recently Watched');
  press('Enter');
  await expect.poll(() => namesIn(page).slice(0, 3)).toEqual([others.at(-1), 'Zoo', first]);
});

test('a favourite says what is on as soon as its library is there', async () => {
  const start = Date.now() - 60_000;
  const program = { id: 'p', channelId: 'zoo.tv', title: 'Otters', start, end: start + 3_600_000 };
  const channels: Scoped<LibraryChannel>[] = [];
  const getChannelById = async () => channels[0] ?? null;
  const library = {
    access: { getChannelById, catalogRevision: 1 },
    epg: { 'zoo.tv': [program] },
    favorites: [favorite('live', 'Zoo', 1)],
  };
  const page = show(FavoritesListTVSurface, library);
  await has('Live: Zoo');
  channels.push({ ...item('live', 'Zoo'), providerName: 'TV', url: 'http://tv/zoo', epgChannelId: 'zoo.tv' });
  library.access = { getChannelById, catalogRevision: 2 };
  setFavoriteOrder();
  await expect.poll(() => page.textContent).toContain('Otters');
});

test('whoever has put the favourites in order sees that order, until it is gone', async () => {
  const page = show(FavoritesListTVSurface, {
    favorites: letters(3).map((name, at) => favorite('vod', name, 9 - at)),
  });
  await has('VOD: A');
  setFavoriteOrder(['tv:movie:C']);
  await expect.poll(() => namesIn(page)).toEqual(['C', 'A', 'B']);
  press('ArrowRight');
  await has('VOD: B');
  setFavoriteOrder();
  await expect.poll(() => namesIn(page)).toEqual(['A', 'B', 'C']);
});

test('the order screen leads back to the favourite, or to the menu that removes it', async () => {
  show(FavoritesListTVSurface, { favorites: letters(3).map((name, at) => favorite('vod', name, 9 - at)) });
  await has('VOD: A');
  press('ArrowRight', 'ArrowUp', 'ArrowLeft', 'ArrowLeft');
  await has('Sort library');
  press('Enter');
  await has('LibrarySort');
  press('Escape');
  await has('VOD: B');
  pressRemoteKey('Enter', 600);
  await has('LibrarySort');
  expect(route()?.params).toEqual({ scope: { kind: 'favorites' }, initialKey: 'tv:movie:B' });
  press('Escape');
  await has('VOD: B');
  for (const [name, next] of [
    ['C', 'VOD: B'],
    ['A', 'VOD: B'],
    ['B', 'Back'],
  ]) {
    const key = `tv:movie:${name}`;
    const libraryActionIntent = { id: key, scope: { kind: 'favorites' }, key, revision: 1, tab: 'favorites' };
    rootNavigation.navigate('Home', { libraryActionIntent });
    await has('Remove from favorites');
    await chooseInMenu();
    await has(next as string);
  }
});

test('what is watched again moves to the front, goes on where it stopped, and has the focus afterwards', async () => {
  const names = letters(26);
  const films = names.map((name) => watched('vod', name, { position: 20_000, duration: 90_000 }));
  const library = names.filter((name) => name !== 'T');
  const page = show(RecentlyWatchedListTVSurface, {
    movies: library.map((name) => ({ ...item('vod', name), streamUrl: `http://tv/${name}` })),
    recentlyWatched: films,
  });
  await has(/: A$/);
  press('ArrowDown', 'ArrowDown', 'Enter');
  await playerOpens();
  expect(played).toMatchObject([{ url: 'http://tv/I', resumePosition: 20_000, resumeDuration: 90_000 }]);
  const leavePlayer = () =>
    rootNavigation.navigate('Home', { returnContentKey: route()?.params?.returnContentKey });
  await expect.poll(() => page.querySelector('[aria-label$="minute: I"]')).not.toBeNull();
  leavePlayer();
  await has(/: I$/);
  press('ArrowRight');
  await has(/: A$/);
  press(...Array(4).fill('ArrowDown'), 'ArrowRight', 'ArrowRight', 'Enter');
  await has('MediaInfo');
  expect(route()?.params, 'the library has lost it').toMatchObject({ id: 'tv:movie:T', returnTab: 'recent' });
  press('Escape');
  await has(/: T$/);
  // Down there the front is not drawn.
  press('PageDown', 'ArrowDown');
  await has(/: U$/);
  press('Enter');
  await playerOpens();
  await expect.poll(() => page.querySelector('[aria-label$=": U"]')).toBeNull();
  leavePlayer();
  await has(/: U$/);
});

test('how long ago something was watched goes on while people are elsewhere', async () => {
  vi.useFakeTimers({ toFake: ['Date'] });
  onTestFinished(() => void vi.useRealTimers());
  show(RecentlyWatchedListTVSurface, {
    recentlyWatched: [watched('vod', 'Film', { lastWatchedAt: Date.now() })],
  });
  await has(/this minute: Film$/);
  rootNavigation.navigate('MediaInfo');
  await has('MediaInfo');
  vi.setSystemTime(Date.now() + 2 * 3_600_000);
  press('Escape');
  await has(/2 hours ago: Film$/);
});

test('an episode adds its series to the favourites; removing gives the focus to the next one, clearing to "Back"', async () => {
  const episode = { libraryKey: 'tv:episode:e', id: 'tv:episode:e', seriesId: 's', episodeName: 'Pilot' };
  show(RecentlyWatchedListTVSurface, {
    recentlyWatched: [
      watched('series', 'Harbour', episode),
      watched('series', 'Lost', { ...episode, libraryKey: 'tv:episode:f', seriesId: undefined }),
      watched('vod', 'Film'),
    ],
  });
  await has(/: Pilot$/);
  for (const label of ['Add to favorites', 'Remove from favorites']) {
    pressRemoteKey('Enter', 600);
    await has(label);
    await chooseInMenu();
    await has(/: Pilot$/);
  }
  press('ArrowRight');
  pressRemoteKey('Enter', 600);
  await has('Remove');
  await chooseInMenu();
  await has(/: Film$/);
  press('ArrowUp', 'Enter');
  await has('Cancel');
  press('ArrowRight', 'Enter');
  await has('Back');
});

test('whoever has gone on before a slow provider answers is not pulled into the player', async () => {
  let answer = (_: object) => {};
  const getMovieById = () => new Promise<never>((resolve) => (answer = resolve as typeof answer));
  for (const hasLeft of [false, true]) {
    show(RecentlyWatchedListTVSurface, {
      access: { getMovieById },
      recentlyWatched: [watched('vod', 'Film')],
    });
    await has(/: Film$/);
    press('Enter');
    if (hasLeft) unmount();
    answer({ ...item('vod', 'Film'), streamUrl: 'http://tv/film' });
    await new Promise((resolve) => setTimeout(resolve));
    expect(played.length).toBe(1);
    if (!hasLeft) unmount();
  }
});

test('OK on a channel that its provider has removed says so, and leads back to it', async () => {
  const others = { channels: [{ ...item('live', 'Zoo'), url: 'http://tv/zoo' }] };
  const question = () => document.querySelector('[role=alertdialog]');
  for (const [Tab, library, reason] of [
    [FavoritesListTVSurface, { ...others, favorites: [favorite('live', 'Gone', 1)] }, 'no longer available'],
    [RecentlyWatchedListTVSurface, { ...others, recentlyWatched: [watched('live', 'Gone')] }, 'no longer'],
    [FavoritesListTVSurface, { favorites: [favorite('live', 'Gone', 1)] }, 'have not been loaded yet'],
  ] as const) {
    show(Tab, library as never);
    await has(/: Gone$/);
    press('Enter');
    await expect.poll(() => question()?.textContent).toContain(reason);
    await has('OK');
    press('Enter');
    await has(/: Gone$/);
    expect([question(), route()?.name, played]).toEqual([null, 'Home', []]);
    expect(watchedNames).toEqual(Tab === FavoritesListTVSurface ? [] : ['Gone']);
    unmount();
  }
});

test('a recording is told, played and kept as what it is', async () => {
  const start = Date.now() - 7_200_000;
  const id = `tv:live:Zoo_catchup_${start}`;
  const program = { id: 'p', channelId: 'zoo.tv', title: 'Otters', start, end: start + 3_600_000 };
  const recording = {
    id,
    libraryKey: id,
    providerItemId: `Zoo_catchup_${start}`,
    directSource: 'http://tv/old',
  };
  const channel = { ...item('live', 'Zoo'), url: 'http://tv/zoo' };
  const page = show(RecentlyWatchedListTVSurface, {
    access: { getChannelById: async () => channel as never },
    recentlyWatched: [watched('live', 'Zoo', { ...recording, program })],
  });
  await has(/^Catch-up - .*: Otters$/);
  expect(page.textContent).not.toContain('VOD');
  pressRemoteKey('Enter', 600);
  await has('Add to favorites');
  await chooseInMenu();
  await has(/: Otters$/);
  press('Enter');
  await playerOpens();
  expect(played).toMatchObject([
    { id, url: 'http://tv/old', catchup: { programTitle: 'Otters', startMs: start } },
  ]);
  unmount();

  played.length = 0;
  show(FavoritesListTVSurface, {
    access: { getChannelById: async () => channel as never },
    favorites: [{ ...favorite('live', 'Zoo', 1), id, libraryKey: id }],
  });
  await has('Live: Zoo');
  press('Enter');
  await playerOpens();
  expect(played, 'as an earlier version kept it').toMatchObject([
    { id: 'tv:live:Zoo', url: 'http://tv/zoo' },
  ]);
});

test.each(SUPPORTED_LOCALES)(
  'beside the open sidebar people can read what has the focus: %s',
  async (language) => {
    const name = 'The Extraordinary Journey of the Last Lighthouse Keeper';
    await viewer.viewport(960, 540);
    const page = show(FavoritesListTVSurface, { favorites: [favorite('vod', name, 1)] });
    page.style.width = '720px';
    onTestFinished(() => void translationService.changeLanguage('en'));
    await has(name);
    await translationService.changeLanguage(language);
    const widthOf = (text: string) =>
      [...page.querySelectorAll('div')].findLast(({ textContent }) => textContent?.endsWith(text))
        ?.clientWidth;
    const end = () => [...page.querySelectorAll('[role=tab]')].at(-1)?.getBoundingClientRect().right;
    await expect.poll(end).toBeLessThanOrEqual(720);
    expect(widthOf(` - ${name}`)).toBeGreaterThan(100);
  },
);
