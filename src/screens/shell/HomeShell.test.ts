import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { TvContentSurfaceHandle } from '../../tv/focus/TvContentSurfaceHandle';
import { HomeShell } from './HomeShell';
import type { HomeMountKey } from './mobile/homeMobileMounts';

beforeEach(() => {
  vi.useFakeTimers({ now: 0 });
});
afterEach(() => vi.useRealTimers());

const PROFILE = { id: 'p', name: 'P', type: 'm3u' } as const;

/** A home screen whose tabs say when they are asked for focus. */
function openHome({ isTV = true } = {}) {
  const log: string[] = [];
  const device = { isFocused: true, isShown: false, loads: async () => {} };
  const shell = new HomeShell({
    isTV,
    isFocused: () => device.isFocused,
    setLibraryScope: (scope) => log.push(`scope ${scope.type}`),
    loadProfile: () => device.loads(),
    isProviderShown: () => device.isShown,
    forgetReturn: () => {},
  });
  const mount = (tab: HomeMountKey, handle: Partial<TvContentSurfaceHandle> = {}) => {
    const asked = (what: string) => () => {
      log.push(`${Date.now()} ${tab} ${what}`);
      return true;
    };
    shell.contentRefs[tab].current = {
      focusPrimaryContent: asked('first'),
      restoreReturnTarget: asked('return'),
      ...handle,
    };
  };
  const after = async (ms: number) => {
    await vi.advanceTimersByTimeAsync(ms);
    return log.splice(0);
  };
  const sidebar = () => {
    const { isSidebarExpanded, suspendSidebarFocus } = shell.published.get();
    return `${isSidebarExpanded ? 'open' : 'closed'}${suspendSidebarFocus ? ', cannot take focus' : ''}`;
  };
  return { shell, device, mount, after, sidebar, tab: () => shell.published.get().activeTab };
}

test('a pressed tab takes the focus once it is there, unless something newer has happened', async () => {
  const { shell, device, mount, after, sidebar } = openHome();
  mount('movies');
  mount('series', { isCategoryDrawerOpen: () => true });
  shell.pressTab('movies');
  expect(sidebar()).toBe('closed, cannot take focus');
  expect(await after(5_000)).toEqual(['360 movies first']);

  shell.pressTab('series');
  expect(await after(5_000), 'an open drawer keeps the focus').toEqual([]);

  const overtakenBy: [string, () => void][] = [
    ['another tab', () => shell.pressTab('settings')],
    ['the way back to the sidebar', () => shell.returnToSidebar()],
    ['a screen above', () => shell.loseRouteFocus()],
    ['a screen above, just now', () => Object.assign(device, { isFocused: false })],
  ];
  for (const [what, act] of overtakenBy) {
    shell.pressTab('movies');
    await after(300);
    act();
    expect(await after(5_000), what).toEqual([]);
  }
});

test('a tab that is still being fetched takes the focus when it is there, unless people have gone back', async () => {
  const { shell, mount, after } = openHome();
  shell.pressTab('settings');
  expect(await after(1_000)).toEqual([]);
  mount('settings');
  mount('settings');
  expect(await after(5_000)).toEqual(['1000 settings first']);

  shell.pressTab('search');
  await after(1_000);
  shell.returnToSidebar();
  mount('search');
  expect(await after(5_000)).toEqual([]);
});

test('while a first library loads the sidebar keeps the focus, until the tab has something to focus', async () => {
  const { shell, mount, after, sidebar, tab } = openHome();
  mount('channels');
  mount('settings');
  shell.isLoading = true;
  shell.pressTab('channels');
  expect([await after(60_000), tab(), sidebar()]).toEqual([[], 'channels', 'open']);
  shell.isLoading = false;
  expect([await after(1_000), sidebar()]).toEqual([['60610 channels first'], 'closed, cannot take focus']);

  shell.returnToSidebar();
  shell.isLoading = true;
  shell.pressTab('channels');
  await after(1_000);
  shell.sidebarGainedFocus();
  shell.isLoading = false;
  expect([await after(5_000), sidebar()], 'people have gone on in the sidebar').toEqual([[], 'open']);

  shell.isLoading = true;
  shell.pressTab('settings');
  expect(sidebar(), 'what needs no library').toBe('closed, cannot take focus');
});

test('the dashboard is asked again when its first tile is there, until it has the focus', async () => {
  const { shell, mount, after } = openHome();
  let takes = false;
  const asked = vi.fn(() => takes);
  mount('home', { focusPrimaryContent: asked });
  shell.pressTab('home');
  await after(5_000);
  shell.homeContentIsReady();
  expect(asked).toHaveBeenCalledTimes(2);
  takes = true;
  shell.homeContentIsReady();
  shell.homeContentIsReady();
  expect(asked).toHaveBeenCalledTimes(3);

  takes = false;
  shell.pressTab('home');
  await after(5_000);
  shell.contentGainedFocus();
  shell.homeContentIsReady();
  expect(asked, 'focus has come by another way').toHaveBeenCalledTimes(4);
});

