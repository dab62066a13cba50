import { useImperativeHandle, useRef } from 'react';
import { flushSync } from 'react-dom';
import { createRoot, type Root } from 'react-dom/client';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { androidTv } from '../../../tests/androidTv';
import { installShellDevice } from '../../../tests/stage/installShellDevice';
import { IDLE_LIBRARY_LOAD_STATUS } from '../../providers/libraryLoadStatus';
import type { TvElement } from '../../ui/ui';

installShellDevice(androidTv());
const { NavigationStack, Pressable, pressRemoteKey, rootNavigation } = await import('../../ui/ui');
const { resetTvFocusMemory } = await import('../../tv/focus/TvFocusMemory');
const { HomePartsContext } = await import('./HomeParts');
const { HomeDashboard } = await import('../home/HomeDashboard');
const { MainLayout } = await import('./MainLayout');
const { ShellStage } = await import('../../../tests/stage/ShellStage');
type HomeTabSurfaceProps = import('../../browse/tabSurface').HomeTabSurfaceProps;
type HomeParts = import('./HomeParts').HomeParts;
type IPTVAppStateValue = import('../../state/contexts/contextValues').IPTVAppStateValue;

const focused = () => (document.activeElement as HTMLElement).dataset.testid;
const press = (...keys: string[]) => {
  for (const key of keys) pressRemoteKey(key);
};
const element = (name: string) => document.querySelector<HTMLElement>(`[data-testid="${name}"]`);
/** Some presses after another one do nothing, and one in the open sidebar leads on to the first tab. */
const goBackTo = (name: string) =>
  expect
    .poll(() => {
      if (!element('home-nav-home')?.textContent?.includes('Home')) press('Escape');
      return focused();
    })
    .toBe(name);
/** Its events follow when the running code has ended. */
const focus = async (name: string) => element(name)?.focus();
const openTab = async (name: string) => {
  await focus(`home-nav-${name}`);
  press('Enter');
  await expect.poll(focused).toBe(`${name} 0`);
};

/** Two tiles; the second is where the player was opened. */
function Tab({ ref, isActive, name }: HomeTabSurfaceProps & { name: string }) {
  const tiles = useRef<(TvElement | null)[]>([]);
  useImperativeHandle(ref, () => {
    const focusTile = (index: number) => () => {
      tiles.current[index]?.focus?.();
      return true;
    };
    return { focusPrimaryContent: focusTile(0), restoreReturnTarget: focusTile(1) };
  }, []);
  return [0, 1].map((index) => (
    <Pressable
      key={index}
      ref={(tile) => {
        tiles.current[index] = tile;
      }}
      style={{ height: 100 }}
      testID={`${name} ${index}${isActive ? '' : ' idle'}`}
    />
  ));
}

const parts: HomeParts = {
  tabs: {
    home: HomeDashboard,
    channels: (props) => <Tab {...props} name="channels" />,
    movies: (props) => <Tab {...props} name="movies" />,
    series: (props) => <Tab {...props} name="series" />,
    favorites: (props) => <Tab {...props} name="favorites" />,
    recent: (props) => <Tab {...props} name="recent" />,
    search: (props) => <Tab {...props} name="search" />,
    settings: (props) => <Tab {...props} name="settings" />,
  },
  welcome: () => null,
};
const ROUTES = [
  { name: 'Home', component: () => <MainLayout surface="tv" /> },
  { name: 'PinSetup', component: () => <Pressable hasTVPreferredFocus testID="pin" /> },
];
const PROFILES = ['North', 'South'].map((name) => ({ id: name, name, type: 'm3u' as const }));

const page = document.createElement('div');
page.style.cssText = 'display: flex; height: 720px; position: relative';
let root: Root;
const show = (appState?: Partial<IPTVAppStateValue>) =>
  flushSync(() =>
    root.render(
      <ShellStage appState={appState} profiles={PROFILES}>
        <HomePartsContext value={parts}>
          <NavigationStack routes={ROUTES} />
        </HomePartsContext>
      </ShellStage>,
    ),
  );
beforeEach(async () => {
  resetTvFocusMemory();
  document.body.append(page);
  root = createRoot(page);
  show();
  await expect.poll(focused).toBe('home-nav-home');
});
afterEach(() => {
  root.unmount();
  page.remove();
});

