import { useState } from 'react';
import { flushSync } from 'react-dom';
import { createRoot } from 'react-dom/client';
import { afterEach, expect, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { androidTv } from '../../../tests/androidTv';
import { installShellDevice } from '../../../tests/stage/installShellDevice';

// The browser itself speaks American English.
installShellDevice(androidTv({ locales: () => [{ languageTag: 'en-GB' }] }));
const { NavigationStack, pressRemoteKey } = await import('../../ui/ui');
const { ShellStage } = await import('../../../tests/stage/ShellStage');
const { LibraryStage } = await import('../../../tests/stage/LibraryStage');
const { IPTVCollectionsContext } = await import('../../state/contexts/iptvContexts');
const { SearchScreenTVSurface } = await import('./SearchScreenTVSurface');

const onReturnToSidebar = vi.fn();
/** Each hit that is drawn asks for its heart. */
const isFavorite = vi.fn(() => false);
const withoutFavorites = { isFavorite } as never;
/** Of the channel that has the programme. */
let logo: string | undefined;
const DOT = 'data:image/gif;base64,R0lGODlhAQABAIAAAAAAAP///yH5BAEAAAAALAAAAAABAAEAAAIBRAA7';
let openSidebar = (_isOpen: boolean) => {};
function Home() {
  const [isSidebarOpen, setIsSidebarOpen] = useState(false);
  openSidebar = (isOpen) => flushSync(() => setIsSidebarOpen(isOpen));
  return (
    <SearchScreenTVSurface isActive isSidebarOpen={isSidebarOpen} onReturnToSidebar={onReturnToSidebar} />
  );
}
const HomeWithoutFavorites = () => (
  <IPTVCollectionsContext value={withoutFavorites}>
    <Home />
  </IPTVCollectionsContext>
);
let unmount = () => {};
afterEach(() => {
  unmount();
  logo = undefined;
});

const hasFocus = (name: string) => expect.poll(() => document.activeElement?.ariaLabel).toBe(name);

/** The guide has one programme, "Otters". */
function showSearch(component = Home): HTMLElement {
  const start = new Date(2100, 0, 1, 20, 15).getTime();
  const program = { id: 'p', channelId: 'one.tv', title: 'Otters', start, end: start + 3_600_000 };
  const channel = { id: 'one', name: 'One', url: 'http://tv/one', logo };
  const access = {
    catalogRevision: 1,
    querySearch: async () => [],
    findChannelsByGuideKey: async () => new Map([['one.tv', channel]]),
  } as never;
  const page = document.body.appendChild(document.createElement('div'));
  page.style.cssText = 'display: flex; width: 888px; height: 480px; position: relative';
  const root = createRoot(page);
  unmount = () => {
    root.unmount();
    page.remove();
  };
  flushSync(() =>
    root.render(
      <ShellStage profiles={['tv', 'cabin'].map((id) => ({ id, name: id, type: 'm3u' }))}>
        <LibraryStage access={access} epg={{ 'one.tv': [program] }}>
          <NavigationStack routes={[{ name: 'Home', component }]} />
        </LibraryStage>
      </ShellStage>,
    ),
  );
  return page;
}

test('left of the empty field lies the sidebar; a programme is told with its time as the device writes it', async () => {
  const page = showSearch();
  await hasFocus('Search query');
  pressRemoteKey('ArrowLeft');
  expect(onReturnToSidebar).toHaveBeenCalledTimes(1);

  pressRemoteKey('Enter');
  await expect.poll(() => document.activeElement instanceof HTMLInputElement).toBe(true);
  await userEvent.keyboard('otters{Enter}');
  await hasFocus('Otters');
  expect(page.textContent).toMatch(/On One at \w+,? 20:15/);
  pressRemoteKey('ArrowLeft');
  pressRemoteKey('ArrowUp');
  for (let presses = 0; presses < 5; presses += 1) pressRemoteKey('ArrowRight');
  expect(document.activeElement?.ariaLabel, 'nothing lies beside the last tab').toBe('EPG');
  pressRemoteKey('ArrowDown');
  await hasFocus('Otters');
  pressRemoteKey('ArrowUp');
  expect(document.activeElement?.ariaLabel, 'the tab whose hits are shown').toBe('All');
  pressRemoteKey('ArrowUp');
  await hasFocus('Search query');
  pressRemoteKey('ArrowLeft');
  expect(onReturnToSidebar, 'with a text there is something to go on with').toHaveBeenCalledTimes(1);
});

test('who comes from the sidebar and types at once is not torn away by the first hits', async () => {
  const page = showSearch();
  await hasFocus('Search query');
  openSidebar(true);
  (document.activeElement as HTMLElement).blur();
  openSidebar(false);
  await hasFocus('Search query');
  pressRemoteKey('Enter');
  await expect.poll(() => document.activeElement instanceof HTMLInputElement).toBe(true);
  await userEvent.keyboard('otter');
  await expect.poll(() => page.textContent).toContain('On One');
  await userEvent.keyboard('s');
  const { ariaLabel, value } = document.activeElement as HTMLInputElement;
  expect([ariaLabel, value]).toEqual(['Search query', 'otters']);
});

test('hits stay as they are drawn when only something around them changes', async () => {
  showSearch(HomeWithoutFavorites);
  await hasFocus('Search query');
  pressRemoteKey('Enter');
  await expect.poll(() => document.activeElement instanceof HTMLInputElement).toBe(true);
  await userEvent.keyboard('otters{Enter}');
  await hasFocus('Otters');
  expect(isFavorite).toHaveBeenCalled();
  isFavorite.mockClear();
  openSidebar(true);
  expect(isFavorite).not.toHaveBeenCalled();
});

test('the heart of a hit follows its menu', async () => {
  const page = showSearch();
  await hasFocus('Search query');
  pressRemoteKey('Enter');
  await expect.poll(() => document.activeElement instanceof HTMLInputElement).toBe(true);
  await userEvent.keyboard('otters{Enter}');
  const isMarked = () => page.querySelector('[aria-label="Otters"]')?.ariaSelected;
  for (const [action, expected] of [
    ['Add to favorites', 'true'],
    ['Remove from favorites', 'false'],
  ] as const) {
    await hasFocus('Otters');
    await userEvent.keyboard('{Enter>}');
    await hasFocus(action);
    await userEvent.keyboard('{/Enter}');
    await vi.waitFor(() => {
      pressRemoteKey('Enter');
      expect(document.body.textContent).not.toContain(action);
    });
    await expect.poll(isMarked).toBe(expected);
  }
});

test.for([
  ['www.logos.tv/one.png', encodeURIComponent('https://www.logos.tv/one.png')],
  ['http://logos.tv/a%20b.png', encodeURIComponent('http://logos.tv/a%20b.png')],
  [DOT, DOT],
] as const)('the logo of a channel is also shown where its provider gives %s', async ([given, address]) => {
  logo = given;
  performance.clearResourceTimings();
  const page = showSearch();
  await hasFocus('Search query');
  pressRemoteKey('Enter');
  await expect.poll(() => document.activeElement instanceof HTMLInputElement).toBe(true);
  await userEvent.keyboard('otters{Enter}');
  await hasFocus('Otters');
  const pictures = () => [
    ...performance.getEntriesByType('resource').map(({ name }) => name),
    ...Array.from(page.querySelectorAll('img'), ({ src }) => src),
  ];
  await expect.poll(pictures).toContainEqual(expect.stringContaining(address));
});