test('another provider gets the focus back once its data is there, or after six seconds', async () => {
  const { shell, device, mount, after, sidebar } = openHome();
  let isReady = false;
  mount('home', { isDataReady: () => isReady });
  device.loads = () => Promise.reject(new Error('the provider is down'));
  shell.switchProvider(PROFILE);
  expect(sidebar()).toBe('closed, cannot take focus');
  expect(await after(1_000)).toEqual(['scope profile']);
  isReady = true;
  expect(await after(100)).toEqual(['1040 home return']);
  expect(sidebar()).toBe('closed');

  isReady = false;
  vi.setSystemTime(0);
  shell.switchProvider();
  expect(await after(10_000)).toEqual(['scope all', '6000 home first']);

  shell.switchProvider();
  await after(1_000);
  shell.returnToSidebar();
  isReady = true;
  expect(await after(10_000), 'the user has moved on').toEqual([]);

  device.loads = () => new Promise((resolve) => setTimeout(resolve, 60_000));
  shell.switchProvider(PROFILE);
  await after(1_000);
  shell.contentGainedFocus();
  expect([sidebar(), await after(100_000)], 'the user is in the content already').toEqual(['closed', []]);
});

test('another provider gets the focus with its first content, and the one that is shown already at once', async () => {
  const { shell, device, mount, after, sidebar } = openHome();
  mount('home');
  device.loads = () => new Promise((resolve) => setTimeout(resolve, 60_000));
  shell.switchProvider(PROFILE);
  shell.isLoading = true;
  expect([await after(1_000), sidebar()], 'the remote is not dead meanwhile').toEqual([
    ['scope profile'],
    'open',
  ]);
  shell.sidebarGainedFocus();
  shell.isLoading = false;
  expect(await after(500), 'its guide is still on its way').toEqual(['1330 home return']);
  expect(sidebar()).toBe('closed');

  shell.switchProvider(PROFILE);
  shell.isLoading = true;
  await after(1_000);
  shell.sidebarGainedFocus();
  shell.sidebarGainedFocus();
  shell.isLoading = false;
  expect([await after(5_000), sidebar()], 'people have gone on in the sidebar').toEqual([[], 'open']);

  vi.setSystemTime(0);
  device.isShown = true;
  shell.switchProvider(PROFILE);
  shell.isLoading = true;
  expect([await after(100), sidebar()]).toEqual([['scope profile', '80 home return'], 'closed']);
});

test('after the player the focus returns to where it came from', async () => {
  const { shell, mount, after, sidebar, tab } = openHome();
  shell.returnFromPlayer('epg');
  expect(tab()).toBe('channels');
  await after(500);
  mount('channels');
  expect(await after(5_000), 'a tab that mounts late').toEqual(['700 channels return']);

  shell.returnToSidebar();
  shell.returnFromPlayer('recent');
  mount('recent');
  expect([tab(), sidebar(), await after(5_000)]).toEqual(['recent', 'open', []]);

  mount('recent', { restoreReturnTarget: () => false });
  shell.returnFromPlayer('recent', 'tile');
  await after(400);
  expect(shell.handleBack(), 'the press that closed the player').toBe(true);
  expect(sidebar()).toBe('closed, cannot take focus');
  await after(200);
  shell.handleBack();
  mount('recent');
  expect([sidebar(), await after(5_000)], 'nothing pulls the focus out of the sidebar').toEqual(['open', []]);
});

test('back closes what is open, then leads to the sidebar, to home and out', async () => {
  const { shell, mount, after, sidebar, tab } = openHome();
  let menus = 1;
  mount('movies', { closeTransientUi: () => menus-- > 0 });
  shell.pressTab('movies');
  await after(1_000);
  const presses = [];
  for (let press = 0; press < 4; press++) {
    const isHandled = shell.handleBack();
    expect(shell.handleBack() || !isHandled, 'a press that arrives twice counts once').toBe(true);
    presses.push([isHandled, tab(), sidebar()]);
    await after(300);
  }
  expect(presses).toEqual([
    [true, 'movies', 'closed, cannot take focus'],
    [true, 'movies', 'open'],
    [true, 'home', 'open'],
    [false, 'home', 'open'],
  ]);

  shell.sidebarLostFocus();
  expect(shell.handleBack(), 'from the dashboard beside the open sidebar').toBe(true);
});

test.each([
  ['another provider', (shell: HomeShell) => shell.switchProvider(PROFILE)],
  ['a tab', (shell: HomeShell) => shell.pressTab('home')],
])('back after the choice of %s is a new press, however soon it comes', async (_, choose) => {
  const { shell, device, mount, after, sidebar } = openHome();
  device.isShown = true;
  mount('home');
  shell.contentGainedFocus();
  shell.handleBack();
  await after(100);
  choose(shell);
  await after(100);
  expect(sidebar()).toMatch('closed');
  shell.handleBack();
  expect(sidebar()).toBe('open');
});

test('a phone keeps its last tabs and never moves the focus again', async () => {
  const { shell, mount, after, tab } = openHome({ isTV: false });
  for (const each of ['channels', 'movies', 'epg', 'series', 'favorites'] as const) shell.pressTab(each);
  mount('favorites', { focusPrimaryContent: () => false });
  await after(5_000);
  expect(shell.published.get().mobileMountedTabs).toEqual(['home', 'channels', 'series', 'favorites']);
  expect([shell.handleBack(), tab()]).toEqual([true, 'home']);
  await after(300);
  expect(shell.handleBack()).toBe(false);
  mount('home');
  shell.returnFromPlayer('epg', 'tile');
  expect([tab(), await after(5_000)]).toEqual(['epg', []]);
});

test('a home screen that has gone no longer waits for the provider that was chosen on it', async () => {
  const { shell, device, after } = openHome();
  device.loads = () => new Promise(() => {});
  shell.isLoading = true;
  shell.switchProvider(PROFILE);
  await after(1_000);
  shell.dispose();
  await after(1_000);
  expect(vi.getTimerCount()).toBe(0);
});