test('a tab takes the focus from the sidebar, keeps it, and gives it back', async () => {
  const icons = () =>
    [...document.querySelectorAll('[data-testid^=home-nav-] .material-icons')].map((icon) => {
      const { x, y } = icon.getBoundingClientRect();
      return [x, y];
    });
  const places = icons();
  press('ArrowDown', 'ArrowDown', 'Enter');
  await expect.poll(focused).toBe('movies 0');
  expect(icons(), 'the icons stay where they are').toEqual(places);
  expect(element('home-nav-movies')?.textContent, 'the sidebar shows icons only').not.toContain('Movies');
  press('ArrowLeft', 'ArrowUp', 'ArrowDown', 'ArrowDown', 'ArrowRight');
  expect(focused(), 'no direction leads out').toBe('movies 1');
  press('Escape');
  await expect.poll(focused).toBe('home-nav-movies');
  expect(element('home-nav-movies')?.textContent).toContain('Movies');
  press('ArrowDown', 'Enter', 'ArrowDown');
  expect(focused(), 'for people who do not wait for it').toBe('series 0');
  await goBackTo('home-nav-series');
});

test('favourites are idle while the sidebar is open, and close it when the focus comes', async () => {
  await openTab('favorites');
  await goBackTo('home-nav-favorites');
  expect(element('favorites 0 idle')).not.toBeNull();
  press('ArrowRight');
  await expect.poll(focused).toBe('favorites 1');
  press('ArrowLeft');
  expect(focused()).toBe('favorites 1');
});

test('the player leads back to the tile that opened it', async () => {
  await openTab('favorites');
  const params = { returnTab: 'series', returnContentKey: 'second tile' };
  rootNavigation.navigate('Home', params);
  await expect.poll(focused).toBe('series 1');
  const left = () => rootNavigation.getCurrentRoute()?.params;
  expect(left(), 'the tab reads the rest').toEqual({ returnContentKey: 'second tile' });
  await goBackTo('home-nav-series');
  press('ArrowUp', 'Enter');
  await expect.poll(focused).toBe('movies 0');
  expect(left(), 'it was meant for the tab that the player was opened from').toEqual({});
  await goBackTo('home-nav-movies');
  press('ArrowDown', 'Enter');
  await expect.poll(focused).toBe('series 0');
  await goBackTo('home-nav-series');
});

test('a provider is chosen in the sidebar; without a choice the focus stays there', async () => {
  await openTab('series');
  await goBackTo('home-nav-series');
  await focus('home-adult-visibility');
  press('ArrowDown', 'ArrowUp');
  expect(focused()).toBe('home-adult-visibility');
  press('ArrowDown', 'Enter');
  await expect.poll(focused).toBe('home-provider-option-North');
  press('Escape');
  await expect.poll(focused).toBe('home-provider-switch');
  press('Enter');
  await expect.poll(focused).toBe('home-provider-option-North');
  press('ArrowUp', 'Enter');
  await expect.poll(focused).toBe('series 1');
  expect(element('home-content-header')?.textContent).toContain('All providers');
});

test('adult content is locked at once and unlocked on a screen of its own, which leads back', async () => {
  await openTab('series');
  await goBackTo('home-nav-series');
  await focus('home-adult-visibility');
  const label = () => element('home-adult-visibility')?.textContent;
  expect(label()).toContain('Lock');
  press('Enter');
  expect([label()?.includes('Unlock'), focused()]).toEqual([true, 'home-adult-visibility']);
  press('Enter');
  await expect.poll(focused).toBe('pin');
  expect(rootNavigation.getCurrentRoute()?.params).toEqual({
    intent: 'unlockAdult',
    returnFocusKey: 'adult-visibility',
  });
  press('Escape');
  await expect.poll(focused).toBe('home-adult-visibility');
});

test('a running load is told without moving the content, and a failed one in place of an empty library', async () => {
  await openTab('series');
  await goBackTo('home-nav-series');
  const top = () => element('series 0')?.getBoundingClientRect().top;
  const before = top();
  const counts = { channels: 1_000, movies: 1_000, series: 1_000 };
  show({ libraryLoadStatus: { ...IDLE_LIBRARY_LOAD_STATUS, isActive: true, phase: 'epg', counts } });
  await expect.poll(() => element('home-content-header')?.textContent).toContain('Loading TV guide...');
  expect(top()).toBe(before);

  await focus('home-nav-home');
  press('Enter');
  await expect.poll(() => page.textContent).toContain('Add a provider to see content here.');
  show({ error: 'The portal could not be reached.' });
  expect(page.textContent).toContain('The portal could not be reached.');
  expect(page.textContent).not.toContain('Add a provider');
});
