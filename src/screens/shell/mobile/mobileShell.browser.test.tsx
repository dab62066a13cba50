import { useState } from 'react';
import { flushSync } from 'react-dom';
import { createRoot } from 'react-dom/client';
import { expect, test } from 'vitest';
import { page as browserPage } from 'vitest/browser';
import { androidTv } from '../../../../tests/androidTv';
import { installShellDevice } from '../../../../tests/stage/installShellDevice';
import { IDLE_LIBRARY_LOAD_STATUS } from '../../../providers/libraryLoadStatus';

installShellDevice(androidTv({ isTV: false, isAndroidTV: false, raw: {} }));
const { NavigationStack, pressRemoteKey } = await import('../../../ui/ui');
const { HomePartsContext } = await import('../HomeParts');
const { HomeDashboard } = await import('../../home/HomeDashboard');
const { MainLayout } = await import('../MainLayout');
const { ShellStage } = await import('../../../../tests/stage/ShellStage');
type LiveTabSurfaceProps = import('../../../browse/tabSurface').LiveTabSurfaceProps;

let mounts = 0;
/** Says which of all mounted tabs it is, and how it is shown. */
function Tab({ forcedViewMode, returnTab }: Partial<LiveTabSurfaceProps>) {
  const [mount] = useState(() => {
    mounts += 1;
    return mounts;
  });
  return <div data-testid="tab">{[mount, forcedViewMode, returnTab].filter(Boolean).join(' ')}</div>;
}

const parts = {
  tabs: {
    home: HomeDashboard,
    channels: Tab,
    movies: Tab,
    series: Tab,
    favorites: Tab,
    recent: Tab,
    search: Tab,
    settings: Tab,
  },
  welcome: () => null,
};
const ROUTES = [{ name: 'Home', component: () => <MainLayout surface="tv" /> }];
const PROFILES = ['North', 'South'].map((name) => ({ id: name, name, type: 'm3u' as const }));

const tap = (name: string) =>
  flushSync(() =>
    document.querySelector<HTMLElement>(name.startsWith('[') ? name : `[data-testid="${name}"]`)?.click(),
  );
const isShown = (element: HTMLElement) => element.offsetParent !== null;
const tabs = () => [...document.querySelectorAll<HTMLElement>('[data-testid=tab]')];
const shownTab = () => tabs().find(isShown)?.textContent;

test('a tapped tab is shown, its chip in view, and the last ones keep their state', async () => {
  await browserPage.viewport(400, 800);
  const host = document.body.appendChild(document.createElement('div'));
  host.style.cssText = 'display: flex; height: 800px; position: relative';
  const root = createRoot(host);
  const show = (libraryLoadStatus = IDLE_LIBRARY_LOAD_STATUS) =>
    flushSync(() =>
      root.render(
        <ShellStage appState={{ libraryLoadStatus }} profiles={PROFILES}>
          <HomePartsContext value={parts}>
            <NavigationStack routes={ROUTES} />
          </HomePartsContext>
        </ShellStage>,
      ),
    );
  show();
  await expect.poll(() => document.querySelector('[data-testid=home-nav-home]')).not.toBeNull();
  tap('home-nav-channels');
  expect(shownTab()).toBe('1 list channels');
  tap('home-nav-epg');
  expect(shownTab(), 'list and guide are one').toBe('1 epg epg');
  for (const tab of ['movies', 'series', 'recent']) tap(`home-nav-${tab}`);
  expect([shownTab(), tabs().length]).toEqual(['4', 3]);
  tap('home-nav-movies');
  expect(shownTab()).toBe('2');
  tap('home-nav-channels');
  expect(shownTab(), 'too long ago').toBe('5 list channels');

  tap('home-nav-recent');
  const rightEdge = () =>
    document.querySelector('[data-testid=home-nav-recent]')?.getBoundingClientRect().right ?? 999;
  await expect.poll(rightEdge).toBeLessThanOrEqual(400);

  tap('[aria-label="Profile North"]');
  pressRemoteKey('Escape');
  expect(document.querySelector('[data-testid=home-provider-menu]')).toBeNull();
  expect(shownTab(), 'back has closed the menu alone').toBe('4');
  for (const [x, y] of [
    [100, 600],
    [60, 90],
  ] as const) {
    tap('[aria-label="Profile North"]');
    const below = document.elementFromPoint(x, y) as HTMLElement;
    expect(tabs().some((tab) => tab.contains(below)) || below.closest('[data-testid^=home-nav]')).toBeFalsy();
    flushSync(() => below.click());
    expect(document.querySelector('[data-testid=home-provider-menu]')).toBeNull();
  }
  expect(shownTab(), 'a tap beside the list closes it, and does nothing else').toBe('4');
  tap('[aria-label="Profile North"]');
  expect(document.querySelector('[data-testid=home-provider-menu]')?.textContent).toContain('All providers');
  tap('[data-testid=home-provider-menu] [aria-label="All providers"]');
  expect(document.querySelector('[data-testid=home-provider-menu]')).toBeNull();
  expect(document.querySelector('[aria-label="Profile All providers"]')).not.toBeNull();

  const top = () => tabs().find(isShown)?.getBoundingClientRect().top;
  const before = top();
  show({ ...IDLE_LIBRARY_LOAD_STATUS, isActive: true, phase: 'epg' });
  await expect.poll(() => host.textContent).toContain('Loading TV guide...');
  expect(top(), 'nothing moves').toBe(before);
  root.unmount();
});
